/*
 * Plays runs of an app against the example server and checks what the device shows from its own
 * storage: at the next start, without a connection, after days of use and for another user. A run
 * is a new ClientDB over the same storage, so a typical test reads something, waits until the
 * delayed store has written it, and starts again. A list read outside `ready` has to be there at
 * once, since one that must still be loaded throws NotReadyError; inside `ready` the server may be
 * waited for. Server, location and session are shared by the tests, so what one changes there can
 * reach the next.
 */
import '@/mobile/prelude';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { updateSessionUID } from '@/client/session_uid';
import client_config from '@/client_config';
import '@/core/core_ktypes';
import { with_eval_node } from '@/lang/evaluation/eval_node_state';
import type { AppNode } from '@/lang/nodes';
import { set_global_lib } from '@/lib';
import { register_logger } from '@/logger';
import { clear, getAllKeys, getItem, setItem } from '@/mobile/local_storage';
import { LocationService } from '@/mobile/services/LocationService';
import { autorun, run_once } from '@/u/shared/async/autorun';
import { type Key, PromiseClass, WaitFor } from '@/u/shared/async/k_async';
import { NotReadyError } from '@/u/shared/errors';
import { database_cipher } from '../../../example/app/cipher.ts';
import { startServer } from '../../../example/server/server.ts';
import { lib_of } from '../../../test/lib';
import { add_thing_types } from '../../../test/memory_db';
import { NodeXMLHttpRequest } from '../../../test/xml_http_request.ts';
import { ClientDB, current_user, instance, recheck_uid } from '../client_db';
import type { SearchConstraint } from '../search_constraints';
import { create, read_edit, restore_edit, type UnsavedEdit } from '../things/thing_cache';
import type { ListWrapper } from '../values/ListWrapper';
import { register_values } from '../values/register_values';

// Node has no XMLHttpRequest of its own, and the server started below is asked through this one.
vi.stubGlobal('XMLHttpRequest', NodeXMLHttpRequest);
client_config.database_cipher = database_cipher;

const BOOK = 'custom.book';
const errors: unknown[] = [];
// Keeps messages of level error only, so a warning about a failed write is not among them. The
// list is never emptied: a test that expects it to be empty also speaks for the tests before it.
register_logger({ log: (level, message) => level === 'error' && errors.push(message) });
const server = await startServer();
const location = new LocationService(server.url);

beforeAll(() => {
  register_values();
  add_thing_types({ book: { title_text: 'text', author_text: 'text', part_of: BOOK } });
  set_global_lib(
    lib_of({
      // Name and version are the same as in `start`. They make up the beginning of the storage
      // keys, `example_test_`, which some tests write out by hand.
      appname: () => 'example',
      app_version: () => 'test',
      app: () => ({ get_public_setting: () => null, custom_type: () => null }),
      location,
      workflow: {
        // Nothing is waited for here: the callbacks run at once.
        wait_for_server: (callback: () => void) => callback(),
        wait_for_saved: (callback: () => void) => callback(),
      },
      db_instance: instance as never,
      current_user: current_user as never,
    }),
  );
  // The id is the title as well, so 'Emma' below can mean the thing or what it is called.
  const book = (id: string) => ({ id, type: BOOK, changes: { title_text: id } });
  server.write(['Emma', 'Odes'].map(book), 'test');
});
// What the test before has left to write comes first.
beforeEach(() => stored().then(clear));
afterAll(() => server.close());

/** As an element of the view reads it. */
const in_view = <T>(view: string, read: () => T): T => {
  // Stands for a node of the view with no more than the id of its root and a serialized form. The
  // cache counts owners by view, so two names here are two owners of the same record.
  const node = { owner: { root: () => ({ id: () => view }) }, serialize: () => view };
  return with_eval_node(node as unknown as AppNode, read);
};
/** The titles of the books, as the view shows them. */
const titles = (db: ClientDB, view: string, constraints: SearchConstraint[] = []): string[] =>
  in_view(view, () =>
    db
      .find(BOOK, constraints)
      .all()
      .map((book) => book.child('title_text').get()),
  );
