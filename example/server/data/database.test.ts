/*
 * Asks a running server what phones ask it, over HTTP and a WebSocket: to read, search, group,
 * edit and listen. Things are written straight into the server, without a request, while questions
 * go enciphered through its routes. One server is shared by most tests, and a number that `write`
 * and `ask` both pass on keeps the data of each test apart. Tests that need a store on disk or
 * another app start a server of their own.
 */
import { execFileSync } from 'node:child_process';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { encipher } from '../../../test/encipher.ts';
import { reference } from '../references.ts';
import { type RunningServer, startServer } from '../server.ts';

let server: RunningServer;
beforeAll(async () => {
  server = await startServer();
});
afterAll(() => server.close());

/** Each test has data of its own. */
let temp_db = 0;
// Both helpers read the number when they are called, so they have to be called inside a test to
// reach that test's data.
beforeEach(() => void temp_db++);
const write = (things: Parameters<RunningServer['write']>[0]) => server.write(things, `${temp_db}`);

/**
 * The test's own body comes last and may replace the version or the number of the data. Whatever
 * the status, the JSON is given back, so that a refusal is compared like any other answer. A
 * cookie that is undefined falls back to none: nobody is signed in.
 */
async function ask(
  command: string,
  body: object,
  { url = server.url, cookie = '', name = '' } = {},
) {
  const reply = await fetch(`${url}/version-test/elasticsearch/${command}`, {
    method: 'POST',
    headers: { cookie, 'x-kestro-fiber-id': name },
    body: JSON.stringify(encipher({ app_version: 'test', temp_db: `${temp_db}`, ...body })),
  });
  return reply.json();
}

/**
 * The title is the id unless the changes name another, so a book without changes still has a field
 * to look at.
 */
const book = (id: string, changes: object = {}) => ({
  id,
  type: 'custom.book',
  changes: { title_text: id, ...changes },
});

interface Hits {
  hits: { hits: Array<{ _id: string }> };
}
const ids = ({ hits }: Hits) => hits.hits.map(({ _id }) => _id);
/**
 * Gives the ids alone, in the order of the answer. Ten are asked for unless the body has its own
 * `n`.
 */
const search = async (body: object, asker?: object) =>
  ids(await ask('search', { type: 'custom.book', n: 10, ...body }, asker));

test('a new store holds the books and readers of the example, and keeps what is written', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'store-'));
  const store = join(folder, 'things.sqlite');
  // The undefined number takes the place of the test's own, so that this asks for the live data,
  // where a new store has its examples.
  const body = { app_version: 'live', temp_db: undefined };
  const count = async ({ url }: RunningServer) =>
    (
      await ask(
        'aggregate',
        { ...body, type: 'custom.book', aggregate: { fns: [{ n: 'count' }] } },
        { url },
      )
    ).fns[0];

  const first = await startServer({ store });
  const books = await count(first);
  expect(books).toBeGreaterThan(10);
  const { b } = first.write([book('a'), book('b')]);
  await first.close();

  const second = await startServer({ store });
  // Exactly two more: what was written has outlived the first server, and the second one hasn't
  // put the examples in again. The version that the first one gave to b holds, too.
  expect(await count(second)).toBe(books + 2);
  expect(await ask('get', { ...body, id: 'b' }, second)).toMatchObject({
    found: true,
    _version: b,
    _source: { _id: 'b', title_text: 'b' },
  });
  await second.close();
  await rm(folder, { recursive: true });
});

// A process of its own loads the server without the test runner, which would otherwise transform
// the modules. There is nothing to expect: `execFileSync` throws when the program ends with an
// error.
test('the server runs in plain Node, with the modules that it shares with the phone', () => {
  const url = new URL('../server.ts', import.meta.url);
  const program = `import('${url}').then(({ startServer }) => startServer()).then((one) => one.close())`;
  execFileSync(process.execPath, ['-e', program]);
});

