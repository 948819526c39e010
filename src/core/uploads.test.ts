/*
 * Uploads go end to end here: the upload functions send to a server started in this process, and
 * the stored text is fetched back from the address they tell. Callbacks made by `tell` write into
 * the shared list `told`, which is emptied before each test. Most tests send, wait with `ended`
 * for the single success or failure, and then read the list. The last tests call the helpers for
 * keys, addresses and pictures directly, without an upload.
 */
import { lib_of } from '../../test/lib';
import '@/mobile/prelude';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { current_user, instance } from '@/db/client_db';
import { set_global_lib } from '@/lib';
import { LocationService } from '@/mobile/services/LocationService';
import { UserError } from '@/u/shared/errors';
import { startServer } from '../../example/server/server.ts';
import { NodeXMLHttpRequest } from '../../test/xml_http_request.ts';
import type { ElementInstance } from './element_instance';
import { get_orientation, size_within_limits } from './image_downscale';
import { make_presigned_uploader, upload_file } from './presigned_uploader';
import * as widgets from './widgets';

// Node has no XMLHttpRequest of its own, so the test's class takes its place.
vi.stubGlobal('XMLHttpRequest', NodeXMLHttpRequest);
/**
 * Vitest moves `vi.mock` above the imports, so the mock has to be hoisted as well to exist when
 * the factory runs.
 */
const alert = vi.hoisted(() => vi.fn());
vi.mock('@/platform/alert', () => ({ alert }));

const server = await startServer();
const uploads = { bTGYf: { id: 'bTGYf', type: 'FileInput', properties: {} } };
server.serve({
  _id: 'example',
  app_version: 'live',
  pages: { index: { id: 'index', name: 'index', elements: uploads } },
});
afterAll(() => server.close());
/**
 * Read through a closure by `kestro_version`, so a test can change it after the lib is set.
 */
let version = 30;

beforeAll(() => {
  set_global_lib(
    lib_of({
      appname: () => 'example',
      app_version: () => 'test',
      app: () => ({ get_public_setting: () => null }),
      location: new LocationService(`${server.url}/version-test/page`),
      db_instance: instance,
      current_user,
      current_timezone: () => 'UTC',
      kestro_version: () => version,
      get_text: () => null,
    }),
  );
});

const uploader = {
  element_id: () => 'bTGYf',
  dehydrate: () => 'uploader',
  element: {
    json: { _raw: () => null },
    root: () => ({ is_api: () => false, get_static_property: () => null }),
  },
} as unknown as ElementInstance;

/**
 * One entry for each callback: its name, then what it was given, as in ['success', address].
 */
let told: unknown[][] = [];
beforeEach(() => {
  told = [];
  version = 30;
});
const tell =
  (what: string) =>
  (...given: unknown[]) =>
    void told.push([what, ...given]);
/**
 * Successes and failures alike, so that `ended` also returns when an upload takes the wrong way;
 * the test then looks at which it was.
 */
const ends = () => told.filter(([what]) => what !== 'start' && what !== 'progress');
const ended = () => expect.poll(ends).toHaveLength(1);
/**
 * Returns what `upload_file` gives, which the test of aborting calls to stop the upload.
 */
const send = (file: File, get_data?: Parameters<typeof upload_file>[2]) =>
  upload_file(file, uploader, get_data, tell('success'), tell('start'), tell('fail'));
/**
 * The blank and the question mark would break an address into which the name went unencoded.
 */
const text_file = (text: string, name = 'a b?.txt') => new File([text], name, { type: 'text/css' });

test('a file goes to the storage and is found at the address that is told', async () => {
  send(text_file('hello'));
  await ended();
  expect(told.map(([what]) => what)).toEqual(['start', 'success']);
  expect(await (await fetch(String(told[1]?.[1]))).text()).toBe('hello');
});

test.each([
  ['any status but 204', { status: 200, body: '' }, {}],
  ['a file too large', { status: 400, body: '<Code>EntityTooLarge</Code>' }, 'FILE_TOO_LARGE'],
  ['a lost connection', { drop: true }, {}],
])('the storage fails with %s', async (_, trouble, expected) => {
  // A string in the last column is the code of a UserError; the empty object only says that any
  // Error will do.
  server.misbehave({ path: '/storage', ...trouble });
  send(text_file('hello'));
  await ended();
  const [what, error] = told.at(-1) as [string, Error];
  expect(what).toBe('fail');
  if (typeof expected === 'string') expect(error).toEqual(new UserError(expected));
  else expect(error).toBeInstanceOf(Error);
});

