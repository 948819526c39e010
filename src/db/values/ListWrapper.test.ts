/*
 * Checks list values against a database in memory: how they are derived, read, summed up, grouped,
 * batched and compared. The tests share one `db` with three books, filled once before they run, so
 * a test that replaces a method or needs other data has to leave `db` as it was or make its own.
 */
import '@/mobile/prelude';
import { beforeAll, expect, test, vi } from 'vitest';
import { with_eval_node } from '@/lang/evaluation/eval_node_state';
import * as ktypes from '@/lang/ktypes';
import type { AppNode } from '@/lang/nodes';
import { base } from '@/runtime_versions/base';
import { add_thing_types, MemoryDB } from '../../../test/memory_db';
import { open_world } from '../../../test/world';
import type { ListWrapper } from './ListWrapper';
import { StaticList } from './StaticList';

const BOOK = 'custom.book';
const db = new MemoryDB();

beforeAll(() => {
  add_thing_types({ book: { title: 'text', pages: 'number', bought: 'date' } });
  // `filter` gets its constraint rules and its empty list from this world, through `rv` and
  // `db_instance`.
  open_world({ lib: { db_instance: () => db, rv: () => base } });
  db.add(BOOK, {
    emma: { title: 'Emma', pages: 474 },
    odes: { title: 'Odes', pages: 90 },
    lamia: { title: 'Lamia', pages: 90 },
  });
});

const books = () => db.find(BOOK);
const numbers = db.static_list.bind(db, 'number');
const titles = (list: ListWrapper) => list.all().map((book) => book.child('title').get());

test('lists are derived from lists, and read when somebody asks', () => {
  // Taken before the lists are derived; the same count afterwards shows that filtering and sorting
  // asked the database nothing.
  const asked = db.asked.length;
  // Emma has 474 pages and falls out, while the other two have 90 and stay. The `null` beside this
  // constraint is dropped.
  const thin = { key: 'pages', constraint_type: 'less than', value: 100 };
  const sorted = books()
    .filter([thin, null])
    .sort([{ sort_field: 'title' }]);
  expect(db.asked).toHaveLength(asked);
  expect(titles(sorted)).toEqual(['Lamia', 'Odes']);
  expect(titles(sorted.capped(1))).toEqual(['Lamia']);
  expect(titles(sorted.offset(1))).toEqual(['Odes']);
  expect(titles(sorted.make_static())).toEqual(['Lamia', 'Odes']);
  expect([sorted.length(), sorted.length_greater_than(1), sorted.length_equals(1)]).toEqual([
    2,
    true,
    false,
  ]);
  expect(sorted.contains(db.get('emma'), ktypes.get(BOOK))).toBe(false);
  // Positions count from 0, so Odes, after Lamia, is at 1.
  expect(sorted.position(db.get('odes'), ktypes.get(BOOK))).toBe(1);
  // Sorted here because the search itself asks for no order.
  expect(books().all_ids().toSorted()).toEqual(['emma', 'lamia', 'odes']);
});

test('what changes nothing gives the list itself', () => {
  const list = books();
  const same = [
    list.filter([]),
    list.sort([]),
    list.sort([{ sort_field: { location_field: 'place', geo_reference: null } }]),
    list.with_extra_fields([]),
    list.list_cast(BOOK),
  ];
  // Identity, not equality: a new wrapper around the same query would fail.
  expect(same.every((one) => one === list)).toBe(true);
});

test('a condition that nothing can meet gives an empty list of the same type', () => {
  // The `true` keeps the constraint although its value is null. The result is then a literal list,
  // and no longer a search.
  const none = books().filter([{ key: 'title', constraint_type: 'contains', value: null }], true);
  expect([none.query.t, none.get_item_ktype_id(), none.length()]).toEqual(['Static', BOOK, 0]);
});

test('figures of numbers and of dates', () => {
  const list = numbers([1, 2, 6]);
  // 1 + 2 + 6 is 9, 1 × 2 × 6 is 12, and 9 / 3 is 3; the middle item is 2.
  expect([list.sum(), list.product(), list.average(), list.median(), list.max()]).toEqual([
    9, 12, 3, 2, 6,
  ]);
  const dates = db.static_list('date', [new Date(1000), new Date(3000)]);
  // Dates are reckoned in milliseconds, so the average of 1000 and 3000 is 2000. A sum of dates is
  // null.
  expect([dates.max(), dates.average(), dates.sum()]).toEqual([
    new Date(3000),
    new Date(2000),
    null,
  ]);
  // Null for two reasons: the first list has no items, the second has items that are neither
  // numbers nor dates.
  expect([db.static_list('date', []).max(), db.static_list('text', ['a']).max()]).toEqual([
    null,
    null,
  ]);
});

