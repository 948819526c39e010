/*
 * Tests the file storage of one running server over HTTP, from the announcement of a file through
 * its upload to reading it back, with the limits on size and on who may read. The tests share that
 * server and serve it further apps as they need other elements or privacy rules. An upload takes
 * two steps: a request that grants a key, then a form that brings the key and the file.
 */
import { afterAll, expect, test } from 'vitest';
import { is_creator } from '../../app/data.ts';
import type { Definition } from '../../app/ship.ts';
import { reference } from '../references.ts';
import { startServer } from '../server.ts';

const server = await startServer();
afterAll(() => server.close());
const ask = (path: string, body: object) =>
  fetch(server.url + path, { method: 'POST', body: JSON.stringify(body) });

/** An app in which users choose files. */
const shelf = (name: string, properties = {}): Definition => ({
  _id: 'shelf',
  app_version: 'live',
  last_change: name,
  pages: {
    index: { id: 'index', name, elements: { [name]: { id: name, type: 'FileInput', properties } } },
  },
});
// Needed before any single address is asked for: an element that the server doesn't know as an
// uploader gets 403.
server.serve(shelf('files'));
const ask_for_address = (wanted: object, element_id = 'files') =>
  ask('/fileupload/geturl', { ...wanted, serialized_context: { element_id } });

/** Sends the file to where its announcement has sent it. */
async function upload(file: File, announced: Promise<Response> | Response): Promise<string> {
  // One route answers with a list, the other with a single object; flat() makes a list of both.
  const { url, fields, file_url } = [await (await announced).json()].flat()[0];
  const form = new FormData();
  // These go in before the file, since the server reads the form in order and needs the key by
  // then.
  for (const [name, value] of Object.entries(fields)) form.append(name, String(value));
  form.append('file', file);
  expect((await fetch(url, { method: 'POST', body: form })).status).toBe(204);
  return file_url;
}

test('a picture is stored under its own name, once its upload was granted', async () => {
  const pixel = new File(['pixel'], '../a b?.png', { type: 'image/png' });
  const { name, size, type } = pixel;
  const announce = (token: string) =>
    ask('/fileupload/getpresignedurls', {
      file_names: [name],
      file_sizes: [size],
      content_types: [type],
      token,
    });
  expect((await announce('guessed')).status).toBe(403);
  const address = await upload(pixel, announce(server.upload_token()));
  // The folder part "../" is cut off and the rest escaped, so "../a b?.png" ends as
  // "a%20b%3F.png".
  expect(address).toMatch(/\/a%20b%3F\.png$/);

  // The address tells the key of the upload.
  const again = async (content: string) => {
    const form = new FormData();
    // The address ends in the key and then the name, so the key is the last part but one.
    form.append('key', address.split('/').at(-2) ?? '');
    form.append('file', new File([content], name, { type }));
    return (await fetch(`${server.url}/storage`, { method: 'POST', body: form })).status;
  };
  // Both contents have five bytes, so "other" passes the check of the size and fails only because
  // its digest differs from the stored one.
  expect([await again('pixel'), await again('other')]).toEqual([204, 403]);
  expect(await (await fetch(address)).text()).toBe('pixel');
});

test('a large file is stored whole, also by phones, which escape its name', async () => {
  // Every line starts with two dashes, as a form's boundary does, to mislead a careless parser.
  // The whole is about 15.4 million bytes, more than three stored parts of 4,000,000.
  const content = Buffer.from(Array.from({ length: 1_500_000 }, (_, at) => `--${at}\r\n`).join(''));
  const [name, type] = ['a b?.mp4', 'video/mp4'];
  const wanted = { name, size: content.length, content_type: type };
  const { url, fields, file_url } = await (await ask_for_address(wanted)).json();
  // Written by hand to control how the name is escaped: it is sent as "a%20b%3F.mp4", though "a
  // b?.mp4" was announced.
  const send = (file: Buffer) => {
    const head = (field: string) => `--0\r\ncontent-disposition: form-data; name="${field}"`;
    const file_head = `${head('file')}; filename="${encodeURIComponent(name)}"\r\ncontent-type: ${type}`;
    const start = `${head('key')}\r\n\r\n${fields.key}\r\n${file_head}\r\n\r\n`;
    const body = Buffer.concat([Buffer.from(start), file, Buffer.from('\r\n--0--\r\n')]);
    const headers = { 'content-type': 'multipart/form-data; boundary=0' };
    return fetch(url, { method: 'POST', headers, body });
  };
  // One byte is missing, which shows only at the end, when parts have already been stored under a
  // temporary key.
  expect((await send(content.subarray(1))).status).toBe(400);
  // The failed try must leave nothing to read, and the key must still be free for the right file.
  expect((await fetch(file_url)).status).toBe(404);
  expect((await send(content)).status).toBe(204);
  const whole = await fetch(file_url);
  const stored = Buffer.from(await whole.arrayBuffer());
  expect(stored.equals(content)).toBe(true);

  // Players ask for parts, and browsers whether what they have is still the same.
  const part = async (range: string) => {
    const reply = await fetch(file_url, { headers: { range } });
    return [reply.status, reply.headers.get('content-range'), await reply.text()];
  };
  const { length } = content;
  const text = (from: number, to: number) => content.subarray(from, to).toString();
  // Here "to" is the first byte left out, as in subarray, while the header names the last one
  // included: told(0, 2) begins with "bytes 0-1".
  const told = (from: number, to: number) => `bytes ${from}-${to - 1}/${length}`;
  // Lies within the first stored part, so the answer has to run on across the borders of the
  // parts.
  const from = 3_000_000;
  expect(await part(`bytes=${from}-`)).toEqual([206, told(from, length), text(from, length)]);
  expect(await part('bytes=0-1')).toEqual([206, told(0, 2), '--']);
  // Without a start, the number counts from the end: the last five bytes.
  expect(await part('bytes=-5')).toEqual([206, told(length - 5, length), text(length - 5, length)]);
  // The last byte is at length - 1, so a range from length on is empty.
  expect(await part(`bytes=${length}-`)).toEqual([416, `bytes */${length}`, '']);
  const headers = { 'if-none-match': whole.headers.get('etag') ?? '' };
  expect((await fetch(file_url, { headers })).status).toBe(304);
});

