/*
 * Runs searches against a database in memory and checks both what readers get and which questions
 * reach the server. `db.asked` records those questions, `db.hold` keeps replies back until
 * `db.release`, and `db.failure` makes loads fail. Most expectations follow from the books that
 * `fill` makes, where the number in the id also gives the pages. The world is opened once, while
 * each test gets its own `db`, so no loaded range passes from one test to the next.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { register_logger } from '@/logger';
import { autorun, wait_for_updates } from '@/u/shared/async/autorun';
import { NotReadyError, OfflineError, UserError } from '@/u/shared/errors';
import { add_thing_types, MemoryDB } from '../../../test/memory_db';
import { open_world } from '../../../test/world';
import type { QueryNode } from '../db';
import type { SearchConstraint } from '../search_constraints';
import { plan_aggregate } from './CallAggregate';

const BOOK = 'custom.book';
/**
 * The logger is registered once and keeps writing to this array, so it is emptied in place before
 * each test.
 */
const logged: unknown[] = [];
register_logger({ log: (_level, message) => logged.push(message) });

let db: MemoryDB;
let online_again: Array<() => void> = [];

beforeAll(() => {
  add_thing_types({
    book: { title: 'text', pages: 'number', about: 'text', sequel: 'custom.book' },
  });
  const location = { once_online: (callback: () => void) => online_again.push(callback) };
  // `db_instance` is a function so that it finds the database of the running test, which is made
  // after the world is opened.
  open_world({
    lib: { db_instance: () => db, location, current_user: () => db.get('no_user') },
  });
});
beforeEach(() => {
  logged.length = 0;
  online_again = [];
  db = new MemoryDB();
});

const by = (sort_field: string, descending = false) => [{ sort_field, descending }];
const search = (sorts_list = by('pages'), constraints: SearchConstraint[] = []): QueryNode => ({
  t: 'CallSearch',
  type: BOOK,
  constraints,
  sorts_list,
});
/** Books "b000", "b001" and so on, with as many pages as their number times 10. */
function fill(count: number): void {
  const numbers = Array.from({ length: count }, (_, index) => index);
  db.add(BOOK, Object.fromEntries(numbers.map((number) => [id(number), { pages: number * 10 }])));
}
/**
 * The zeros make the order of ids as text the same as that of the numbers: "b002" comes before
 * "b010", where "b2" would come after "b10".
 */
const id = (number: number) => `b${String(number).padStart(3, '0')}`;
const asked = () => db.asked.map(([, { from, n }]) => [from, n]);
const ranges = (plan: QueryNode) =>
  db.init_result_cache(plan).ranges.map(({ from, to, results }) => [from, to, results.length]);
const edit = (thing: string, pages: number) => db.get(thing).child('pages').set(pages);

test('only what is missing is asked for, and ranges that touch become one', () => {
  fill(35);
  const plan = search();
  db.execute_get_children(plan, 0, 10);
  db.execute_get_children(plan, 20, 10);
  expect(db.execute_get_children(plan, 0, 30)).toHaveLength(30);
  // The third read wants 0 to 30 but asks only for the gap from 10 to 20.
  expect(asked()).toEqual([
    [0, 10],
    [20, 10],
    [10, 10],
  ]);
  expect(ranges(plan)).toEqual([[0, 30, 30]]);
  // Of the window from 28 to 48, two books are loaded and five more exist, as the last of the 35
  // is number 34. This fourth question also finds the end, so the window from 50 needs none.
  expect(db.execute_get_children(plan, 28, 20)).toEqual([28, 29, 30, 31, 32, 33, 34].map(id));
  expect(db.execute_get_children(plan, 50, 20)).toEqual([]);
  expect(db.asked).toHaveLength(4);
});

test('a list that is read on and on comes in chunks that grow', () => {
  fill(100);
  const pull = db.iterate(search());
  const lengths: number[] = [];
  for (let items = pull(); items; items = pull()) lengths.push(items.length);
  // The first four chunks make 80, so the last one gets the 20 that are left instead of a larger
  // number.
  expect(lengths).toEqual([10, 10, 20, 40, 20]);
});

test('a list in the order of ids goes on after the last id', () => {
  fill(12);
  const plan = search([]);
  db.execute_get_children(plan, 0, 10);
  expect(db.execute_get_children(plan, 10, 10)).toEqual([id(10), id(11)]);
  // The second question starts from 0 again: the constraint on the id already skips the ten books
  // that were loaded.
  const [, body] = db.asked[1] ?? [];
  expect(body).toMatchObject({
    from: 0,
    constraints: [{ key: '_id', constraint_type: 'greater than', value: id(9) }],
  });
});

