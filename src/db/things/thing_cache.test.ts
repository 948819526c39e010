/*
 * Checks how the thing cache weighs held data, local edits and server answers against each other,
 * by their versions. A database in memory plays the server: adding data there tells the cache
 * nothing, so a test announces a version or reloads by itself. Answers come at once unless they
 * are held back until a release. A new database with one book at version 1 is set up before each
 * test; the surrounding world is opened once and reads the current database through a function.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { HYDRATE_STRING } from '@/constants/hydration';
import { or_throw } from '@/lib';
import { register_logger } from '@/logger';
import { Box } from '@/u/shared/async/box';
import { NotReadyError, OfflineError, UserError } from '@/u/shared/errors';
import { add_thing_types, MemoryDB } from '../../../test/memory_db';
import { open_world } from '../../../test/world';
import { wipe_no_user } from '../db';
import { when_saved } from '../plans/server_reply';

const BOOK = 'custom.book';
const logged: unknown[] = [];
register_logger({ log: (_level, message) => logged.push(message) });

let db: MemoryDB;
/**
 * Takes what set_error wants done when the connection returns; a test runs it by hand.
 */
let online_again: Array<() => void> = [];
const is_online = Box(true);
const title = (id = 'emma') => db.get(id).child('title').raw(false);
const gets = () => db.asked.filter(([command]) => command === 'get').length;

beforeAll(() => {
  add_thing_types({ book: { title: 'text' } });
  open_world({
    lib: {
      // A function, because the variable gets a new database before each test and once within one.
      db_instance: () => db,
      current_user: () => db.get('no_user'),
      location: {
        is_online: () => is_online.get(),
        once_online: (callback: () => void) => online_again.push(callback),
      },
      app: () => ({
        custom_type: () => ({
          get_default_fields: () => [
            { name: 'colour', default_val: 'red' },
            { name: 'old', deleted: true, default_val: 1 },
          ],
        }),
      }),
    },
  });
});
beforeEach(() => {
  db = new MemoryDB();
  online_again = [];
  db.add(BOOK, { emma: { title: 'Emma' } });
});

test('a thing that loads is asked for once', () => {
  db.hold();
  // The first read starts the load; the second finds _is_loading set and starts none.
  for (const _ of [1, 2]) expect(() => title()).toThrow(NotReadyError);
  db.release();
  expect([title(), gets()]).toEqual(['Emma', 1]);
});

test('data that are older than what is known change nothing', async () => {
  title();
  // Version 1 is held already and was confirmed by the server, so the same number is no news,
  // whatever the text says.
  db._set_data('emma', { title: 'old' }, BOOK, 1);
  expect(title()).toBe('Emma');

  db.hold();
  db._local('emma').set_latest_version(5, 'NOTIFIER');
  let settled = false;
  // Version 3 is above the held 1 but below the announced 5: it is not applied, and its promise
  // stays open until 5 has been.
  db._set_data('emma', { title: 'between' }, BOOK, 3).then(() => {
    settled = true;
  });
  expect([title(), settled]).toEqual(['Emma', false]);
  db._set_data('emma', { title: 'new' }, BOOK, 5);
  expect([title(), settled]).toEqual(['new', true]);
});

test('news that come while the thing is loaded are not forgotten, though the answer brings nothing new', () => {
  title();
  const answers: Array<(error: unknown, answer: object) => void> = [];
  vi.spyOn(db, 'elasticsearch').mockImplementation((_, __, answer) => void answers.push(answer));
  const answer = (text: string, _version: number) =>
    answers.shift()?.(null, { found: true, _type: BOOK, _version, _source: { title: text } });
  const local = db._local('emma');
  local.set_latest_version(2, 'NOTIFIER');
  // A search was quicker.
  db._set_data('emma', { title: 'second' }, BOOK, 2);
  // The load for version 2 is still on its way, and no second one starts beside it.
  local.set_latest_version(3, 'NOTIFIER');
  // This brings the held version 2 and is dropped, but since 3 is known by now, the drop itself
  // starts the next load. Without that the second answer would have nobody to take it.
  answer('second', 2);
  answer('third', 3);
  expect(title()).toBe('third');
  expect(answers).toEqual([]);
});