const titled = (title: string) => [{ key: 'title_text', constraint_type: 'equals', value: title }];
const count = (db: ClientDB, constraints: SearchConstraint[] = []): number =>
  in_view('home', () => db.find(BOOK, constraints).length());
/**
 * Reads again after each wait, because one answer may only lead to the next thing that is not
 * loaded. Other errors are passed on. If nothing is ever answered, as after `lose_connection`, it
 * does not return.
 */
async function ready<T>(read: () => T): Promise<T> {
  try {
    return read();
  } catch (signal) {
    if (!(signal instanceof NotReadyError)) throw signal;
    await new Promise<void>((resume) => WaitFor(signal.not_ready_key as Key, resume));
    return ready(read);
  }
}
/** The device's store is written a moment later. */
const stored = () => new Promise((resolve) => setTimeout(resolve, 250));

/** The device learns only later that it has no connection. */
const lose_connection = () =>
  vi.spyOn(location, 'post').mockImplementation(() => new PromiseClass());

/** As the app does at its start. */
function start(): ClientDB {
  // The database of the run before is not closed, and its store may still have writes waiting.
  // That is why tests await `stored()` before they start again.
  const db = new ClientDB(undefined, 'example', 'test', true);
  db.populate_from_storage();
  return db;
}

/** The home view has shown all books, and the device has kept them. */
async function start_at_home(): Promise<ClientDB> {
  // Leaves storage with the list and both things, owned by the view 'home'.
  const db = start();
  expect(await ready(() => titles(db, 'home'))).toEqual(['Emma', 'Odes']);
  await stored();
  return db;
}

test('what a view has read is there at the next start, until no view reads it any more', async () => {
  const all = ['Emma', 'Odes'];
  const first = start();
  // The reply takes longer than the device's store waits.
  server.misbehave({ path: '/elasticsearch/search', delay: 400 });
  // The view's ownership is written after 200 ms, when the list has no rows yet. The store asks
  // for the list's value only on writing and gets undefined, which leaves the entry alone; the
  // rows are written once they have come.
  expect(await ready(() => titles(first, 'home'))).toEqual(all);
  await stored();
  expect(titles(start(), 'other')).toEqual(all);
  await stored();

  // Both views are shown again, and read something else.
  const db = start();
  // The first read in a run makes a view give up what it owned before. 'home' and 'other' both
  // owned the list, so its count goes from 2 to 0.
  for (const view of ['home', 'other']) in_view(view, () => db.thing_is_read('something'));
  await stored();
  // A record with count 0 is still loaded at this start and only noted for removal, so a third
  // view finds the list without the server.
  expect(titles(start(), 'third')).toEqual(all);
  // Clears before the start above has written anything, so the next one finds an empty store and
  // has to ask the server.
  clear();
  expect(() => titles(start(), 'home')).toThrow(NotReadyError);
});

test('without a connection a view gives up nothing, however often the app is started', async () => {
  const db = start();
  for (const title of ['Emma', 'Odes']) await ready(() => titles(db, 'book', titled(title)));
  await stored();
  location.online_box.set(false);
  // 'Odes' is read only at the third start. With a connection the view would have given it up at
  // the first, where it reads nothing but 'Emma'.
  for (const title of ['Emma', 'Emma', 'Odes']) {
    expect(titles(start(), 'book', titled(title))).toEqual([title]);
    await stored();
  }
  location.online_box.set(true);
});

