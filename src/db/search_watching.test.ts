/*
 * Runs SearchWatching against the example server, started in this process, and a small Database
 * that records which plans were invalidated. Tests of the server's news write books and poll until
 * the news arrives; tests of delays replace the timers and move the time by hand. The server, the
 * location service and the list of sent requests are shared, so they are set up anew or put back
 * around each test.
 */
import { lib_of } from '../../test/lib';
import '@/mobile/prelude';
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';
import { watch } from '@/client/notifier_client';
import client_config from '@/client_config';
import { NotificationTopic } from '@/constants/notifier_topics';
import { set_global_lib } from '@/lib';
import { LocationService } from '@/mobile/services/LocationService';
import { type Key, MakeKey } from '@/u/shared/async/k_async';
import { database_cipher } from '../../example/app/cipher.ts';
import { startServer } from '../../example/server/server.ts';
import { NodeXMLHttpRequest } from '../../test/xml_http_request.ts';
import type { QueryNode } from './db';
import { SearchWatching } from './search_watching';
import { type ReplyCallback, ServerChannel } from './server_channel';

vi.stubGlobal('XMLHttpRequest', NodeXMLHttpRequest);
client_config.database_cipher = database_cipher;
globalThis.server_time_offset = 0;

let sent: string[] = [];
/**
 * Keeps the last part of the path only: '/elasticsearch/bulk_watch' is noted as 'bulk_watch'. The
 * callback reads the variable at each request, so assigning a new array to `sent` is enough to
 * start over.
 */