test('a thing that could not be loaded when others had changed it is there again later', () => {
  vi.useFakeTimers();
  title();
  db.failure = new Error('The server fails');
  db.add(BOOK, { emma: { title: 'Emma II' } });
  db._local('emma').set_latest_version(2, 'NOTIFIER');
  expect(title).toThrow('The server fails');
  // After 30 seconds the thing is loaded again, as old data are held. That fails too and starts
  // another pause of 30 seconds, after which the server answers.
  vi.advanceTimersByTime(30_000);
  db.failure = null;
  vi.advanceTimersByTime(30_000);
  expect(title()).toBe('Emma II');
  vi.useRealTimers();
});

test('an answer from an outdated copy is never shown, and asked for again with pauses', () => {
  vi.useFakeTimers();
  title();
  const { asked } = db;
  db._local('emma').set_latest_version(2, 'NOTIFIER');
  // Version 1 comes back where 2 is known, so the load is repeated at once with clear_cache. When
  // that is outdated too, pauses of 1000 and then 2000 milliseconds follow, which makes four
  // requests after the first second and five in the end.
  expect(asked.slice(1).map(([, body]) => body.clear_cache)).toEqual([false, true]);
  vi.advanceTimersByTime(1000);
  expect(asked).toHaveLength(4);
  db.add(BOOK, { emma: { title: 'Emma II' } });
  vi.advanceTimersByTime(2000);
  vi.advanceTimersByTime(100_000);
  expect([title(), asked.length]).toEqual(['Emma II', 5]);
  vi.useRealTimers();
});

test('what an earlier run has left gives way to what the user sees now, though no version says so', () => {
  const store = () => db._set_data('emma', { title: 'Emma', price: 5 }, BOOK, 1, true);
  const price = () => db.get('emma').child('price').raw(false);
  store();
  // Reading stored data loads them anew. The answer has version 1 as well, but counts as news
  // because the stored data are unconfirmed and differ from it.
  expect(price()).toBeNull();

  db = new MemoryDB();
  db.add(BOOK, { emma: { title: 'Emma' } });
  db.hold();
  store();
  // The edit ends the unconfirmed state, so the answer with the same version 1 can't replace it.
  db.get('emma').child('price').set(6);
  db.release();
  expect(price()).toBe(6);
});

test('data that wait for a workflow are not applied once they were dropped', () => {
  title();
  const waiting: Array<() => void> = [];
  db._wait_for_process_updates = (_id, _version, callback) => void waiting.push(callback);
  db._set_data('emma', { title: 'for Ann alone' }, BOOK, 7);
  db.forget_thing('emma');
  for (const apply of waiting) apply();
  expect(db._has_local('emma')).toBe(false);
});

test('what a user has changed in a thing that has yet to come is not changed for the next one', () => {
  db.hold();
  const emma = db.get('emma');
  // Nothing is held yet, so both edits wait for the ready key. Forgetting the thing turns that
  // key, but when_ready no longer finds the same local under the id and drops them.
  emma.child('title').set('Mine');
  emma.child('tags').push('mine');
  db.forget_thing('emma');
  // The data that come then would hide it.
  expect(db.local_changes.has('emma')).toBe(false);
  db.release();
  expect(emma.raw()).toEqual({ _id: 'emma', title: 'Emma' });
});

test.each([2, 'clear'] as const)(
  'what a workflow has changed on the server (%j) is read as it was until its data are here',
  (version) => {
    title();
    db.add(BOOK, { emma: { title: 'Emma II' }, odes: { title: 'Odes' } });
    db.hold();
    // Of the three, only the first is held, so it alone gets a new key to wait for. The second is
    // loaded because a version is told, while "clear" for a thing without data loads nothing:
    // hence three requests in the end, with the first read.
    db.ensure_object_updates({ emma: version, odes: 2, never_read: 'clear' });
    expect([title(), db.newer_data.is_turned()]).toEqual(['Emma', false]);
    expect(() => title('odes')).toThrow(NotReadyError);
    db.release();
    expect([title(), title('odes'), gets()]).toEqual(['Emma II', 'Odes', 3]);
    expect(db.newer_data.is_turned()).toBe(true);
  },
);

