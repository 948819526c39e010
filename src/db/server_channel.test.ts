/*
 * Runs a ServerChannel against a local example server and checks which commands reach it and what
 * each caller gets back. A request goes through `ask`, which turns the channel's callback into a
 * promise, while the server's `watch` hook notes the command in `sent`. Tests then compare both
 * sides: the replies in the order of asking, and the commands that carried them. One server and
 * one channel serve all tests; between tests only the cipher, `sent` and `logged` are reset.
 */
import { lib_of } from '../../test/lib';
import '@/mobile/prelude';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import client_config from '@/client_config';
import { get_current_eval_node, with_eval_node } from '@/lang/evaluation/eval_node_state';
import { set_global_lib } from '@/lib';
import { register_logger } from '@/logger';
import { LocationService } from '@/mobile/services/LocationService';
import { database_cipher } from '../../example/app/cipher.ts';
import { startServer } from '../../example/server/server.ts';
import { NodeXMLHttpRequest } from '../../test/xml_http_request.ts';
import { recheck_uid } from './client_db_shared';
import { type ReplyCallback, ServerChannel } from './server_channel';

vi.stubGlobal('XMLHttpRequest', NodeXMLHttpRequest);

/**
 * Replaced before each test, so the hook below must read the variable at every push and not keep
 * an array of its own.
 */
let sent: string[] = [];
const server = await startServer({
  watch: ({ url }) => sent.push(url.replace(/.*\/elasticsearch\//, '')),
});
const logged: unknown[] = [];
register_logger({ log: (_level, message) => logged.push(message) });

const data = { appname: 'example', app_version: 'test' };
const channel = new ServerChannel(data);

// The channel looks up the app name and the location at each post, so this has to be in place
// before the first request, not before the channel is made.
set_global_lib(
  lib_of({
    appname: () => 'example',
    app_version: () => 'test',
    app: () => ({ get_public_setting: () => null }),
    location: new LocationService(server.url),
    current_user: () => ({ child: () => null }),
  }),
);
recheck_uid();

beforeEach(() => {
  // The last test takes the cipher away; setting it here keeps the tests independent of their
  // order.
  client_config.database_cipher = database_cipher;
  sent = [];
  logged.length = 0;
});
afterAll(() => server.close());

/** What the callback is given: an error's message, or the reply. */
const ask = (command: string, request: object) =>
  new Promise<unknown>((resolve) => {
    // Errors resolve too, as their message, so one failed request does not reject a whole
    // `Promise.all`.
    const cb: ReplyCallback = (error, reply) => resolve((error as Error | null)?.message ?? reply);
    channel.request(command, { ...data, ...request }, cb);
  });

const book = (id: string) => ({ id, type: 'custom.book', changes: { title_text: id } });
const search = (title_text: string, n: number) =>
  ask('search', {
    type: 'custom.book',
    constraints: [{ key: 'title_text', constraint_type: 'equals', value: title_text }],
    n,
  });
const found = (id: string) => ({ hits: { hits: [{ _id: id, _source: { title_text: id } }] } });

test('short searches and aggregates of one moment travel together, long searches alone', async () => {
  server.write([book('a'), book('b')], 'test');
  const count = { type: 'custom.book', aggregate: { fns: [{ n: 'count' }] } };
  const replies = await Promise.all([
    search('a', 39),
    search('b', 39),
    search('b', 40),
    ask('aggregate', count),
    ask('aggregate', { ...count, aggregate: { fns: [{ n: 'min', field: 'title_text' }] } }),
  ]);
  // The count has no constraints: it takes in every book the server holds, here the two just
  // written.
  expect(replies).toMatchObject([found('a'), found('b'), found('b'), { fns: [2] }, {}]);
  // Sorted, because the three travel separately and may arrive in any order. 39 is just below the
  // limit for sharing, 40 just reaches it.
  expect(sent.toSorted()).toEqual(['maggregate', 'msearch', 'search']);
});

// Each case asks for one search more than fills a batch. With n = 1 the 31st search exceeds 30
// waiting; with n = 39 five searches want 195 things and the sixth makes it 234, above 200. The
// full batch leaves at once and the extra search starts a second one.
test.each([
  ['many', 31, 1],
  ['large', 6, 39],
])('%s searches do not wait for more', async (_, count, n) => {
  const searches = Array.from({ length: count + 1 }, () => search('a', n));
  await Promise.all(searches);
  expect(sent).toEqual(['msearch', 'msearch']);
});

test('things are fetched in batches, one after the other', async () => {
  const ids = Array.from({ length: 201 }, (_, index) => `thing ${index}`);
  server.write(ids.map(book), 'test');
  server.misbehave({ path: '/elasticsearch/mget', delay: 50 });
  const replies = Promise.all(ids.map((id) => ask('get', { id })));
  // `clear_cache` bypasses the queue, so this is answered while the 201 others still wait for
  // their delayed first batch of 200.
  const alone = ask('get', { id: 'thing 7', clear_cache: true });
  expect(await alone).toMatchObject({ found: true });
  expect(sent).toEqual(['get']);
  expect(await replies).toMatchObject(ids.map((_id) => ({ _id, found: true })));
  expect(sent).toEqual(['get', 'mget', 'mget']);
});

test('a thing that the server can not tell yet is asked for again', async () => {
  server.write([book('a'), book('b')], 'test');
  // `found: false` is a final answer, but null puts the request back at the head of the queue. The
  // prepared body serves one reply only, so the second `mget` finds b.
  const body = { docs: [{ found: false }, null] };
  server.misbehave({ path: '/elasticsearch/mget', body });
  const replies = await Promise.all([ask('get', { id: 'a' }), ask('get', { id: 'b' })]);
  expect(replies).toMatchObject([{ found: false }, { _id: 'b', found: true }]);
});

test('each request of a batch gets its own answer, whatever happens to the others', async () => {
  const thrower: ReplyCallback = () => {
    throw new Error('not my fault');
  };
  // Replies are matched by position: the first goes to `thrower`, the string to a, the last to b.
  const bad_reply = { responses: [{ at_end: true }, 'what?', { at_end: true }] };
  server.misbehave({ path: '/elasticsearch/msearch', body: bad_reply });
  channel.request('search', { n: 1 }, thrower);
  const replies = await Promise.all([search('a', 1), search('b', 1)]);
  expect(replies).toEqual(['bad response from msearch', { at_end: true }]);
  expect(logged).toContain('not my fault');

  // One doc for two requests can't be matched to either, so both fail.
  server.misbehave({ path: '/elasticsearch/mget', body: { docs: [{}] } });
  const things = await Promise.all([ask('get', { id: 'a' }), ask('get', { id: 'b' })]);
  expect(things).toEqual(Array(2).fill('bad response from mget'));

  server.misbehave({ path: '/elasticsearch/maggregate', status: 400, body: 'down' });
  expect(await ask('aggregate', {})).toBe('unexpected server response');
});

test('an answer arrives under the evaluation that asked', async () => {
  const node = { name: 'a list' } as never;
  const seen = await new Promise((resolve) => {
    with_eval_node(node, () => {
      // The reply comes after `with_eval_node` has returned, so the node is there only because the
      // channel captured it when asked.
      channel.request('get', { id: 'a' }, () => resolve(get_current_eval_node()));
    });
  });
  expect(seen).toBe(node);
});

test('without secrets to encipher with, a request fails and says why', async () => {
  client_config.database_cipher = undefined;
  expect(await ask('search', { n: 100 })).toContain('No database_cipher is configured');
  expect(sent).toEqual([]);
});