test('readers of one window wait for one load', async () => {
  fill(3);
  db.hold();
  const plan = search();
  const read = () => db.execute_get_children(plan, 0, 10);
  expect(read).toThrow(NotReadyError);
  expect(read).toThrow(NotReadyError);
  const seen: number[] = [];
  const reader = autorun(() => seen.push(read().length));
  db.release();
  await new Promise<void>((resolve) => wait_for_updates(resolve));
  reader.destroy();
  // The reader's first run throws before it can push, so one length is seen, and three attempts to
  // read led to one question.
  expect([seen, db.asked.length]).toEqual([[3], 1]);
});

test('a failed load is told to its readers, and is not tried again at once', () => {
  db.failure = new UserError('BAD_CONNECTION');
  const read = () => db.execute_get_children(search(), 0, 10);
  expect(read).toThrow('BAD_CONNECTION');
  expect(read).toThrow('BAD_CONNECTION');
  expect(db.asked).toHaveLength(1);
});

test('without a connection a list ends where the loaded things end, until there is one', () => {
  fill(30);
  const plan = search();
  const read = (from: number) => db.execute_get_children(plan, from, 20).length;
  db.execute_get_children(plan, 0, 10);
  db.failure = new OfflineError('device is offline');
  // Ten books are loaded, so a window from 0 gets all of them, one from 10 gets none and one from
  // 5 gets the last five.
  expect([read(0), read(10), read(5)]).toEqual([10, 0, 5]);
  // The failure has to go first, since the callbacks set off the loading again.
  db.failure = null;
  for (const callback of online_again) callback();
  expect([read(0), read(10)]).toEqual([20, 20]);
});

test('the first thing of a list that was counted alone shows without a question to the server', () => {
  const long: SearchConstraint = { key: 'pages', constraint_type: 'greater than', value: 100 };
  const plan = search(undefined, [long]);
  const read = () => db.execute_get_children(plan, 0, 10);
  fill(3);
  // The three books have at most 20 pages, so the count is 0. It must be loaded before `hold`: the
  // list shows without the server because every thing counted later is known to be made here.
  db.execute_get_children(plan_aggregate(plan, 'count'), 0, 1);
  db.hold();
  db.create(BOOK, { pages: 5 }, 'short');
  db.create(BOOK, { pages: 500 }, 'first');
  expect(read()).toEqual(['first']);
  db.create(BOOK, { pages: 400 }, 'second');
  // The book with 5 pages fails the constraint, and 400 sorts before 500.
  expect(read()).toEqual(['second', 'first']);
});

test('what refers to a thing that the server does not know yet shows and counts without a question to it', () => {
  db.hold();
  const sequel = db.create(BOOK, { pages: 50 }, 'second').dehydrate();
  const plan = search(undefined, [{ key: 'sequel', constraint_type: 'equals', value: sequel }]);
  const read = () => db.execute_get_children(plan, 0, 10);
  const count = () => db.execute_query({ t: 'Length', prev: plan }, 0, 1);
  expect([read(), count()]).toEqual([[], [0]]);
  db.create(BOOK, { pages: 500, sequel }, 'first');
  expect([read(), count()]).toEqual([['first'], [1]]);
  expect(db.asked).toEqual([]);
  // Others may refer to it from now on, though its data have not come back yet.
  db.ensure_object_updates({ second: 7 });
  // Another order makes another list, which can't be answered from what the first plan has loaded.
  const sorted = search(by('title'), plan.constraints);
  expect(() => db.execute_get_children(sorted, 0, 10)).toThrow(NotReadyError);
});

test('what can not be recorded is told to whoever waits', () => {
  db.hold();
  const plan = search();
  expect(() => db.execute_get_children(plan, 0, 10)).toThrow(NotReadyError);
  // From here on no question is answered, so the state seen below can only come from
  // `handle_results`.
  db.elasticsearch = () => {};
  const [range] = db.init_result_cache(plan).ranges;
  let seen: unknown;
  // The state is read at the moment the waiting reader is told, so it has to be set before that.
  range?.loading_key?.turned_dependency().once_invalidate(() => {
    seen = range.state;
  });
  // Null in place of the results makes recording them fail.
  db.handle_results(plan, range as never, null, { results: null as never });
  expect(seen).toBe('error');
});

test('an edited thing finds its place without a question to the server', () => {
  fill(5);
  const plan = search(by('pages'), [{ key: 'pages', constraint_type: 'less than', value: 100 }]);
  const read = () => db.execute_get_children(plan, 0, 10).map((one) => Number(one.slice(1)));
  read();
  // The pages are 0, 10, 20, 30 and 40, so 25 puts the first book between b002 and b003. Later,
  // 500 breaks the limit of 100 and takes b002 out, and a new book with 5 pages goes before b001
  // with its 10.
  edit(id(0), 25);
  expect(read()).toEqual([1, 2, 0, 3, 4]);
  edit(id(2), 500);
  expect(read()).toEqual([1, 0, 3, 4]);
  db.create(BOOK, { pages: 5 }, 'b009');
  expect(read()).toEqual([9, 1, 0, 3, 4]);
  db.get(id(1)).delete();
  expect(read()).toEqual([9, 0, 3, 4]);
  expect(db.asked).toHaveLength(1);
});

