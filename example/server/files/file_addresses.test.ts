/*
 * Checks that the addresses of stored files follow the server to wherever a reader reaches it. The
 * first test uploads a file, writes a thing that mentions its address, and then starts one server
 * after another on the same store with other hosts, ports and addresses, looking at search
 * answers, downloads and mails. The second calls the rewriting function alone and watches its
 * lookups.
 */
import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { networkInterfaces, tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { encipher } from '../../../test/encipher.ts';
import { actions, type Step, workflow } from '../../../test/workflows.ts';
import type { Definition } from '../../app/ship.ts';
import { text, value } from '../../app/stored_forms.ts';
import { type RunningServer, startServer } from '../server.ts';
import { with_files_at } from './file_addresses.ts';

const folder = mkdtempSync(join(tmpdir(), 'files-'));
afterAll(() => rmSync(folder, { recursive: true }));

/**
 * A server can listen on ::1 only where the machine has that address, so this case depends on it.
 */
const has_ipv6 = Object.values(networkInterfaces())
  .flat()
  .some((own) => own?.address === '::1');
const permissions = { view_all: true, search_for: true };
/**
 * The mail's body is the photo parameter alone, so it shows which address the workflow has sent
 * out.
 */
const mail: Step = [
  'SendEmail',
  { to: 'ann@x.example', body: text(value('APIEventParameter', { param_id: 'photo' })) },
];
const properties = {
  ...{ wf_name: 'show', auth_unecessary: true },
  parameters: { 0: { key: 'photo', value: 'text' } },
};
const app: Definition = {
  _id: 'harbour',
  app_version: 'live',
  settings: { client_safe: { kestro_version: 30, exposes_wf_api: true } },
  user_types: { boat: { privacy_role: { everyone: { permissions } } } },
  api: { show: { id: 'show', ...workflow('APIEvent', properties, actions(mail)) } },
};
const start = (options = {}) =>
  startServer({ app, store: join(folder, 'boats.sqlite'), ...options });

async function upload({ url, upload_token }: RunningServer): Promise<string> {
  // The announced size is the length of "pixel"; a file of another size, name or type would be
  // refused.
  const wanted = { file_names: ['a.png'], file_sizes: [5], content_types: ['image/png'] };
  const body = JSON.stringify({ ...wanted, token: upload_token() });
  const announced = await fetch(`${url}/fileupload/getpresignedurls`, { method: 'POST', body });
  const [{ fields, file_url }] = await announced.json();
  const form = new FormData();
  // The key has to come before the file, because fields after the file are ignored.
  form.append('key', fields.key);
  form.append('file', new File(['pixel'], 'a.png', { type: 'image/png' }));
  await fetch(`${url}/storage`, { method: 'POST', body: form });
  return file_url;
}

/** What a phone finds that has reached the server there. */
async function boats(url: string, constraints: object[] = []) {
  const wanted = { app_version: 'live', type: 'custom.boat', n: 9, constraints };
  const body = JSON.stringify(encipher(wanted));
  const reply = await fetch(`${url}/elasticsearch/search`, { method: 'POST', body });
  const { hits } = await reply.json();
  return hits.hits.map(({ _source }: { _source: object }) => _source);
}

test('a file is where its reader has reached the server, wherever that was when the file came', async () => {
  const first = await start();
  const photo = await upload(first);
  const path = new URL(photo).pathname;
  // The address stands alone, in a list, and inside a text beside quotation marks, brackets and a
  // line's end, all of which must survive the change.
  const fields = (origin: string) => ({
    photo: origin + path,
    photos: [origin + path, ''],
    about: `Ann's "boat": [img]${origin}${path}[/img]\n${origin}${path}.`,
  });
  // They only look like it.
  const others = {
    site: `${first.url}/storage/prices`,
    photo_of_others: `${first.url}/storage/${randomUUID()}/a.png`,
  };
  // The list gets the address under an origin that isn't the first server's: the key decides whose
  // file it is, not the host.
  first.write([
    {
      id: '1',
      type: 'custom.boat',
      changes: { ...fields(first.url), photos: [`http://[::1]:8400${path}`, ''], ...others },
    },
  ]);
  await first.close();

  const port = Number(new URL(first.url).port);
  const address = 'https://harbour.example';
  // Each case holds the start options, the origin that the reader uses, and the one that answers
  // must show if it differs.
  for (const [options, reached, told] of [
    [{}],
    [{ host: '0.0.0.0' }],
    ...(has_ipv6 ? ([[{ host: '::1' }]] as const) : []),
    [{ port }, `http://localhost:${port}`],
    [{ port, address }, first.url, address],
  ] as const) {
    const server = await start(options);
    const url = reached ?? server.url;
    const own = fields(told ?? url);
    // The others keep the first server's origin: one has no key in its path, the other a random
    // key that was never announced.
    expect(await boats(url)).toMatchObject([{ ...own, ...others }]);
    const same = { key: 'photo', constraint_type: 'equals', value: own.photo };
    // The thing was written with the first server's origin, yet a search for the address as it is
    // shown now must find it.
    expect(await boats(url, [same])).toHaveLength(1);
    expect(await (await fetch(url + path)).text()).toBe('pixel');

    // Whoever gets a mail may be anywhere.
    await fetch(`${url}/api/1.1/workflow/show`, { method: 'POST', body: JSON.stringify(own) });
    // In the localhost case the request names localhost, but the mail must name the server's own
    // url.
    expect(server.mails).toMatchObject([{ body: (told ?? server.url) + path }]);
    // The next server opens the same store, and the last two share a port.
    await server.close();
  }
});

test('thousands of addresses that are right need no look at the files', () => {
  const get = vi.fn(() => ({}));
  const with_files = with_files_at('https://new.example', { get } as never);
  const path = `/storage/${randomUUID()}/a.png`;
  const right = `https://new.example${path}`;
  expect(with_files(right.repeat(3))).toBe(right.repeat(3));
  // An address is compared before its key is looked up; the other way round, each of the three
  // would cost a read.
  expect(get).not.toHaveBeenCalled();
  expect(with_files(`https://old.example${path}`)).toBe(right);
});