test('a change gives way to what others have made of it, also where that was here before the answer', () => {
  db.add(BOOK, { emma: { title: 'Mine' } });
  db.add(BOOK, { emma: { title: 'By Jane' } });
  title();
  db.get('emma').child('title').set('Mine');
  const another = () => ['emma'];
  db.unanswered_changes.add(another);
  // The held data have version 3 already, so 2 announces nothing newer, and the edit stays while
  // another change is unanswered. Told again without one, 2 is taken as "clear", and the thing is
  // loaded afresh.
  db.ensure_object_updates({ emma: 2 });
  expect(title()).toBe('Mine');
  db.unanswered_changes.delete(another);
  db.ensure_object_updates({ emma: 2 });
  expect(title()).toBe('By Jane');
});

test('an edit of a thing whose newer data are on their way shows at once', () => {
  title();
  db.add(BOOK, { emma: { title: 'Emma II' } });
  db.hold();
  db.ensure_object_updates({ emma: 2 });
  // The key for the newest data is not turned, but edits wait only where nothing is held.
  db.get('emma').child('title').set('Mine');
  expect(title()).toBe('Mine');
});

test('of two changes on their way, the answer to the first takes nothing from the second', async () => {
  title();
  // Collects what waits for the workflow, so that the test decides when it goes on.
  const waiting: Array<() => void> = [];
  const wait = (callback: () => void) => void waiting.push(callback);
  const server = vi.spyOn(or_throw().workflow, 'wait_for_server').mockImplementation(wait);
  db.get('emma').child('title').set('Mine');
  const second = () => ['emma'];
  db.unanswered_changes.add(second);
  db.add(BOOK, { emma: { title: 'Of the first' } });
  // The second change is unanswered, so version 2 is noted as lying between the two. Therefore
  // is_saved stays false although 2 is above the held 1, and the load for it waits in the list.
  db.ensure_object_updates({ emma: 2 });
  expect(title()).toBe('Mine');
  // A sum that the server works out now would lack the second.
  const saved = vi.spyOn(or_throw().workflow, 'wait_for_saved').mockImplementation(wait);
  const sum = vi.fn();
  when_saved(db, BOOK, sum);
  expect(sum).not.toHaveBeenCalled();

  db.unanswered_changes.delete(second);
  db.add(BOOK, { emma: { title: 'Mine, saved' } });
  server.mockRestore();
  for (const apply of waiting) apply();
  expect(title()).toBe('Mine, saved');
  await expect.poll(() => sum).toHaveBeenCalledTimes(1);
  saved.mockRestore();
});

test('a sum waits for no workflow whose change has arrived, though it goes on for long', () => {
  title();
  const server = vi.spyOn(or_throw().workflow, 'wait_for_server').mockReturnValue(undefined);
  db.get('emma').child('title').set('Mine');
  db.unanswered_changes.add(() => ['emma']);
  // Here version 2 is told before the answer with 3. The edit counts as saved by then, so 3 is not
  // noted as a version in between, unlike in the test before.
  db._local('emma').set_latest_version(2, 'NOTIFIER');
  db.ensure_object_updates({ emma: 3 });
  const sum = vi.fn();
  when_saved(db, BOOK, sum);
  expect(sum).toHaveBeenCalledTimes(1);
  server.mockRestore();
});

test('an edit stays until the server has it', () => {
  db.get('emma').child('title').set('Mine');
  expect([title(), db.local_changes.has('emma')]).toEqual(['Mine', true]);
  db.add(BOOK, { emma: { title: 'Saved' } });
  db._reload('emma');
  expect([title(), db.local_changes.has('emma')]).toEqual(['Saved', false]);
});

test('a new thing is there at once, also while the server does not know it', () => {
  const thing = db.create(BOOK, { title: 'New', 'Created Date': 5 });
  expect(thing.raw()).toMatchObject({
    _id: thing._id(),
    title: 'New',
    'Created By': `${HYDRATE_STRING}no_user`,
    'Created Date': 5,
  });
  // The server answers that it knows no such thing, and gives no version. For a thing just created
  // here that is not taken as a deletion.
  db._reload(thing._id());
  expect(title(thing._id())).toBe('New');
  db.add(BOOK, { [thing._id()]: { title: 'Newer' } });
  db._reload(thing._id());
  expect(title(thing._id())).toBe('Newer');
  expect(db.create('user', null, 'ann').child('Created By').raw()).toBe(`${HYDRATE_STRING}ann`);
});