test('a write is whole or nothing, and newer than the one before', async () => {
  const { a = 0 } = write([book('a', { pages_number: 5 }), book('b')]);
  // The first change is good and the second names the wrong type for b, so the whole write is
  // thrown back.
  expect(() =>
    write([book('a', { title_text: 'lost' }), { id: 'b', type: 'user', changes: {} }]),
  ).toThrow('b is a custom.book, no user');
  // Null in place of changes deletes the thing. The deletion gets a version like any change, and
  // all that is written together shares one.
  const { a: later, b } = write([
    book('a', { pages_number: 6 }),
    { id: 'b', type: 'custom.book', changes: null },
  ]);
  expect(later).toBeGreaterThan(a);
  expect(b).toBe(later);
  // The answers keep the order of the ids. The deleted b and the c that never was are both just
  // not found.
  const { docs } = await ask('mget', { ids: ['a', 'b', 'c'] });
  expect(docs[0]._source).toMatchObject({ title_text: 'a', pages_number: 6 });
  expect(docs.map((doc: { found: boolean }) => doc.found)).toEqual([true, false, false]);
});

test('a search filters, sorts and pages, and says how new it is', async () => {
  const { b } = write([
    book('c', { pages_number: 30, sequel_custom_book: reference('a') }),
    book('a', { pages_number: 20 }),
    book('b', { pages_number: 30 }),
    book('B'),
  ]);
  // Without a sort the ids decide, capitals before small letters: B stands before a.
  expect(await search({})).toEqual(['B', 'a', 'b', 'c']);
  expect(await search({ sorts_list: [{ sort_field: '_id', descending: true }] })).toEqual([
    'c',
    'b',
    'a',
    'B',
  ]);
  const by_pages = { sorts_list: [{ sort_field: 'pages_number', descending: true }] };
  // b and c both have 30 pages, and their ids go upwards although the pages go downwards. B has no
  // pages and comes last.
  expect(await search(by_pages)).toEqual(['b', 'c', 'a', 'B']);

  const constraints = [{ key: 'pages_number', constraint_type: 'greater than', value: 10 }];
  // More than 10 pages have b, c and a, in this order. From 1 on, one entry is c, and a is still
  // to come, so the end isn't reached.
  const page = { type: 'custom.book', constraints, ...by_pages, from: 1, n: 1 };
  const extra = { lookup: ['sequel_custom_book'] };
  // Only the pages are asked for, yet the id comes along. The lookup follows c's sequel and brings
  // a as an extra, though a isn't on this page.
  const reply = await ask('search', { ...page, columns: ['pages_number'], extra });
  expect(reply).toMatchObject({ at_end: false, search_version: b, extras: [{ _id: 'a' }] });
  expect(reply.hits.hits).toEqual([
    { _id: 'c', _type: 'custom.book', _version: b, _source: { _id: 'c', pages_number: 30 } },
  ]);
  const { responses } = await ask('msearch', { searches: [page, { ...page, from: 2 }] });
  expect(responses.map(ids)).toEqual([['c'], ['a']]);
  expect(responses[1].at_end).toBe(true);
});

test('the nearest come first, or the farthest, and what has no place last', async () => {
  const mine = { 'Created By': reference('ann') };
  const at = (lat: number, lng: number) => ({ ...mine, place_geographic_address: { lat, lng } });
  const cookie = server.session('ann');
  write([book('nowhere', mine), book('rome', at(41.9, 12.5)), book('oslo', at(59.9, 10.7))]);
  // The place to measure from may be a pair of coordinates or a text, as the two kinds of calls
  // below show.
  const from = (geo_reference: unknown) => ({
    sorts_list: [{ sort_field: { location_field: 'place_geographic_address', geo_reference } }],
  });
  expect(await search(from({ lat: 60, lng: 10 }), { cookie })).toEqual(['oslo', 'rome', 'nowhere']);
  expect(await search(from('sr2y/Rome'), { cookie })).toEqual(['rome', 'oslo', 'nowhere']);
  const { sorts_list } = from('sr2y/Rome');
  const farthest = sorts_list.map((one) => ({ ...one, descending: true }));
  // Descending turns round only those that have a place: nowhere stays last instead of coming
  // first.
  expect(await search({ sorts_list: farthest }, { cookie })).toEqual(['oslo', 'rome', 'nowhere']);
});