test('edits that the server has not saved show in what is loaded later', () => {
  fill(5);
  edit(id(4), 15);
  // The server's own first three would end with b002 and its 20 pages; the unsaved 15 puts b004
  // ahead of it.
  expect(db.execute_get_children(search(), 0, 3)).toEqual([id(0), id(1), id(4)]);
});

test('a thing between two ranges appears when they meet', () => {
  fill(30);
  const plan = search();
  db.execute_get_children(plan, 0, 10);
  db.execute_get_children(plan, 20, 10);
  // With 145 pages the book leaves the second range and belongs between b014 and b015, which
  // neither range holds. It has to turn up once the gap is loaded.
  edit(id(25), 145);
  expect(db.execute_get_children(plan, 13, 4)).toEqual([13, 14, 25, 15].map(id));
});

test('what others have made is in all lists, also where one of them brings it before the news do', () => {
  fill(2);
  const [all, by_title] = [search(), search(by('title'))];
  const read = (plan: QueryNode) => db.execute_get_children(plan, 0, 10);
  read(all);
  // The book is there for the server, but the first list has not heard of it. Loading the second
  // list brings it, and the first must then show it too, between 0 and 10 pages.
  db.add(BOOK, { b009: { pages: 5 } });
  expect(read(by_title)).toContain(id(9));
  expect(read(all)).toEqual([0, 9, 1].map(id));
});

test('a list that loses things asks for more than it shows', () => {
  fill(30);
  const plan = search(by('pages'), [{ key: 'pages', constraint_type: 'gte', value: 20 }]);
  db.execute_get_children(plan, 0, 10);
  edit(id(5), 0);
  expect(ranges(plan)).toEqual([[0, 9, 9]]);
  db.execute_get_children(plan, 0, 10);
  // Nine things are left of ten, so the window lacks one from place 9 on; one more is asked for
  // because one was taken out.
  expect(asked().at(-1)).toEqual([9, 2]);
});

test.each([2, 300])(
  'who has taken all %s things out of a list asks soon enough whether others follow',
  (count) => {
    fill(count);
    const plan = search(by('pages'), [{ key: 'pages', constraint_type: 'gte', value: 0 }]);
    const first = () => db.execute_get_children(plan, 0, count / 2);
    expect(first()).toHaveLength(count / 2);
    for (const thing of db.things.keys()) db.get(thing).precache();
    // Every book drops below the limit of 0, also those behind the loaded half, so the server's
    // matches vanish one after another. Asking again for just a few at a time would take many
    // rounds with 300 books.
    for (const thing of db.things.keys()) edit(thing, -1);
    const { length } = db.asked;
    expect(first()).toEqual([]);
    expect(db.asked.length - length).toBeLessThan(5);
  },
);

test('where the server sorts otherwise, its order holds', () => {
  fill(3);
  // Bound before the method is replaced, or the replacement would call itself.
  const reply = db.elasticsearch.bind(db);
  db.elasticsearch = (command, body, callback) =>
    reply(command, body, (error, answer) => {
      answer.hits.hits.reverse();
      callback(error, answer);
    });
  // No book has an `about`, so nothing here contradicts the reversed order by a value; the list
  // has to keep what the server sent.
  const plan = search(by('about'));
  expect(db.execute_get_children(plan, 0, 10)).toEqual([2, 1, 0].map(id));
  expect(logged).toContain('Client-server sort mismatch');
  edit(id(1), 5);
  expect(db.maybe_invalid).toEqual([{ type: BOOK, constraints: [] }]);
});

test('what the phone can not test is searched again', () => {
  fill(3);
  const words = [{ key: 'about', constraint_type: 'text contains', value: 'x' }];
  db.execute_get_children(search(by('pages'), words), 0, 10);
  // The edit leaves `about` alone, yet the search is reported, because whether the thing passes
  // can't be told here.
  edit(id(1), 5);
  expect(db.maybe_invalid).toEqual([{ type: BOOK, constraints: words }]);
});

test('a search for some columns makes no thing that lacks the others', () => {
  db.add(BOOK, { b000: { title: 'Emma', pages: 1 } });
  db.execute_get_children({ ...search(), columns: ['_id', 'pages'] }, 0, 10);
  expect(db._has_local('b000')).toBe(false);
  // Had the partial result been kept as the thing, the title would read as empty.
  expect(db.get('b000').child('title').get()).toBe('Emma');
});

test.each<[string, () => unknown]>([
  ['must request at least 1 result', () => db.execute_get_children(search(), 0, 0)],
  ['cannot call negative from', () => db.execute_get_children(search(), -1, 5)],
  ['to must be strictly greater than from', () => db.get_ranges(search(), 5, 5)],
  ['no load function for Static', () => db.load_get_children({ t: 'Static' }, 0, 5)],
])('refuses: %s', (message, act) => {
  expect(act).toThrow(message);
});