test.each([28, 30])('an upload without leave ends without a file in version %i', (running) => {
  version = running;
  send(text_file('secret'), (callback) => callback(new UserError('PRIVATE_FILE')));
  // Nothing is awaited before this: the refusal is told before `send` returns, as a success
  // without an address.
  expect(told).toEqual([['start'], ['success', null]]);
  expect(alert).toHaveBeenLastCalledWith(expect.stringContaining('private'));
});

test('an aborted upload tells nothing more', async () => {
  server.misbehave({ path: '/fileupload/geturl', delay: 20 });
  send(text_file('hello'))();
  // Kept apart, so that whatever follows must come from the second upload alone. A late answer to
  // the first would show up as an extra entry.
  const so_far = [...told];
  send(text_file('another'));
  await ended();
  expect(told.slice(so_far.length).map(([what]) => what)).toEqual(['start', 'success']);
});

function file_input() {
  // Only what choosing a file needs: an event target with a list of files that can be set freely.
  const input = Object.assign(new EventTarget(), { files: [] as File[] });
  const choose = (file: File) => {
    input.files = [file];
    input.dispatchEvent(new Event('change'));
  };
  return { input: input as unknown as HTMLInputElement, choose };
}

test('the last choice wins, a file over the limit or unreadable is refused', async () => {
  const { input, choose } = file_input();
  make_presigned_uploader({
    input,
    instance: uploader,
    // In bytes. "first" and "last!" have five and pass, "longer" has six and is refused.
    max_file_size_fn: () => 5,
    cb_success: tell('success'),
    cb_fail: tell('fail'),
  });
  choose(text_file('first'));
  choose(text_file('last!'));
  await ended();
  expect(await (await fetch(String(told[0]?.[1]))).text()).toBe('last!');

  told = [];
  choose(text_file('longer'));
  await ended();
  expect(told).toEqual([['fail', new UserError('FILE_TOO_LARGE')]]);

  told = [];
  // The file is within the limit, but reading its bytes fails.
  const gone = Object.assign(text_file('x'), { arrayBuffer: () => Promise.reject(Error('gone')) });
  choose(gone);
  await ended();
  expect(told[0]?.[0]).toBe('fail');
});

test('Base64 contents are stored under the name beside them', async () => {
  const store = (contents: string) =>
    widgets.upload_file(
      ...([{ contents }, '', null, tell('success'), null, tell('fail'), false, 'b.txt'] as const),
    );
  // The promise ends once the request is on its way, not when it is answered, so `ended` is still
  // needed.
  await store(btoa('hello'));
  await ended();
  expect(told[0]?.[1]).toMatch(/b\.txt$/);
  expect(await (await fetch(String(told[0]?.[1]))).text()).toBe('hello');

  told = [];
  // `error_of_upload` looks for this very text in an answer with a status from 400 to 499.
  const body = 'Error parsing request body: request entity too large';
  server.misbehave({ path: '/fileupload', status: 413, body });
  await store('');
  await ended();
  expect(told).toEqual([['fail', new UserError('FILE_TOO_LARGE')]]);
});

test("a file's name can't lead its key elsewhere", () => {
  expect(widgets.get_uploaded_file_id('../../a?b.png', '1')).toBe('f1/a?b.png');
  // The last part is "..", which names a directory, so the plain name "file" replaces it.
  expect(widgets.get_uploaded_file_id('x/..', '1')).toBe('f1/file');
  const address = widgets.get_uploaded_file_endpoint({ key: 'f1/a?b.png', with_protocol: true });
  expect(address).toMatch(/^https:\/\/[^/]+\/f1\/a%3Fb\.png$/);
});

test.each([
  [1000, 900, 800, 720],
  [700, 1000, 420, 600],
  [800, 500, 800, 500],
])('a picture of %i x %i becomes %i x %i', (width, height, ...expected) => {
  // The longer side decides and the proportions stay: 1000 wide becomes 800, so 900 x 0.8 = 720;
  // 1000 high becomes 600, so 700 x 0.6 = 420.
  const size = size_within_limits({ width, height });
  expect([size.width, size.height].map(Math.round)).toEqual(expected);
});

const exif = 'ffd8 ffe0 0004 0000 ffe1 0022 45786966 0000';
test.each([
  ['big-endian', `${exif} 4d4d 002a 00000008 0001 0112 0003 00000001 0006 0000`, 6],
  ['little-endian', `${exif} 4949 2a00 08000000 0100 1201 0300 01000000 0800 0000`, 8],
  ['cut off', `${exif} 4d4d`, -1],
  ['no JPEG', '8950', -2],
])('the orientation of a picture: %s', async (_, hex, expected) => {
  // The blanks only help reading. They have to go, as Buffer stops at the first character that is
  // not hexadecimal.
  const file = new Blob([Buffer.from(hex.replaceAll(' ', ''), 'hex')]);
  expect(await new Promise((resolve) => get_orientation({ file }, resolve))).toBe(expected);
});