const row = (at: number) => (list: ListWrapper) => list.get_children(at, 1)[0]?._id();
const length = (list: ListWrapper) => list.length();
test.each<[kind: string, size: number, questions: Array<(list: ListWrapper) => unknown>]>([
  ['a count beside a later row', 0, [length, (list) => list.length_greater_than(0), row(1)]],
  [
    'a count beside all rows',
    3,
    [(list) => list.get_children(0, 3).length, (list) => list.length_equals(0), length],
  ],
  ['the last row beside others', 4, [length, row(3), row(0), row(1)]],
  [
    'a row, all things being counted since',
    0,
    [row(1), length, (list) => list.db.find(BOOK).length()],
  ],
])(
  '%s is known without a connection, before a restart and after it',
  async (_kind, size, questions) => {
    // Size 0 makes no pages, so those cases are about an empty list: its length is 0 and its rows
    // are undefined, which has to be known offline as well.
    const pages = Array.from({ length: size }, (_, at) => `page ${at}`);
    const write = (changes: object | null) =>
      server.write(
        pages.map((id) => ({ id, type: BOOK, changes }) as never),
        'test',
      );
    write({ author_text: 'Ann' });
    const constraints = [{ key: 'author_text', constraint_type: 'equals', value: 'Ann' }];
    const ask = (db: ClientDB, question: (typeof questions)[number]) =>
      in_view('pages', () => question(db.find(BOOK, constraints, [{ sort_field: 'title_text' }])));
    const db = start();
    const answers: unknown[] = [];
    // One after the other, each answered before the next is asked: the cases are about what a
    // later answer leaves of an earlier one, so the order in the table matters.
    for (const question of questions) answers.push(await ready(() => ask(db, question)));
    const post = lose_connection();
    try {
      // Asked again in the same run first, then in a new one that has only what was stored.
      // Without `ready`, an answer that was not kept throws.
      expect(questions.map((question) => ask(db, question))).toEqual(answers);
      await stored();
      const next = start();
      expect(questions.map((question) => ask(next, question))).toEqual(answers);
    } finally {
      post.mockRestore();
      // Takes the pages off the shared server, also when the test fails: later tests count on
      // finding just the two books.
      write(null);
    }
  },
);

test('what a view gave up with a connection is there without one, however often the app is started', async () => {
  const first = start();
  for (const title of ['Emma', 'Odes']) await ready(() => titles(first, 'book', titled(title)));
  await stored();
  const second = start();
  // Reading only 'Emma' with a connection brings the count of the 'Odes' list from 1 to 0. It was
  // still 1 when this run started, so this run does not remove it; a later start would, as soon as
  // the server answers.
  expect(await ready(() => titles(second, 'book', titled('Emma')))).toEqual(['Emma']);
  await stored();
  // The location still takes itself to be online, so views do give up what they owned. Only the
  // removal is missing, since that waits for an answer.
  const post = lose_connection();
  for (const title of ['Emma', 'Odes', 'Odes']) {
    expect(titles(start(), 'book', titled(title))).toEqual([title]);
    await stored();
  }
  post.mockRestore();
});

test('what can not be used is removed, and what is of another version stays', async () => {
  const thing = { type: BOOK, version: 1, data: { _id: 'a', title_text: 'A' } };
  // Only the first record can be used. The second has no data and is refused as a thing; the third
  // is a number without ranges, and fails before it gets into the result cache. Either failure
  // removes the key.
  const records: Record<string, unknown> = {
    example_test_kestro_thing_a: thing,
    example_test_kestro_thing_b: { type: BOOK, version: 1 },
    example_test_res_cache_c: 5,
    example_live_kestro_thing_d: {},
    example_test_kestro_session_uid: 'ann',
  };
  for (const [key, record] of Object.entries(records)) setItem(key, JSON.stringify(record));
  // Can't be read as a record, so it fails like the others and is removed.
  setItem('example_test_kestro_thing_e', 'no JSON');
  const db = start();
  await stored();
  expect(db.get('a').child('title_text').get()).toBe('A');
  // The owner's key is new: the store named none, so the start wrote it. The live version and the
  // session's id have other prefixes than things and plans, and are not touched.
  expect(getAllKeys()?.toSorted()).toEqual([
    'example_live_kestro_thing_d',
    'example_test_data_owner',
    'example_test_kestro_session_uid',
    'example_test_kestro_thing_a',
  ]);
});

test('a thing that the server says is gone does not come back at the next start', async () => {
  const thing = { type: BOOK, version: 1, data: { _id: 'gone', title_text: 'Gone' } };
  // Put there as if by an earlier run; the server has never had this thing.
  setItem('example_test_kestro_thing_gone', JSON.stringify(thing));
  const db = start();
  expect(db.get('gone').exists()).toBe(true);
  await expect.poll(() => db.get('gone').exists()).toBe(false);
  await stored();
  // Without `ready`, the device itself has to know that the thing is gone. It keeps a record whose
  // data are null for this.
  expect(start().get('gone').exists()).toBe(false);
});