test('a random order is the same on all pages', async () => {
  write(Array.from({ length: 30 }, (_, index) => book(`book ${index + 10}`)));
  const random = { sorts_list: [{ sort_field: '_random_sorting' }] };
  const all = await search({ ...random, n: 30 });
  // The three pages are asked for at once, ten books each, and put together they have to be the
  // one long answer.
  const pages = [0, 10, 20].map((from) => search({ ...random, from }));
  expect((await Promise.all(pages)).flat()).toEqual(all);
  // An order by id would be the same on all pages, too, so the order has to differ from the sorted
  // one. The set then shows that no book comes twice.
  expect(all).not.toEqual(all.toSorted());
  expect(new Set(all).size).toBe(30);
});

test('aggregates pass over missing values', async () => {
  write([book('a', { pages_number: 2 }), book('b', { pages_number: 5 }), book('c')]);
  const names = ['count', 'sum', 'product', 'average', 'median', 'min', 'max'];
  const aggregates = names.map((n) => ({
    type: 'custom.book',
    aggregate: { fns: [{ n, field: 'pages_number' }] },
  }));
  const { responses } = await ask('maggregate', { aggregates });
  const values = responses.map(({ fns }: { fns: unknown[] }) => fns[0]);
  // Pages are 2, 5 and missing. The count takes all three books, but the average is 7 / 2 = 3.5
  // and not 7 / 3, and the smallest is 2 and not 0.
  expect(values).toEqual([3, 7, 10, 3.5, 3.5, 2, 5]);
});

test('groups come in order, page by page', async () => {
  write([
    book('a', { genre_option_genre: 'novel', pages_number: 5 }),
    book('b', { genre_option_genre: 'essay', pages_number: 25 }),
    book('c', { genre_option_genre: 'novel', pages_number: 8 }),
    book('d', { genre_option_genre: 'novel' }),
  ]);
  // Buckets start at 0, 10 and 20. With two genres that makes six groups, of which the first page
  // holds four.
  const pages = { message: 'pages_number', fn: 'bucket', start: 0, interval: 10, end: 20 };
  const wanted = {
    type: 'custom.book',
    groupings: [{ message: 'genre_option_genre' }, pages],
    aggregations: [{ fn: 'count' }, { fn: 'sum', message: 'pages_number' }],
    n: 4,
  };
  const first = await ask('group_by', wanted);
  // Empty buckets are listed, too, with a count of 0 and no sum. The 25 pages of b fall into the
  // bucket from 20 on. Novels of 5 and 8 pages give 2 and 13: d, without pages, is in no bucket.
  expect(first.groups.map(Object.values)).toEqual([
    ['essay', 0, 0, null],
    ['essay', 10, 0, null],
    ['essay', 20, 1, 25],
    ['novel', 0, 2, 13],
  ]);
  // The next page begins after the group whose values `last` repeats, here the fourth one.
  const second = await ask('group_by', { ...wanted, last: ['novel', 0] });
  expect(second.groups.map(Object.values)).toEqual([
    ['novel', 10, 0, null],
    ['novel', 20, 0, null],
  ]);
  expect([first.at_end, second.at_end]).toEqual([false, true]);
  // Steps of 0 would never get from the start to the end, so the request is refused as the
  // client's mistake.
  const endless = { ...wanted, groupings: [{ ...pages, interval: 0 }] };
  expect(await ask('group_by', endless)).toMatchObject({ error_class: 'ClientError' });
});

/**
 * Has a field that others may see, one that they may not, and an address to search for.
 */
const reader = (id: string) => ({
  id,
  type: 'user',
  changes: {
    name_text: id,
    secret_text: 'shy',
    user_signed_up: true,
    authentication: { email: { email: `${id}@example.com` } },
  },
});

