/*
 * Tests numbers and groups that the server works out, and how they keep up when things change
 * afterwards. A loaded result is either adjusted on the device, left alone, or marked in
 * `maybe_invalid` to be asked for again when the new value can't be derived. In these tests
 * `db.add` changes what the server has, `_reload` brings the news of it to the device, and `set`,
 * `create` and `delete` are edits made here; the order of these steps is what most cases are
 * about. Later tests cover what loaded groups reveal about other searches, the batches of rows,
 * and failures.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { DONT_KNOW } from '@/constants/db';
import { NotReadyError, OfflineError } from '@/u/shared/errors';
import { add_thing_types, MemoryDB } from '../../../test/memory_db';
import { open_world } from '../../../test/world';
import type { QueryNode } from '../db';
import type { SearchConstraint } from '../search_constraints';

const BOOK = 'custom.book';
let db: MemoryDB;
/** A workflow waits for a service. */
let is_calling = false;

beforeAll(() => {
  add_thing_types({ book: { title: 'text', pages: 'number' }, cat: {} });
  const current_user = () => ({ _id: () => 'ida' });
  const current_timezone = () => 'Europe/Paris';
  // While `is_calling` is set the callback is dropped, not kept for later, so whatever waits for
  // the workflow must find another way to go on.
  const finish = (callback: () => void) => is_calling || callback();
  const workflow = { wait_for_server: finish, wait_for_saved: finish };
  open_world({ lib: { db_instance: () => db, current_timezone, current_user, workflow } });
});
beforeEach(() => {
  db = new MemoryDB();
  // With these books the count is 2, the sum of pages 8 and the product 15; the expected numbers
  // below start from them.
  db.add(BOOK, { emma: { title: 'Emma', pages: 3 }, odes: { title: 'Odes', pages: 5 } });
});

/**
 * Both books pass. A book with exactly 1 page does not, which a case on groups relies on.
 */
const long: SearchConstraint = { key: 'pages', constraint_type: 'greater than', value: 1 };
const aggregate = (agg_fn: string, constraints = [long]): QueryNode => ({
  t: 'CallAggregate',
  type: BOOK,
  constraints,
  agg_fn,
  field: agg_fn === 'count' ? undefined : 'pages',
});
const by_title = (constraints: SearchConstraint[] = []): QueryNode => ({
  t: 'CallGroupBy',
  type: BOOK,
  constraints,
  groupings: [{ message: 'title' }],
  aggregations: [{ fn: 'sum', message: 'pages' }],
  metadata: {},
});

/** What the plan's range says to the change, and its results then. */
function change(plan: QueryNode, old_data: unknown, new_data: unknown, type = BOOK) {
  // Loads the result first, since a local change needs a range with a number in it to work on.
  db.execute_get_children(plan, 0, 1);
  // The old and new data come from the caller and are not written to the database, so a case may
  // add Emma although she is already counted.
  const [range] = db.init_result_cache(plan).ranges;
  const answer = db
    .plan_kind(plan)
    .local_change?.call(db, plan, range as never, 'emma', type, old_data, new_data);
  // True means that the range was changed in place, so its new first result is returned. False
  // (nothing to do) and DONT_KNOW are passed on as they are.
  return answer === true ? range?.results[0] : answer;
}

const three = { title: 'Emma', pages: 3 };
const full_text = { key: 'title', constraint_type: 'text contains', value: 'emma' };

// The sum goes from 8 to 8 - 3 + 5 = 10 and the product from 15 to 15 / 3 * 4 = 20. With 0 pages
// Emma no longer meets the constraint and the count falls to 1. When the smallest value rises from
// 3 to 4, the number alone can't tell whether another book is now the smallest, so the answer is
// DONT_KNOW.
test.each<[string, unknown, unknown, unknown]>([
  ['count', null, three, 3],
  ['count', three, null, 1],
  ['count', three, { pages: 4 }, false],
  ['count', three, { pages: 0 }, 1],
  ['sum', three, { pages: 5 }, 10],
  ['sum', three, { title: 'Persuasion', pages: 3 }, false],
  ['sum', null, { pages: 0 }, false],
  ['product', three, { pages: 4 }, 20],
  ['min', three, { pages: 4 }, DONT_KNOW],
])('%s: a book %j that becomes %j gives %j', (agg_fn, old_data, new_data, result) => {
  expect(change(aggregate(agg_fn), old_data, new_data)).toBe(result);
});