test('what was added to a thing that the server does not know yet is there at the next start', async () => {
  const db = start();
  const part_of = db.create(BOOK, { title_text: 'Works' }, 'works').dehydrate();
  const volumes = [{ key: 'part_of', constraint_type: 'equals', value: part_of }];
  // Known to be empty at once, without `ready`: the thing that the volumes would be part of has
  // not reached the server.
  expect(titles(db, 'home', volumes)).toEqual([]);
  db.create(BOOK, { title_text: 'Volume one', part_of }, 'one');
  expect(titles(db, 'home', volumes)).toEqual(['Volume one']);
  await stored();

  const next = start();
  // The offline cache keeps what the server sent, not edits, so the test carries the unsaved ones
  // over to the next run itself.
  for (const id of ['works', 'one']) restore_edit(next, read_edit(db, id) as UnsavedEdit);
  const seen: string[][] = [];
  const reader = autorun(() => seen.push(titles(next, 'home', volumes)));
  await stored();
  reader.destroy();
  expect(seen.at(-1)).toEqual(['Volume one']);
  expect(errors).toEqual([]);
});

test('a count has what was made without a connection, once, however often the app is started', async () => {
  let db = start();
  expect(await ready(() => count(db))).toBe(2);
  await stored();
  const post = lose_connection();
  db.create(BOOK, { title_text: 'Walden' }, 'walden');
  // The count is stored without the edit, as 2, and the restored edit makes it 3. Were it stored
  // as 3, the next start would show 4, and the one after it 5.
  for (let run = 0; run < 3; run++) {
    const edit = read_edit(db, 'walden') as UnsavedEdit;
    db = start();
    restore_edit(db, edit);
    expect(count(db)).toBe(3);
    await stored();
  }
  post.mockRestore();
});

test('a count has what others changed while it was shown, at the next start, too', async () => {
  const count_emmas = (db: ClientDB) => count(db, titled('Emma'));
  // The count is no newer than the thing: what that changes in it needs no server.
  server.write([{ id: 'Odes', type: BOOK, changes: { title_text: 'Odes' } }], 'test');
  const db = start();
  expect(await ready(() => count_emmas(db))).toBe(1);
  // Loads the thing, so that its old title is known when the new one comes: only then can the
  // count go from 1 to 2 without the server.
  await ready(() => db.get('Odes').exists());
  await stored();
  const post = lose_connection();
  const shown: number[] = [];
  const reader = autorun(() => void shown.push(count_emmas(db)));
  // A change by somebody else, as it would arrive from outside. The version lies a second ahead,
  // so it is newer than the count and the thing.
  db._set_data('Odes', { ...db._get_data('Odes'), title_text: 'Emma' }, BOOK, Date.now() + 1000);
  await expect.poll(() => shown.at(-1)).toBe(2);
  await stored();
  reader.destroy();
  expect(count_emmas(start())).toBe(2);
  post.mockRestore();
});

test('a count has what was changed without a connection, however often the app is started', async () => {
  const count_emmas = (db: ClientDB) => count(db, titled('Emma'));
  let db = start();
  expect(await ready(() => count_emmas(db))).toBe(1);
  // Both things are loaded while there is a connection, since the edits below are made without
  // one.
  await ready(() => ['Emma', 'Odes'].map((id) => db.get(id).exists()));
  await stored();
  const post = lose_connection();
  const title = (id: string, text: string) => db.get(id).child('title_text').set(text);
  const restart = async () => {
    await stored();
    // Read from the old database before `db` is replaced. A thing without an unsaved edit adds
    // nothing to the list.
    const edits = ['Emma', 'Odes'].flatMap((id) => read_edit(db, id) ?? []);
    db = start();
    for (const edit of edits) restore_edit(db, edit);
  };
  title('Odes', 'Emma');
  expect(count_emmas(db)).toBe(2);
  await restart();
  expect(count_emmas(db)).toBe(2);
  await restart();
  // Nobody has looked at the count by then.
  title('Odes', 'Odes');
  title('Emma', 'Persuasion');
  expect(count_emmas(db)).toBe(0);
  await restart();
  expect(count_emmas(db)).toBe(0);
  // What the server has saved is counted by then, too.
  title('Odes', 'Emma');
  // Together with the next line this plays the server's having saved the edit, which it can't do
  // while `post` is replaced. The change is no longer a local one, yet the count has to keep it:
  // 'Odes' is now called Emma and 'Emma' Persuasion, which makes 1.
  db.ensure_object_updates({ Odes: 1000 });
  db.local_changes.delete('Odes');
  await restart();
  expect(count_emmas(db)).toBe(1);
  // Also where nobody has looked at the count since the start.
  title('Odes', 'Odes');
  await restart();
  db.ensure_object_updates({ Odes: 2000 });
  db.local_changes.delete('Odes');
  expect(count_emmas(db)).toBe(0);
  await restart();
  expect(count_emmas(db)).toBe(0);
  post.mockRestore();
});