const server = await startServer({ watch: ({ url }) => sent.push(url.replace(/.*\//, '')) });
const location = new LocationService(server.url);
set_global_lib(
  lib_of({
    appname: () => 'example',
    // The app's name and version return as 'example_test' in the topic of the probes, and the
    // version as 'test' in each server.write. They have to change together.
    app_version: () => 'test',
    app: () => ({ get_public_setting: () => null }),
    location,
    workflow: {
      wait_for_server: (callback: () => void) => callback(),
      wait_for_saved: (callback: () => void) => callback(),
    },
    current_user: () => ({ child: () => null }),
  }),
);

beforeEach(() => {
  sent = [];
  // A test that fails while offline would otherwise leave the next ones without a connection.
  location.set_server_reachable(true);
});
// Polling and requests in a following test need timers that run by themselves.
afterEach(() => vi.useRealTimers());
afterAll(() => server.close());

const search = (title_text: string) => ({
  type: 'custom.book',
  constraints: [{ key: 'title_text', constraint_type: 'equals', value: title_text }],
});
const plan = (title_text: string): QueryNode => ({ t: 'CallSearch', ...search(title_text) });
const book = (id: string, title_text: string) => ({
  id,
  type: 'custom.book',
  changes: { title_text },
});

/** Holds one plan for each title, which somebody reads. */
class Database {
  readonly invalidated: string[] = [];
  readonly watched_things = new Set<string>();
  readonly ranges: Array<{ state: string; loading_key?: Key }> = [];
  length: number | null = null;
  is_doubtful = true;
  version = 0;
  /**
   * Whatever the key, the cached result is the database itself, so a test sets ranges, length or
   * is_doubtful directly on it.
   */
  readonly result_cache = { get: () => this } as never;
  readonly channel = new ServerChannel({ appname: 'example', app_version: 'test' });
  /**
   * The constructor runs before the fields below have their values. It can keep the database, but
   * functions such as is_read exist only afterwards.
   */
  readonly watching = new SearchWatching(this);

  has_reader = false;
  is_read = () => this.has_reader;
  /**
   * The key is the title in the plan, not the one in the watched search. So plans named 'its
   * count' and 'its sum' can share the search for 'Dracula' and still be told apart in
   * `invalidated`.
   */
  get_cache_key = (node: QueryNode) => node.constraints[0].value;
  get_plan_version = () => this.version;
  invalidate_plan = (title: string) => void this.invalidated.push(title);
  /**
   * Forgetting is recorded like invalidating, and a test can't tell one from the other. The field
   * must stay below invalidate_plan, from which it is initialised.
   */
  forget_plan = this.invalidate_plan;
  /**
   * Answers at once by default; tests replace it to hold the callback back.
   */
  once_answerable = (_title: string, callback: () => void): unknown => callback();
  build_search_path = () => 'null';
  known_length = () => this.length;
  is_watching = (id: string) => this.watched_things.has(id);
  replied?: Promise<void>;
  elasticsearch(command: string, data: object, cb: ReplyCallback) {
    // Resolves after the callback has run, also on an error, so whoever awaits it finds the reply
    // already handled. Each request replaces the promise: it stands for the latest one.
    this.replied = new Promise((resolve) =>
      this.channel.request(command, data, (error, reply) => {
        cb(error, reply);
        resolve();
      }),
    );
  }

  watch(title: string) {
    this.watching.ensure_watching(plan(title), search(title));
  }
}

let probes = 0;
/** The server has heard all subscriptions, and this phone all that the server had to say. */
async function notices_settled(): Promise<void> {
  // A fresh id for each probe, used as the title too, so that no list under test matches the
  // written book.
  const id = `probe ${probes++}`;
  server.write([book(id, id)], 'test');
  await new Promise<unknown>((resolve) =>
    watch([NotificationTopic, 'example_test', id], () => 0, resolve),
  );
}

/** A database whose plan of this title is being watched. */
async function watching(title: string, version = Date.now()): Promise<Database> {
  const db = new Database();
  db.version = version;
  db.watch(title);
  // The second call must not send another request: the first test expects exactly one
  // 'bulk_watch'.
  db.watch(title);
  // `replied` is undefined until a request is made, and awaiting it then would not wait at all. So
  // the request must be seen first.
  await expect.poll(() => sent).toContain('bulk_watch');
  await db.replied;
  await notices_settled();
  return db;
}

test('a list hears of things that the server writes, unless they have news of their own', async () => {
  const db = await watching('Emma');
  expect(sent).toEqual(['bulk_watch']);
  db.watched_things.add('a');
  server.write([book('a', 'Emma')], 'test');
  server.write([book('b', 'Walden')], 'test');
  await notices_settled();
  // An empty list proves something only because notices_settled has let earlier news arrive. Book
  // 'a' is watched by itself, and 'b' has another title.
  expect(db.invalidated).toEqual([]);
  server.write([book('a', 'Emma'), book('c', 'Emma')], 'test');
  await expect.poll(() => db.invalidated).toEqual(['Emma']);
});

test('a write between a search and its watch is not lost', async () => {
  // One millisecond earlier, so that the answer is older than the write even if both fall in the
  // same millisecond.
  const before = Date.now() - 1;
  server.write([book('d', 'Ulysses')], 'test');
  const db = await watching('Ulysses', before);
  expect(db.invalidated).toEqual(['Ulysses']);
});

test('an answer from before the watch of its search is asked for again', async () => {
  const db = await watching('Dracula');
  const also = (name: string) => db.watching.ensure_watching(plan(name), search('Dracula'));
  also('its count');
  expect(db.invalidated).toEqual([]);
  // The search is watched already, so the version alone decides: a plan as recent as the first was
  // left alone, and one that is a second older is asked for again.
  db.version -= 1000;
  also('its sum');
  expect(db.invalidated).toContain('its sum');
});

test('groups whose watch begins after news for a list of the same things are asked for again', async () => {
  const db = await watching('Carmilla');
  server.write([book('e', 'Carmilla')], 'test');
  await expect.poll(() => db.invalidated).toEqual(['Carmilla']);
  // The version still dates from before the write, so groups that start to be watched now would
  // miss that news.
  const groups = { ...search('Carmilla'), is_group_by: true as const };
  db.watching.ensure_watching(plan('its groups'), groups);
  await expect.poll(() => db.invalidated).toContain('its groups');
});

test.each([
  ['expired long ago', { body: [{ search_ids: [], expires: 5 }] }, 10_000],
  ['could not be made', { status: 400 }, 30_000],
])('a watch that %s is renewed while somebody reads the list', async (_, trouble, pause) => {
  const timers = vi.spyOn(globalThis, 'setTimeout');
  const renewals = () =>
    timers.mock.calls.filter(([, delay = 0]) => delay > pause - 500 && delay <= pause);
  server.misbehave({ path: '/elasticsearch/bulk_watch', ...trouble });
  const db = await watching('Persuasion');
  await expect.poll(() => renewals()).toHaveLength(1);
  // The timer's callback is called by hand, so the test need not wait 10 or 30 seconds. With a
  // reader it sends a new watch; without one it gives up the plan.
  const [renew] = renewals()[0] as [() => void];

  timers.mockRestore();

  db.has_reader = true;
  sent = [];
  renew();
  await expect.poll(() => sent).toContain('bulk_watch');
  db.has_reader = false;
  // The server may have told of news by now.
  db.invalidated.length = 0;
  renew();
  expect(db.invalidated).toEqual(['Persuasion']);
});

test('a server that has forgotten a watch is asked again, and so is it for another user', async () => {
  // The expiry lies a minute ahead, so only the missing id of the search can cause the second
  // request.
  const forgotten = { body: [{ search_ids: ['of another run'], expires: Date.now() + 60_000 }] };
  server.misbehave({ path: '/elasticsearch/bulk_watch', ...forgotten });
  const db = await watching('Villette');
  await expect.poll(() => sent).toEqual(['bulk_watch', 'bulk_watch']);
  await db.replied;
  db.watching.change_user();
  await expect.poll(() => sent).toHaveLength(3);
  await db.replied;
  server.write([book('v', 'Villette')], 'test');
  await expect.poll(() => db.invalidated).toEqual(['Villette']);
});

test('what the server can not work out yet stays until it can, and then goes once', () => {
  const db = new Database();
  db.watching.ensure_watching(plan('Emma'), search('Emma'));
  const saved: Array<() => void> = [];
  // Both notices, the local one and the server's, arrive while the callbacks are held. Running all
  // of them must still invalidate only once.
  db.once_answerable = (_title, callback) => saved.push(callback);
  for (const is_local of [true, false]) db.watching.notify_maybe_invalid(search('Emma'), is_local);
  expect(db.invalidated).toEqual([]);
  for (const tell of saved) tell();
  expect(db.invalidated).toEqual(['Emma']);
});

test('local changes invalidate at once, then the less often the more was found', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] });
  const db = new Database();
  db.ranges.push({ state: 'loading', loading_key: MakeKey(null, 'a range') });
  db.watch('Emma');
  const change = () => db.watching.notify_maybe_invalid(search('Emma'), true);
  change();
  expect(db.invalidated).toEqual([]);
  // The key has to turn before the list is emptied: afterwards ranges[0] is undefined, and the
  // optional chaining would skip the call silently.
  db.ranges[0]?.loading_key?.turn();
  db.ranges.length = 0;
  vi.advanceTimersByTime(100);
  expect(db.invalidated).toEqual(['Emma']);

  db.length = 60;
  // Forty changes within four seconds of fake time bring only two more invalidations for a list of
  // 60.
  for (let time = 0; time < 4000; time += 100) {
    change();
    vi.advanceTimersByTime(100);
  }
  expect(db.invalidated).toEqual(['Emma', 'Emma', 'Emma']);
});

