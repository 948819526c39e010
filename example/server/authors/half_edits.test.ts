/*
 * Sends malformed or unfinished edits to the editor endpoint and checks that search still hides
 * the secret field and that the app phones get keeps its id. Everything goes through real HTTP
 * requests: edit() writes with an author's cookie, while seen_of_books() searches without one. One
 * server and one book serve all cases, so each case first serves the definition again.
 */
import { once } from 'node:events';
import http from 'node:http';
import { text } from 'node:stream/consumers';
import { afterAll, expect, test } from 'vitest';
import { encipher } from '../../../test/encipher.ts';
import { definition } from '../../app/definition.ts';
import { reference } from '../references.ts';
import { startServer } from '../server.ts';

const server = await startServer();
afterAll(() => server.close());
/**
 * The search below carries no cookie, so it doesn't come from Ann: it may show title_text, but
 * must not show notes_text.
 */
const secret = { title_text: 'Emma', notes_text: 'Mine', 'Created By': reference('ann') };
server.write([{ id: '1', type: 'custom.book', changes: secret }]);

const post = (path: string, body: object, headers = {}) =>
  fetch(server.url + path, { method: 'POST', body: JSON.stringify(body), headers });

async function edit(body: unknown, ...path_array: string[]): Promise<void> {
  const changes = [{ path_array, body }];
  const wanted = { v: 1, appname: definition._id, app_version: 'live', changes };
  const reply = await post('/appeditor/write', wanted, { cookie: server.author() });
  expect(reply.status).toBe(200);
}

/**
 * Without a hit this gives an empty list. A half edit may thus hide the book altogether and still
 * pass, unless its row names a field that has to stay.
 */
async function seen_of_books(): Promise<string[]> {
  const wanted = { app_version: 'live', type: 'custom.book', n: 1 };
  const reply = await post('/elasticsearch/search', encipher(wanted));
  const { hits } = await reply.json();
  return Object.keys(hits.hits[0]?._source ?? {});
}

/** What phones run from now on. */
async function served(): Promise<{ appjson: Record<string, unknown> }> {
  const headers = { host: 'example.apps.localhost' };
  const [reply] = await once(
    http.get(`${server.url}/api/1.1/mobile/user-assets`, { headers }),
    'response',
  );
  return JSON.parse(await text(reply)).jsonAsset;
}

const role = ['user_types', 'book', 'privacy_role'];

// The fourth entry is a field that has to stay visible after the edit. Rows without it only demand
// that notes_text stays hidden.
test.each<[string, path: string[], half: unknown, shown?: string]>([
  ['a role without permissions', [...role, 'new'], { '%d': 'New' }, 'title_text'],
  ['a role that is a text', [...role, 'new'], 'x', 'title_text'],
  ['what is left of a deleted role', [...role, 'owner'], { permissions: { view_all: true } }],
  ['a data type that is null', ['user_types'], { book: null }],
  ['a data type that is a text', ['user_types', 'book'], 'x'],
  ['a data type that is deleted', ['user_types', 'book'], null],
  ['a field that is null', ['user_types', 'book', '%f3'], { title_text: null }, 'title_text'],
  ['a backend workflow without properties', ['api', 'a'], { id: 'a', '%x': 'APIEvent' }],
  ['a backend workflow that is null', ['api'], { a: null }],
  ['a view that is null', ['mobile_views'], { home: null }],
  ['a view without a name', ['mobile_views', 'new'], { '%x': 'Page' }],
  [
    'an outside service that is null',
    ['settings', 'client_safe'],
    { apiconnector2_apis: { a: null } },
  ],
  ['another name of the app', ['_id'], 'other'],
  ['no name of the app', ['_id'], null],
])('%s stops nobody, shows no secret, and can be taken back', async (_, path, half, shown) => {
  server.serve(definition);
  const before = await seen_of_books();
  // These two prove the starting state, so that a difference in `after` comes from the half edit.
  expect(before).toContain('title_text');
  expect(before).not.toContain('notes_text');
  await edit(half, ...path);
  const after = await seen_of_books();
  expect(after).not.toContain('notes_text');
  if (shown) expect(after).toContain(shown);
  expect((await served()).appjson._id).toBe(definition._id);
  // Writes to `note`, not to the place of the half edit. The check is the status 200 that edit()
  // expects: the version still takes edits.
  await edit('Taken back', 'settings', 'client_safe', 'note');
});