test('what was saved just before the connection went is there at the next start', async () => {
  const db = await start_at_home();
  // If the thing is asked for after the save, that request is dropped, so the new title must come
  // from what the device keeps.
  server.misbehave({ path: '/elasticsearch/mget', drop: true });
  db.get('Emma').child('title_text').set('Persuasion');
  db.ensure_object_updates({ Emma: 1000 });
  await stored();
  expect(titles(start(), 'home')).toEqual(['Persuasion', 'Odes']);
});

test('what was made and deleted since a list was searched is so at the next start, too', async () => {
  const db = await start_at_home();
  server.misbehave({ path: '/elasticsearch/mget', drop: true, times: 2 });
  db.create(BOOK, { title_text: 'Walden' }, 'Walden');
  db.get('Odes').delete();
  db.ensure_object_updates({ Walden: 1000, Odes: 1000 });
  expect(titles(db, 'home')).toEqual(['Emma', 'Walden']);
  await stored();
  expect(titles(start(), 'home')).toEqual(['Emma', 'Walden']);
});

test('what was saved while a list was on its way is in it at the next start', async () => {
  const db = await start_at_home();
  // Much longer than `stored()` waits: the list is still on its way when the next run starts, and
  // that run has to build on the older list in the store.
  server.misbehave({ path: '/elasticsearch/search', delay: 1000 });
  for (const key of db.result_cache.keys()) db.invalidate_plan(key);
  expect(() => titles(db, 'home')).toThrow(NotReadyError);
  db.create(BOOK, { title_text: 'Walden' }, 'Walden');
  db.get('Odes').delete();
  // Later than the moment at which the search was sent, so the two changes are newer than the list
  // it will bring.
  const saved = Date.now() + 1000;
  db.ensure_object_updates({ Walden: saved, Odes: saved });
  await stored();
  expect(titles(start(), 'home')).toEqual(['Emma', 'Walden']);
});

test('a list of which the kept part is gone since is not taken for an empty one', async () => {
  const next_book = (db: ClientDB) => () =>
    in_view('home', () => db.find(BOOK, []).get_children(0, 1))[0]?._id();
  // Asks for one row only, so the device keeps a list of just 'Emma' that does not reach the end.
  expect(await ready(next_book(start()))).toBe('Emma');
  await stored();
  const db = start();
  db.get('Emma').delete();
  // With 'Emma' deleted the kept part has no rows left. An undefined here would claim that there
  // are no books, although 'Odes' follows on the server.
  expect(next_book(db)).toThrow(NotReadyError);
  expect(await ready(next_book(db))).toBe('Odes');
});

/** Each comes an hour after the last. */
const hours_pass = (db: ClientDB, hours: number) => {
  for (let hour = 0; hour < hours; hour++) db.forget_unread();
};

test('what nobody has read for hours is let go, and is there again without a connection', async () => {
  const db = await start_at_home();
  const seen: string[] = [];
  const reader = autorun(() => void seen.push(db.get('Emma').child('title_text').get()));
  hours_pass(db, 2);
  for (const key of db.result_cache.keys()) db.forget_plan(key);
  // Only what the reader holds is left in memory, and no plan at all; the list below has to come
  // back from the device's store.
  expect([...db._locals.keys(), ...db.result_cache.keys()]).toEqual(['Emma']);

  // Longer than this test may take.
  for (const command of ['search', 'mget']) {
    server.misbehave({ path: `/elasticsearch/${command}`, delay: 20_000 });
  }
  location.set_server_reachable(false);
  expect(await ready(() => titles(db, 'home'))).toEqual(['Emma', 'Odes']);
  location.set_server_reachable(true);
  // The reader from before must still get this: bringing back the rest may not replace the thing
  // that it reads.
  db.get('Emma').child('title_text').set('Persuasion');
  await expect.poll(() => seen).toEqual(['Emma', 'Persuasion']);
  reader.destroy();
});