test('a user sees all of himself, and of others what the roles show', async () => {
  write([reader('ann'), reader('bob'), { id: 'hidden', type: 'custom.of_nobody', changes: {} }]);
  const cookie = server.session('ann');
  const ids = ['ann', 'bob', 'hidden'];
  // The body claims to be bob, but the cookie is ann's, and the cookie decides whose eyes these
  // are.
  const { docs } = await ask('mget', { ids, user_id: 'bob' }, { cookie });
  expect(docs[0]._source).toMatchObject(reader('ann').changes);
  expect(docs[1]._source).toMatchObject({ name_text: 'bob', user_signed_up: true });
  expect(docs[1]._source).not.toHaveProperty('secret_text');
  expect(docs[1]._source).not.toHaveProperty('authentication');
  // What no role shows is answered as not found, without a word about its being hidden.
  expect(docs[2]).toEqual({ found: false, _id: 'hidden' });
  // What is hidden can't be found out by searching for it either.
  const constraints = [{ key: 'email', constraint_type: 'email_equals', value: 'BOB@example.com' }];
  expect(await search({ type: 'user', constraints }, { cookie })).toEqual([]);
  // Bob finds himself by the same constraint, in other letters than his address has. So it does
  // match, and Ann's empty list comes from her rights.
  expect(await search({ type: 'user', constraints }, { cookie: server.session('bob') })).toEqual([
    'bob',
  ]);
  const { hits } = await ask('search', { type: 'user', n: 5 });
  expect(JSON.stringify(hits)).not.toContain('example.com');
});

test('inputs write to the fields that a role lets them bind, and to no other', async () => {
  write([book('a', { 'Created By': reference('ann') })]);
  // Sends one change as an input would. Without a user there is no cookie.
  const modify = (key: string, user_id?: string, value: unknown = 'new') =>
    ask(
      'modify',
      {
        data: {
          type: 'custom.book',
          items: [{ id: 'a', changes: { 0: { key, value } } }],
        },
      },
      { cookie: user_id && server.session(user_id) },
    );
  const refused = { error_class: 'Unauthorized' };
  // Four refusals, each for another reason: nobody is signed in, bob didn't create the book, the
  // title isn't a field to bind, and the value is a record where a text belongs.
  expect(await modify('notes_text')).toMatchObject(refused);
  expect(await modify('notes_text', 'bob')).toMatchObject(refused);
  expect(await modify('title_text', 'ann')).toMatchObject(refused);
  expect(await modify('notes_text', 'ann', { a: 1 })).toMatchObject(refused);
  const updates = await modify('notes_text', 'ann');
  const cookie = server.session('ann');
  const { _source, _version } = await ask('get', { id: 'a' }, { cookie });
  // The answer tells the new version of each thing, the same that a later read gives.
  expect(updates).toEqual({ a: _version });
  expect(_source).toMatchObject({ title_text: 'a', notes_text: 'new' });

  // Who has it open still hears why his change is refused, signed in or not.
  write([{ id: 'a', type: 'custom.book', changes: null }]);
  const is_gone = { args: { display: expect.stringContaining('deleted') } };
  expect(await modify('notes_text', 'ann')).toMatchObject(is_gone);
  expect(await modify('notes_text')).toMatchObject(is_gone);
});

test('an edit that comes again leaves what others have made of it since', async () => {
  write([book('a', { 'Created By': reference('ann') })]);
  const cookie = server.session('ann');
  // The name goes out in a header, and by it the server knows an edit that it has already had.
  const edit = (value: string, name: string) => {
    const items = [{ id: 'a', changes: { 0: { key: 'notes_text', value } } }];
    return ask('modify', { data: { type: 'custom.book', items } }, { cookie, name });
  };
  const first = await edit('first', 'one');
  await edit('second', 'two');
  // The repeated edit gets its first answer again, old version included, but isn't carried out:
  // the notes keep what the second edit wrote.
  expect(await edit('first', 'one')).toEqual(first);
  expect((await ask('get', { id: 'a' }, { cookie }))._source.notes_text).toBe('second');
});

test('without roles, inputs write to the fields to which the app binds them', async () => {
  // Both inputs name a field, but only one of them binds it by itself.
  const input = (bind_field: string, auto_binding: boolean) => ({
    properties: { bind_field, auto_binding },
  });
  // The shared server has an app with roles. This one has none, so it needs a server of its own.
  const own = await startServer();
  own.serve({
    _id: 'shop',
    app_version: 'live',
    user_types: { user: {} },
    mobile_views: {
      view: {
        id: 'view',
        name: 'view',
        elements: { a: input('name_text', true), b: input('is_admin_boolean', false) },
      },
    },
  });
  // Written under the name of the version, because the requests below carry no number: they then
  // read the data of the test version itself.
  own.write([{ id: 'ann', type: 'user', changes: {} }], 'test');
  const modify = (key: string) =>
    ask(
      'modify',
      {
        temp_db: undefined,
        data: { type: 'user', items: [{ id: 'ann', changes: { 0: { key, value: 'new' } } }] },
      },
      own,
    );
  // To be named by an input isn't enough: the field whose input doesn't bind by itself stays
  // closed.
  expect(await modify('is_admin_boolean')).toMatchObject({ error_class: 'Unauthorized' });
  expect(await modify('name_text')).toEqual({ ann: expect.any(Number) });
  await own.close();
});