// URL parsing would drop such a last part from the path, so the file is stored and addressed as
// "file" instead.
test.each(['..', '.'])('a file that is called "%s" is found where it was stored', async (name) => {
  const file = new File(['hi'], name, { type: 'text/plain' });
  const wanted = { name, size: 2, content_type: 'text/plain', public: true };
  const address = await upload(file, ask_for_address(wanted));
  expect(await (await fetch(address)).text()).toBe('hi');
});

test.each([
  [52_000_000, 200],
  [55_000_000, 413],
])('a file of %i bytes that comes in one text is answered with %i', async (size, status) => {
  // Four characters of base64 make three bytes, so 1.34 for each byte is slightly more than
  // needed: 52,000,000 gives 69,680,000 characters, which decode to 52,260,000 bytes.
  const contents = 'a'.repeat(size * 1.34);
  expect((await ask('/fileupload', { name: 'a', contents })).status).toBe(status);
});

test('an uploader of the app takes files, as large as its author allows', async () => {
  // Both plugin elements get a max_size below, but only drop has the property that makes it an
  // uploader.
  const plugin_elements = { drop: { add_large_file_upload_properties: true }, stars: {} };
  const elements = {
    drop: { id: 'drop', type: 'p-drop', properties: { max_size: 1 } },
    stars: { id: 'stars', type: 'p-stars', properties: { max_size: 1 } },
    any: { id: 'any', type: 'FileInput', properties: { max_size: 0 } },
    picture: { id: 'picture', type: 'PictureInput' },
    states: { id: 'states', type: 'FileInput', states: { 0: { properties: { max_size: 60 } } } },
  };
  const wanted = (size: number) => ({ name: 'a', size, content_type: '' });
  const statuses = (...asked: Array<[element_id: string, size: number]>) =>
    Promise.all(asked.map(async ([id, size]) => (await ask_for_address(wanted(size), id)).status));
  server.serve({
    ...shelf('newer', { max_size: 2 }),
    plugins: { p: { human: 'P', plugin_elements } },
    element_definitions: { card: { id: 'card', name: 'card', elements } },
  });
  // max_size counts millions of bytes, and the limit itself is still allowed: 2 takes 2,000,000
  // bytes but not 2,000,001.
  expect(
    await statuses(['newer', 2e6], ['newer', 2e6 + 1], ['drop', 1e6], ['drop', 1e6 + 1]),
  ).toEqual([200, 400, 200, 400]);
  // A max_size of 0 lets even 1e12 bytes through, a missing one stops 6e7, and one that only a
  // state sets counts too.
  expect(
    await statuses(['any', 1e12], ['picture', 5e7], ['picture', 6e7], ['states', 6e7]),
  ).toEqual([200, 200, 400, 200]);
  // Plain objects inherit "__proto__", so a careless lookup by id would find something there.
  expect(await statuses(['stars', 1], ['card', 1], ['', 1], ['__proto__', 1])).toEqual([
    403, 403, 403, 403,
  ]);
  expect((await ask('/fileupload/geturl', wanted(1))).status).toBe(403);
});

test('a private file is read by whoever may see the files of its thing', async () => {
  const permissions = { view_all: true, view_attachments: true };
  const user_types = {
    letter: { privacy_role: { writer: { condition: is_creator, permissions } } },
  };
  server.serve({ _id: 'letters', app_version: 'live', user_types });
  const changes = { 'Created By': reference('ann') };
  server.write([{ id: 'letter', type: 'custom.letter', changes }]);
  const letter = new File(['hi'], 'a.txt', { type: 'text/plain' });
  // attach_to makes the file private: each reading then asks the privacy rules of that letter.
  const wanted = { name: 'a.txt', size: 2, content_type: 'text/plain', attach_to: 'letter' };
  const address = await upload(letter, ask_for_address(wanted));
  const read = async (user_id: string) =>
    (await fetch(address, { headers: { cookie: server.session(user_id) } })).status;
  // Bob gets the same 404 as for a file that doesn't exist, so the status doesn't tell him that
  // there is one.
  expect([await read('ann'), await read('bob')]).toEqual([200, 404]);
});