test('what was dropped to be loaded anew is there while nothing is answered, though others have changed it since', async () => {
  const db = await start_at_home();
  const post = lose_connection();
  // Drops the data, and the next line announces a newer version. The reader then has nothing to
  // show until the server is known to be out of reach and the dropped title is used again.
  db._local('Emma').flush();
  db._local('Emma').set_latest_version(Date.now() + 1000, 'NOTIFIER');
  const shown: string[] = [];
  const reader = autorun(() => void shown.push(db.get('Emma').child('title_text').get()));
  expect(shown).toEqual([]);
  location.set_server_reachable(false);
  await expect.poll(() => shown).toEqual(['Emma']);
  location.set_server_reachable(true);
  reader.destroy();
  post.mockRestore();
});

/** There is a signal, and nothing is answered. */
async function hang() {
  // What is answered now would tell that the line is well.
  await expect.poll(() => location.open_requests.is_turned()).toBe(true);
  const post = lose_connection();
  const start_timer = setTimeout;
  // Timers of exactly 5000 and 20,000 ms are caught here and run only through `pass`; others, such
  // as the store's 200 ms, run as usual.
  const waiting: Array<[ms: number | undefined, run: () => void]> = [];
  const timers = vi
    .spyOn(globalThis, 'setTimeout')
    .mockImplementation(((run: () => void, ms?: number) =>
      ms === 5000 || ms === 20_000
        ? waiting.push([ms, run])
        : start_timer(run, ms)) as typeof setTimeout);
  // Runs after a failed test as well, so the tests that follow get real timers and requests back.
  onTestFinished(() => {
    timers.mockRestore();
    post.mockRestore();
  });
  return {
    // Counts searches and aggregates since the line went dead; requests for single things are left
    // out.
    asked: () => post.mock.calls.filter(([address]) => /search$|aggregate$/.test(address)).length,
    pass: (time: number) => waiting.find(([ms]) => ms === time)?.[1](),
  };
}

test('what is kept is shown when an answer is late, though there is a signal', async () => {
  const db = await start_at_home();
  hours_pass(db, 2);
  // Forgotten, not just invalidated: the rows are no longer in memory, and the late answer is made
  // up for from storage.
  for (const key of db.result_cache.keys()) db.forget_plan(key);
  const line = await hang();
  const shown: string[][] = [];
  const reader = autorun(() => void shown.push(titles(db, 'home')));
  expect(shown).toEqual([]);
  line.pass(5000);
  await expect.poll(() => shown.at(-1)).toEqual(['Emma', 'Odes']);
  reader.destroy();
});

test.each<[kind: string, read: (db: ClientDB) => unknown, is_shown: boolean]>([
  ['a list', (db) => titles(db, 'home'), true],
  ['a number', (db) => count(db), false],
])(
  '%s that is only loaded anew is asked for once, and is there for workflows in the end',
  async (_kind, read, is_shown) => {
    const db = start();
    const known = await ready(() => read(db));
    await stored();
    const line = await hang();
    // Only invalidated, so the old result is still in memory. After 5 seconds a view may show old
    // rows, while a number and the workflow go on waiting; after 20 seconds the workflow gets the
    // old result, too.
    for (const key of db.result_cache.keys()) db.invalidate_plan(key);
    const shown: unknown[] = [];
    const acted: unknown[] = [];
    const reader = autorun(() => void shown.push(read(db)));
    run_once(60, () => read(db)).then((result) => void acted.push(result));
    line.pass(5000);
    await stored();
    await expect.poll(() => shown).toEqual(is_shown ? [known] : []);
    // One request in all: showing the old rows must not send the search again.
    expect([acted, line.asked()]).toEqual([[], 1]);
    line.pass(20_000);
    await expect.poll(() => acted).toEqual([known]);
    reader.destroy();
  },
);