test('what only the server can tell is asked of the server', () => {
  expect(change(aggregate('count'), three, null, 'custom.cat')).toBe(false);
  // Whether the title meets a text search is left to the server, so the count can't be adjusted
  // here.
  expect(change(aggregate('count', [full_text]), three, null)).toBe(DONT_KNOW);
  // A book that the other constraint keeps out never counted.
  expect(change(aggregate('count', [full_text, long]), { pages: 0 }, null)).toBe(false);
  // A factor of 0 can't be divided out of a product again.
  expect(change(aggregate('product', []), { pages: 0 }, three)).toBe(DONT_KNOW);

  const plan = aggregate('count');
  expect(change(plan, DONT_KNOW, three)).toBe(DONT_KNOW);
  // In the table the same change gives 1. Here it follows an unknown one on the same plan, after
  // which the loaded count is no longer a number to reckon from.
  expect(change(plan, three, null)).toBe(DONT_KNOW);
});

test('news of a thing change a number only if the server did not know them when it counted', () => {
  const count = aggregate('count');
  const counted = () => db.execute_get_children(count, 0, 1)[0];
  // Somebody else takes Emma off the list; the count comes before her own data.
  const seen = db.get('emma').child('pages');
  // Reading the pages now puts the old value, 3, on the device before the server's data change.
  expect(seen.get()).toBe(3);
  db.add(BOOK, { emma: { title: 'Emma', pages: 0 } });
  expect(counted()).toBe(1);
  db._reload('emma');
  // The count of 1 already left Emma out. Taking her off again when her news arrive would give 0.
  expect([seen.get(), counted(), db.maybe_invalid]).toEqual([0, 1, []]);

  db.add(BOOK, { emma: { title: 'Emma', pages: 4 } });
  db._reload('emma');
  // This time the count is older than the change, so the news raise it from 1 to 2 without a new
  // question.
  expect([seen.get(), counted(), db.maybe_invalid]).toEqual([4, 2, []]);
});

test('a number is asked anew when a thing has changed while it was on its way', () => {
  const count = aggregate('count');
  const seen = db.get('emma').child('pages');
  expect(seen.get()).toBe(3);
  const ask = db.elasticsearch.bind(db);
  let arrive = () => {};
  // Lets the request through but keeps its reply in `arrive`, so that the test decides when it
  // comes. Only the first request is held back.
  vi.spyOn(db, 'elasticsearch').mockImplementationOnce((command, body, callback) =>
    ask(command, body, (...answer) => {
      arrive = () => callback(...answer);
    }),
  );
  expect(() => db.execute_get_children(count, 0, 1)).toThrow(NotReadyError);
  db.add(BOOK, { emma: { title: 'Emma', pages: 0 } });
  db._reload('emma');
  expect(seen.get()).toBe(0);
  // The device saw Emma change while the reply was held, so it can't tell which of her states the
  // number includes.
  arrive();
  expect(db.maybe_invalid).toHaveLength(1);
});

test('a number is asked anew when news that it knows replace an edit made here', () => {
  const count = aggregate('count');
  db.get('emma').precache();
  db.add(BOOK, { emma: { title: 'Emma', pages: 0 } });
  db.execute_get_children(count, 0, 1);
  // The count that was loaded already knows of the 0 pages, while the device still had 3. This
  // edit may therefore take Emma off a second time, and the news that replace it don't show how to
  // put that right.
  db.get('emma').child('pages').set(0);
  db._reload('emma');
  expect(db.maybe_invalid).toHaveLength(1);
});

test('groups follow a change that matters to them', () => {
  const longer = { title: 'Emma', pages: 4 };
  expect(change(by_title(), three, longer)).toEqual({ grouping0: 'Emma', agg0: 4 });
  // The new average of a group can't be worked out from the old one without the number of its
  // books.
  const averages = { ...by_title(), aggregations: [{ fn: 'average', message: 'pages' }] };
  expect(change(averages, three, longer)).toBe(DONT_KNOW);
  // Neither the grouping nor the sum reads the author.
  expect(change(by_title(), three, { ...three, author: 'Austen' })).toBe(false);
  // One page is still not more than 1, so the book stays outside before and after.
  expect(change(by_title([long]), { pages: 0 }, { pages: 1 })).toBe(false);
});

test('loaded groups make room for a new one, and what is saved stays when more are loaded', () => {
  const titles = (to: number) =>
    db.execute_get_children(by_title(), 0, to).map(({ grouping0 }) => grouping0);
  expect(titles(1)).toEqual(['Emma']);
  db.create(BOOK, { title: 'Dune', pages: 9 }, 'dune');
  // Dune sorts before Emma and takes the only place in a range of one group.
  expect(titles(1)).toEqual(['Dune']);
  db.add(BOOK, { dune: { title: 'Dune', pages: 9 } });
  db._reload('dune');
  // Dune is now known both from the edit and from the server, and must still appear once.
  expect(titles(9)).toEqual(['Dune', 'Emma', 'Odes']);
  db.get('emma').precache();
  db.get('emma').delete();
  expect(titles(9)).toEqual(['Dune', 'Odes']);
});