test('no range beyond the last item that a list can have is read', () => {
  const read = vi.spyOn(db, 'execute_with_dependency').mockReturnValue([]);
  expect([numbers([1]).get_children(0, 0), numbers([1]).get_children(5, -1)]).toEqual([[], []]);
  expect(read).not.toHaveBeenCalled();
  numbers([1]).get_children(10, 10 ** 12);
  // The query is sliced off, leaving start and count. From 10 on, the count is cut by 10, so that
  // the range ends at the limit.
  expect(read.mock.lastCall?.slice(1)).toEqual([10, 10 ** 12 - 10]);
  // Later tests read through the same `db` and would otherwise get the mocked empty list.
  read.mockRestore();
});

const group = (fn: string | undefined, more = {}) =>
  books().group_by({
    groupings: [{ message: 'bought', fn, ...more }],
    aggregations: [{ fn: 'count' }],
  });

test('groups are checked before anything is read', () => {
  const start = new Date(5) as never;
  const grouped = group('day', { start, timezone_string: 'UTC' });
  // The start was given as a `Date` and stands in the query as its milliseconds.
  expect(grouped.query.groupings[0].start).toBe(5);
  expect(() => group('day')).toThrow('grouping fn day requires a timezone string');
  expect(() => group('bucket')).toThrow('bad grouping function');
  // Gives back a function, since `toThrow` has to make the call itself to catch the error.
  const by = (message: string, aggregation: { fn: string; message?: string }) => () =>
    books().group_by({ groupings: [{ message }], aggregations: [aggregation] });
  expect(by('colour', { fn: 'count' })).toThrow('bad grouping message');
  expect(by('title', { fn: 'most' })).toThrow('bad aggregation function: most');
  expect(by('title', { fn: 'sum', message: 'bought' })).toThrow('bad aggregation message');
  // The same date field that `sum` refuses is fine for `max`.
  expect(by('title', { fn: 'max', message: 'bought' })).not.toThrow();
});

test('a long list comes in batches of about a mebibyte', () => {
  const lengths = (list: ListWrapper) => {
    const found: number[] = [];
    list.all_iteratively((batch) => found.push(batch.length));
    return found;
  };
  expect(lengths(numbers(Array(45).fill(1)))).toEqual([20, 20, 5]);

  // A database of its own keeps these 150 books out of the shared one.
  const long = new MemoryDB();
  const fat = Array.from({ length: 150 }, (_, n) => [`x${n}`, { title: 'x'.repeat(10_000) }]);
  long.add(BOOK, Object.fromEntries(fat));
  // The first batch has 20 items. A mebibyte is 1,048,576 bytes, which holds 104 titles of 10,000
  // characters, and 150 - 20 - 104 leaves 26.
  expect(lengths(long.find(BOOK))).toEqual([20, 104, 26]);
});

test('lists are equal when they are of one place and say the same', () => {
  const node = {} as AppNode;
  // An empty object will do, as nodes are compared by identity.
  const elsewhere = with_eval_node(node, books);
  expect(books().is_equal_to(books())).toBe(true);
  expect(books().is_equal_to(elsewhere)).toBe(false);
  // A derived list takes over the node of the list it comes from, although `capped` is called
  // outside `with_eval_node`.
  expect(elsewhere.capped(5)._creation_eval_node).toBe(node);
  expect(books().is_equal_to(books().capped(5))).toBe(false);
});

// Nulls are passed over: in `[null, 3, 'a']` the 3 decides and the text has no say. Only a list
// with nothing but nulls gets the type `null`.
test.each<[unknown[], string]>([
  [[null, 3, 'a'], 'number'],
  [[null, null], 'null'],
  [[true], 'sys.bool'],
  [[numbers([1])], 'list.number'],
])('the type of a literal list %j is that of its first item', (items, type) => {
  expect(new StaticList(items, db).query.ktype_id).toBe(type);
});

test('a search for people finds neither visitors nor administrators', () => {
  const { query } = db.find('user');
  // `toEqual` also checks order and repeats, so the id that is listed twice has to come twice.
  expect(query.constraints).toEqual([
    { key: 'user_signed_up', constraint_type: 'equals', value: true },
    ...['admin_user_test-app_test', 'admin_user_test-app_live', 'admin_user_test-app_test'].map(
      (value) => ({ key: '_id', constraint_type: 'not equal', value }),
    ),
    { key: '_id', constraint_type: 'not equal', value: 'admin_user' },
  ]);
});