test('a body that was enciphered with other secrets is refused', async () => {
  // Goes past `ask`, which would encipher the body as it should be. The mistake counts as the
  // client's: 400.
  const body = JSON.stringify({ enciphered: 'AAAA' });
  const reply = await fetch(`${server.url}/elasticsearch/get`, { method: 'POST', body });
  expect([reply.status, await reply.json()]).toMatchObject([
    400,
    { message: 'bad request from client' },
  ]);
});

/** A phone that listens. */
async function listen(...subscriptions: Array<[topic: string[], version: number]>) {
  const socket = new WebSocket(`${server.url.replace('http', 'ws')}/version-test/notifier`);
  const heard: Array<{ topic?: string[]; version?: number; message?: string }> = [];
  // Waits for one message from the moment of the call, so one that came earlier is missed. Call it
  // before the message can arrive.
  const next = () =>
    new Promise((resolve) => socket.addEventListener('message', resolve, { once: true }));
  // Added before the first wait, so it runs first for each message: when `next` is over, the
  // message is already in `heard`.
  socket.addEventListener('message', ({ data }) => heard.push(JSON.parse(data)));
  // The server speaks first, with its time. The subscriptions are sent only after that.
  await next();
  socket.send(JSON.stringify(subscriptions));
  return { socket, heard, next };
}

test('nobody watches more than the server can look at with each write', async () => {
  const watch = async (value: string, cookie?: string) => {
    // A value of a million characters makes a single search large enough to use up most of what
    // one may watch.
    const constraints = [
      { key: 'title_text', constraint_type: 'equals', value: value.repeat(1e6) },
    ];
    const [watched] = await ask(
      'bulk_watch',
      { searches: [{ type: 'custom.book', constraints }] },
      { cookie },
    );
    return watched.search_ids.length;
  };
  // The order counts. The first search fits, the second finds no room and gets no id instead of an
  // error, and the first one asked again is still watched.
  expect([await watch('a'), await watch('b'), await watch('a')]).toEqual([1, 0, 1]);
  // Ann, who is signed in, still has room for the search that was turned down: what others watch
  // isn't counted against her.
  expect(await watch('b', server.session('ann'))).toBe(1);
});

test('phones hear of writes, also of those that were made before they listened', async () => {
  const { a = 0 } = write([book('a', { pages_number: 5 })]);
  const constraints = [{ key: 'pages_number', constraint_type: 'greater than', value: 3 }];
  const [{ search_ids, expires }] = await ask('bulk_watch', {
    searches: [{ type: 'custom.book', constraints }],
  });
  expect(expires).toBeGreaterThan(Date.now());
  const of_search = ['search-update', search_ids[0]];
  // The topic of a thing names the app, its version and the number of the data before the id.
  const of_thing = ['id-update-', `my_live_app_test_${temp_db}`, 'a'];

  // The search is known up to version a, the thing only up to the one before. So only the thing
  // has news, and it is told at once.
  const { socket, heard, next } = await listen([of_search, a], [of_thing, a - 1]);
  await next();
  expect(heard).toEqual([{ time: expect.any(Number) }, { topic: of_thing, version: a }]);

  // With one page b doesn't meet the search and nobody watches it, so this write is heard by no
  // one.
  write([book('b', { pages_number: 1 })]);
  // a falls to 2 pages and leaves the search, c enters it with 4. The search reports both, since a
  // phone has to drop the one and add the other.
  const { a: left } = write([book('a', { pages_number: 2 }), book('c', { pages_number: 4 })]);
  await next();
  // One write makes two messages here, and `next` waits for one alone, so the rest is polled for.
  // The slice leaves out the time and the earlier news.
  await expect
    .poll(() => heard.slice(2))
    .toEqual([
      { topic: of_thing, version: left },
      { topic: of_search, version: left, message: '["a","c"]' },
    ]);
  socket.close();
});