test('groups count what others have made, also where a list brings it before the news do', () => {
  const titles = () => db.execute_get_children(by_title(), 0, 9).map(({ grouping0 }) => grouping0);
  expect(titles()).toEqual(['Emma', 'Odes']);
  db.add(BOOK, { dune: { title: 'Dune', pages: 9, 'Created Date': 2 } });
  // The list loads Dune without any `_reload`; the groups have to take her in from there.
  expect(db.find(BOOK, [long]).all()).toHaveLength(3);
  expect(titles()).toEqual(['Dune', 'Emma', 'Odes']);
});

test('what begins a new group is found without the server, which has nothing else in it', () => {
  const titled = (value: string) =>
    db.find(BOOK, [{ key: 'title', constraint_type: 'equals', value }]);
  const ids = (title: string) =>
    titled(title)
      .all()
      .map((book) => book._id());
  db.add(BOOK, { walden: { title: 'Walden', pages: 2 } });
  // Far more groups are wanted than exist, so the three that come are known to be the complete
  // set. Only then does a missing title prove that the server has no book of it.
  expect(db.execute_get_children(by_title(), 0, 1000)).toHaveLength(3);
  // Of a short list all could be asked for at once.
  expect(db.find(BOOK).length()).toBe(3);
  for (const id of ['emma', 'odes']) db.get(id).precache();
  // From here on an answer can only come from what the device already knows.
  db.failure = new Error('down');
  db.get('emma').child('title').set('Persuasion');
  expect(ids('Persuasion')).toEqual(['emma']);
  expect(titled('Persuasion').length()).toBe(1);
  db.get('odes').child('title').set('Persuasion');
  expect(ids('Persuasion')).toEqual(['emma', 'odes']);
  // There may be others of that title.
  expect(() => ids('Walden')).toThrow('down');

  // This database is empty, so the groups loaded below are none, and Dune with 25 pages begins the
  // bucket from 20 to 30.
  db = new MemoryDB();
  const [start, end] = [20, 30];
  const pages = { message: 'pages', fn: 'bucket', start: 0, interval: 10 };
  db.execute_get_children({ ...by_title(), groupings: [pages] }, 0, 1000);
  db.failure = new Error('down');
  db.create(BOOK, { title: 'Dune', pages: 25 }, 'dune');
  const between = (low: number, high: number) =>
    db.find(BOOK, [
      { key: 'pages', constraint_type: 'gte', value: low },
      { key: 'pages', constraint_type: 'less than', value: high },
    ]);
  expect(between(start, end).length()).toBe(1);
  // 20 to 31 reaches beyond that one bucket, so the new group does not settle it and the server is
  // needed.
  expect(() => between(start, end + 1).length()).toThrow(NotReadyError);
});

test('an exact count tells the planner the length of the search', () => {
  const length = () => db.query_planner().get_stats(BOOK, [long])?.length;
  // Neither an approximate count nor a sum may be taken for the length of the search.
  db.execute_get_children({ ...aggregate('count'), options: { should_approx: true } }, 0, 1);
  db.execute_get_children(aggregate('sum'), 0, 1);
  expect(length()).toBeUndefined();
  db.execute_get_children(aggregate('count'), 0, 1);
  expect(length()).toBe(2);

  db = new MemoryDB();
  db.add(BOOK, { emma: { title: 'Emma', pages: 3 }, odes: { title: 'Odes', pages: 5 } });
  db.execute_get_children(by_title([long]), 0, 1000);
  expect(length()).toBeUndefined();
  // With the groups loaded to their end, their counts add up to the length: 1 + 1 = 2.
  const counts = { ...by_title([long]), aggregations: [{ fn: 'count' }] };
  db.execute_get_children(counts, 0, 1000);
  expect(length()).toBe(2);
});

const asked = () => db.asked.map(([, { last, n }]) => [last, n]);

test('rows come in batches, each behind the last row before it', () => {
  // Four digits throughout, so that the order as text is also the order as numbers.
  const titles = Array.from({ length: 260 }, (_, index) => String(1000 + index));
  db = new MemoryDB();
  db.add(BOOK, Object.fromEntries(titles.map((title) => [title, { title, pages: 1 }])));
  const plan = by_title();
  expect(db.execute_get_children(plan, 0, 250)).toHaveLength(250);
  // 250 rows take requests of 100, 100 and 50. `last` names the row to go on from, and 1099 is the
  // hundredth title.
  expect(asked()).toEqual([
    [null, 100],
    [['1099'], 100],
    [['1199'], 50],
  ]);
  const rest = db.execute_get_children(plan, 250, 20);
  expect(rest.at(-1)).toEqual({ grouping0: '1259', agg0: 1 });
  // Twenty are asked for but only ten are left, which shows where the groups end.
  expect(asked().at(-1)).toEqual([['1249'], 20]);
  db.asked.length = 0;
  expect(db.execute_get_children(plan, 300, 5)).toEqual([]);
  // Position 300 lies behind that known end, so nothing is asked.
  expect(db.asked).toEqual([]);
});