test('what was asked anew since it was changed here is not asked once more, unless others changed it', () => {
  const db = new Database();
  db.watch('Emma');
  let tell = () => {};
  db.once_answerable = (_title, callback) => {
    tell = callback;
  };
  vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] });
  const changed_by = (...local: boolean[]) => {
    for (const is_local of local) db.watching.notify_maybe_invalid(search('Emma'), is_local);
    vi.advanceTimersByTime(30_000);
    // Stands for an answer that came while the notice was held back. The count returned is a
    // running total, so the second call's 1 is its own, after 0 from the first.
    db.is_doubtful = false;
    tell();
    return db.invalidated.length;
  };
  expect(changed_by(true)).toBe(0);
  expect(changed_by(true, false)).toBe(1);
});

test('who sets the clock of the device back has no older lists by it', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] });
  const db = new Database();
  db.watch('Emma');
  const change = () => db.watching.notify_maybe_invalid(search('Emma'), true);
  change();
  vi.advanceTimersByTime(100);
  // The clock goes back one day, but timers do not fire. A wait reckoned from the earlier moment
  // by the clock alone would last a day longer; the second invalidation has to come within 2100
  // ms.
  vi.setSystemTime(Date.now() - 86_400_000);
  change();
  vi.advanceTimersByTime(2100);
  expect(db.invalidated).toEqual(['Emma', 'Emma']);
});

test('without a connection lists keep what they show', () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const db = new Database();
  db.watch('Emma');
  location.set_server_reachable(false);
  db.watching.notify_maybe_invalid(search('Emma'), true);
  expect(db.invalidated).toEqual([]);
  location.set_server_reachable(true);
  // No time is advanced here: the return of the connection itself has to release the notice that
  // was held.
  expect(db.invalidated).toEqual(['Emma']);
});