test('a view that stays open for days keeps on the device what it still reads', async () => {
  const db = await start_at_home();
  const kept = () => getAllKeys()?.filter((key) => key.includes('_kestro_thing_'));
  // The first day's look finds both things read since the start, so both stay. It also empties the
  // list of what was read, and the second day begins anew.
  hours_pass(db, 24);
  await stored();
  expect(kept()).toHaveLength(2);
  in_view('home', () => db.thing_is_read('Emma'));
  // Some networks are off at the same hour of each day.
  location.online_box.set(false);
  await stored();
  // The look is due at the 24th hour but is put off while offline, and the counter is not set
  // back. So the first hour with a connection, the 25th, is enough to give up 'Odes', which was
  // not read again.
  hours_pass(db, 24);
  await stored();
  expect(kept()).toHaveLength(2);
  location.online_box.set(true);
  await stored();
  hours_pass(db, 1);
  await stored();
  expect(kept()).toEqual(['example_test_kestro_thing_Emma']);
});

test('nothing that one user was sent or has saved is shown to the next', async () => {
  const sign_in = (uid?: string) => {
    updateSessionUID(uid);
    recheck_uid();
  };
  sign_in('ann');
  const db = instance();
  db.populate_from_storage();
  // Has none of the cache's prefixes, so the change of user must leave it in place.
  setItem('asset_of_the_app', '1');
  await ready(() => titles(db, 'home'));
  db.get('mine').child('title_text').push('x');
  await stored();
  // Still waiting when the user changes. It has to be answered for the next user and not be left
  // hanging.
  const asked = ready(() => db.get('Odes').exists());
  db._reload('Emma');
  const secret = db.create(BOOK, { title_text: 'Secret' });
  expect(titles(db, 'home')).toContain('Secret');
  // Not loaded yet, so the edit waits.
  db.get('Walden').child('title_text').set('Secret');

  sign_in('bob');
  expect(() => titles(db, 'home')).toThrow(NotReadyError);
  // Checked without waiting: a change of owner removes the old records and writes at once, not
  // after the store's delay.
  expect(getAllKeys()?.toSorted()).toEqual(['asset_of_the_app', 'example_test_data_owner']);
  expect([await asked, await ready(() => titles(db, 'home'))]).toEqual([true, ['Emma', 'Odes']]);
  // Neither the thing made by the first user nor the edit that was waiting may turn up, even
  // through a reference taken before the change.
  expect(await ready(() => [secret.exists(), db.get('Walden').exists()])).toEqual([false, false]);
  await stored();

  // The next start is another user's.
  updateSessionUID('eve');
  expect(() => titles(start(), 'home')).toThrow(NotReadyError);
  expect(getItem('example_test_data_owner')).toBe('"eve"');
});

test('a visitor who gets an id keeps what was shown', async () => {
  // Undoes the sign-in of the test before, so that the list is kept under no user's id. Such an
  // owner does not count as another user when 'ida' starts.
  updateSessionUID(undefined);
  recheck_uid();
  await start_at_home();
  updateSessionUID('ida');
  expect(titles(start(), 'home')).toEqual(['Emma', 'Odes']);
});

test('groups that were read one after the other are all there at the next start, whatever was changed between', async () => {
  const by = { groupings: [{ message: 'title_text' }], aggregations: [{ fn: 'count' }] };
  // Asks for one group at a time, so the rows come in separate answers that have to be kept side
  // by side.
  const group = (db: ClientDB, at: number) =>
    in_view('home', () =>
      db
        .find(BOOK)
        .group_by(by as never)
        .get_children(at, 1)
        .map((row) => row.child('grouping0').get()),
    );
  const db = start();
  expect(await ready(() => group(db, 0))).toEqual(['Emma']);
  // A change to another type between the two reads: it must not cost the first group its place in
  // what is kept.
  create(db, 'custom.other', {});
  expect(await ready(() => group(db, 1))).toEqual(['Odes']);
  await stored();
  const post = lose_connection();
  const next = start();
  // The third place is empty and must be known to be so without the server, or the read would
  // throw.
  expect([0, 1, 2].flatMap((at) => group(next, at))).toEqual(['Emma', 'Odes']);
  post.mockRestore();
});