test.each<[string, QueryNode, object]>([
  ['groups without an end', by_title(), { groups: [] }],
  ['more groups than wanted', by_title(), { groups: [{}, {}] }],
  ['no groups at all', by_title(), {}],
  ['no numbers', aggregate('count'), {}],
  ['no things', { t: 'CallSearch', type: BOOK, constraints: [], sorts_list: [] }, {}],
])('a reply with %s is an error for whoever reads', (_, plan, reply) => {
  // Replaces the method on this database only; the next test gets a new one.
  db.elasticsearch = (_command, _body, callback) => callback(null, reply);
  expect(() => db.execute_get_children(plan, 0, 1)).toThrow();
  // A range that stayed in a loading state would leave its reader waiting.
  expect(db.init_result_cache(plan).ranges).toMatchObject([{ state: 'error' }]);
});

test('a failure reaches the reader too', () => {
  db.failure = new Error('down');
  expect(() => db.execute_get_children(by_title(), 0, 1)).toThrow('down');
  db.failure = new OfflineError('device is offline');
  // An aggregate has a single answer, at position 0. Reading from 1 is refused with its own
  // message, not with the failure set just before.
  expect(() => db.execute_get_children(aggregate('sum'), 1, 1)).toThrow('weird params');
});

test('a watched grouping is kept to its range', () => {
  const pages = { message: 'pages', fn: 'bucket', start: 0, interval: 10 };
  const plan = { ...by_title([long]), groupings: [pages] };
  const search = db.plan_kind(plan).watch_search_call?.(plan);
  expect(search).toMatchObject({ type: BOOK, is_group_by: true });
  expect(search?.constraints).toContainEqual(long);
  // The second constraint comes from the grouping and is added to the one the plan already has.
  expect(search?.constraints).toHaveLength(2);
});

test('a number is asked for anew once an edit that it counts has been taken back', () => {
  const count = aggregate('count');
  const counted = () => db.execute_get_children(count, 0, 1)[0];
  db.get('emma').precache();
  expect(counted()).toBe(2);
  db.get('emma').child('pages').set(0);
  // This 1 was reckoned here from the edit, so it is wrong once the edit is undone.
  expect(counted()).toBe(1);
  db.undo_edits('emma');
  db.get('emma').precache();
  expect(db.maybe_invalid).toHaveLength(1);

  // The same for a thing made here: the empty database counts 0, creating the book gives 1, and
  // undoing it removes what was counted.
  db = new MemoryDB();
  expect(counted()).toBe(0);
  const made = db.create(BOOK, { title: 'Emma', pages: 3 });
  expect(counted()).toBe(1);
  db.undo_edits(made._id());
  made.precache();
  expect(db.maybe_invalid).toHaveLength(1);
});

test('a number waits for what was changed here, not for the service that a workflow asks then', () => {
  // Must come before the read below, so that the timer it starts runs on the fake clock.
  vi.useFakeTimers();
  const asked = () => db.asked.some(([command]) => command === 'aggregate');
  db.get('emma').precache();
  db.get('emma').child('pages').set(4);
  is_calling = true;
  expect(() => db.execute_get_children(aggregate('sum'), 0, 1)).toThrow();
  // Time for ten looks at intervals of 500 ms. Each finds Emma unsaved, and the workflow does not
  // call back either, so no request may have gone out.
  vi.advanceTimersByTime(5000);
  expect(asked()).toBe(false);
  // Marks the edit as known to the server; the next look then finds nothing unsaved and asks.
  db._local('emma').set_latest_version(2, 'NOTIFIER');
  vi.advanceTimersByTime(1000);
  expect(asked()).toBe(true);
  // This flag and the fake clock outlast the test, as `beforeEach` renews only the database.
  is_calling = false;
  vi.useRealTimers();
});

test('a number that was worked out between two changes of a thing is asked for anew', () => {
  const sum = aggregate('sum');
  db.get('emma').precache();
  db.add(BOOK, { emma: { title: 'Emma', pages: 4 } });
  expect(db.execute_get_children(sum, 0, 1)).toEqual([9]);
  db.add(BOOK, { emma: { title: 'Emma', pages: 5 } });
  // The device goes from 3 pages straight to 5, but the sum of 9 was made with 4. Adding the
  // difference of 2 would give 11 and leaving it would give 9, while the right sum is 10.
  db._reload('emma');
  expect(db.maybe_invalid).toHaveLength(1);
});