test('a new thing that the server has deleted in the same workflow is gone', () => {
  const thing = db.create(BOOK, { title: 'Draft' });
  const id = thing._id();
  db._handle_get_response(id, null, { found: false, _id: id });
  expect(thing.exists()).toBe(true);
  // With a version the answer proves that the server once had the thing, so it is no longer
  // treated as just created and its absence is applied.
  db._handle_get_response(id, null, { found: false, _id: id, _type: BOOK, _version: 9 });
  expect(thing.exists()).toBe(false);
});

test.each(['before', 'after'])(
  'a thing that is found gone %s an older list has come is not in it',
  (when) => {
    const ids = () => db.find(BOOK, []).all_ids();
    vi.spyOn(db, '_reload').mockReturnValue(undefined);
    // Marks the news as external. That has lists told of the deletion even where no data of the
    // thing were held.
    db.ensure_object_updates({ emma: 9 });
    if (when === 'after') expect(ids()).toEqual(['emma']);
    db._handle_get_response('emma', null, { found: false, _id: 'emma', _type: BOOK, _version: 9 });
    expect(ids()).toEqual([]);
  },
);

test('a failed load is told to every reader until data come', () => {
  db.failure = new UserError('BAD_CONNECTION');
  expect(() => title()).toThrow('BAD_CONNECTION');
  // No data were ever held, so the next read loads at once instead of waiting for the 30 seconds
  // to pass.
  db.failure = null;
  expect(title()).toBe('Emma');
});

test('without a connection what is held is shown, and refreshed when there is one', () => {
  db._set_data('emma', { title: 'Stored' }, BOOK, 0, true);
  db.failure = new OfflineError('device is offline');
  expect([title(), title()]).toEqual(['Stored', 'Stored']);
  // Dropped data are kept aside, and the failed load brings them back.
  db._local('emma').flush();
  expect(title()).toBe('Stored');
  expect(() => title('odes')).toThrow('device is offline');
  const asked = gets();
  // After a failure for want of a connection, reading again asks for nothing; only the callbacks
  // below do.
  expect(() => title('odes')).toThrow('device is offline');
  expect(gets()).toBe(asked);

  db.failure = null;
  db.add(BOOK, { odes: { title: 'Odes' } });
  for (const callback of online_again) callback();
  expect([title(), title('odes')]).toEqual(['Emma', 'Odes']);
});

test('who loses the connection waits no longer for a new version of what he has', async () => {
  title();
  db.hold();
  db.add(BOOK, { emma: { title: 'Emma, by Jane' } });
  db.ensure_object_updates({ emma: 2 });
  expect(db.newer_data.is_turned()).toBe(false);
  is_online.set(false);
  // Going offline turns the key with the old data in place, though the request is still on its
  // way. Its answer has version 2 and later replaces the edit.
  await expect.poll(() => db.newer_data.is_turned()).toBe(true);
  db.get('emma').child('title').set('Mine');
  expect(title()).toBe('Mine');

  is_online.set(true);
  db.release();
  expect(title()).toBe('Emma, by Jane');
});

test('the visitor who is not signed in has data of his own, for one visit', () => {
  const visitor = db.get('no_user');
  const colour = () => visitor.child('colour').get();
  expect([colour(), visitor.child('old').get(), visitor.is_logged_in()]).toEqual([
    'red',
    null,
    false,
  ]);
  visitor.child('colour').set('blue');
  // Another object reads the same store. The write started from a copy of the defaults, so the
  // creation date was stored along with the colour.
  expect([colour(), db.get('no_user').child('Created Date').raw()]).toEqual([
    'blue',
    expect.any(Number),
  ]);
  wipe_no_user();
  expect([colour(), gets()]).toEqual(['red', 0]);
});

test.each(['', 5, null])('%j is no id', (id) => {
  expect(() => db.get(id as string)).toThrow('bad id: must be a string');
});
