/*
 * Builds query plans as plain objects and checks what an in-memory database makes of them: their
 * items, single answers, item types, errors and simplified forms. The database is new for each
 * test and holds three books and one shelf, so a test may change it freely. Plans are run whole
 * through `execute_get_children` and piece by piece through the reader that `iterate` returns, and
 * both ways must agree. The `simplify_query` cases only compare plan objects and run nothing.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { ALL_MAX } from '@/constants/db';
import { HYDRATE_STRING } from '@/constants/hydration';
import type { QueryNode } from '@/db/db';
import type { SearchConstraint } from '@/db/search_constraints';
import { add_thing_types, MemoryDB } from '../../../test/memory_db';
import { open_world } from '../../../test/world';
import { plans } from '.';

const BOOK = 'custom.book';
/**
 * Still undefined while the tables of `test.each` are built, as `beforeEach` runs later. Helpers
 * used inside a table may therefore only build plans; `all_items` and `answer` read this variable
 * and belong inside a test.
 */
let db: MemoryDB;

beforeAll(() => {
  add_thing_types({
    book: {
      title: 'text',
      genre: 'text',
      pages: 'number',
      sequel: 'custom.book',
      tags: 'list.text',
    },
    shelf: { books: 'list.custom.book', open: 'date_range', name: 'text' },
  });
  // The library gets a function instead of the database, because `db` has no value yet and is
  // replaced before each test.
  open_world({ lib: { db_instance: () => db } });
});
beforeEach(() => {
  db = new MemoryDB();
  // The numbers matter below: pages of 474, 90 and 880 give the sort order middlemarch, emma,
  // odes. Only odes has a sequel, so asking emma for hers tests the null case.
  db.add(BOOK, {
    emma: { title: 'Emma', genre: 'novel', pages: 474 },
    odes: { title: 'Odes', genre: 'poetry', pages: 90, sequel: `${HYDRATE_STRING}emma` },
    middlemarch: { title: 'Middlemarch', genre: 'novel', pages: 880 },
  });
  // The id `gone` belongs to no book and stands between two that exist, so that the NodeList case
  // shows it dropped from the middle: odes, emma. `name` is a plain text, which the error cases
  // need as a field that is no list.
  db.add('custom.shelf', {
    top: {
      books: ['odes', 'gone', 'emma'].map((id) => HYDRATE_STRING + id),
      open: [1, 2],
      name: 'Top',
    },
  });
  // Only of a thing that somebody has read is it known that it is gone.
  db.get('gone').precache();
});

/**
 * The type follows from the first item alone. An empty list, or one that begins with null, a
 * boolean or an object, is typed as number.
 */
const list = (...data: unknown[]): QueryNode => ({
  t: 'Static',
  ktype_id: typeof data[0] === 'string' ? 'text' : 'number',
  data,
});
const books = (...data: string[]): QueryNode => ({ t: 'Static', ktype_id: BOOK, data });
const over = (t: string, prev: QueryNode, more?: object): QueryNode => ({ t, prev, ...more });
const of = (t: string, ...prevs: QueryNode[]): QueryNode => ({ t, prevs });
const numbers = (count: number): QueryNode => ({
  t: 'Static',
  ktype_id: 'number',
  data: Array.from({ length: count }, (_, index) => index),
});
const novels: SearchConstraint = { key: 'genre', constraint_type: 'equals', value: 'novel' };
/**
 * The text form of a list that is itself a value, with its whole query inside. Flatten needs such
 * items to open.
 */
const dehydrated_list = (query: QueryNode) =>
  `${HYDRATE_STRING}<ListWrapper>${JSON.stringify(query)}`;

/**
 * The last two arguments are a start and a count, not a start and an end.
 */
const all_items = (plan: QueryNode) => db.execute_get_children(plan, 0, ALL_MAX);
const answer = (plan: QueryNode) => db.execute_get_children(plan, 0, 1)[0];

// Joining the keys to one string checks their order as well as their presence; a new kind of plan
// has to be added here at its place.
test('the kinds of plans are known in their order', () => {
  expect([...plans.keys()].join(' ')).toBe(
    'CallSearch All Static Transform Cast Numeric Contains Position Compare NodeList Length Cap ' +
      'Offset Flatten Concat Intersect Unique Reduce Filter Sort GroupBy Columns ExtraFields ' +
      'CallAggregate CallGroupBy Difference',
  );
});

// Some rows fix rules that are easy to lose. A gap in the data of Static becomes null, and a key
// that is no index is ignored. An offset of 1.7 skips one item and -2 skips none. Intersect gives
// c, a: the order of the second list, without its repeated c. Difference keeps both a's. Unique
// tells 1 from '1' and an object from its JSON text.
test.each<[QueryNode, unknown[]]>([
  [{ t: 'Static', ktype_id: 'text', data: null }, []],
  [{ t: 'Static', ktype_id: 'text', data: { 0: 'a', 2: 'c', x: 'z' } }, ['a', null, 'c']],
  [{ t: 'NodeList', id: 'top', field: 'books' }, ['odes', 'emma']],
  [{ t: 'NodeList', id: 'top', field: 'missing', type: 'text' }, []],
  [over('Transform', books('odes', 'emma'), { ktype_id: BOOK, message: 'pages' }), [90, 474]],
  [over('Transform', books('odes', 'emma'), { ktype_id: BOOK, message: 'sequel' }), ['emma', null]],
  [
    over(
      'Transform',
      over('Transform', books('odes', 'emma'), { ktype_id: BOOK, message: 'sequel' }),
      {
        ktype_id: BOOK,
        message: 'pages',
      },
    ),
    [474, null],
  ],
  [over('Cast', list(1, 2), { ktype_id: 'text' }), ['1', '2']],
  [over('Cap', numbers(9), { max: 3 }), [0, 1, 2]],
  [over('Offset', numbers(4), { offset: 1.7 }), [1, 2, 3]],
  [over('Offset', numbers(2), { offset: -2 }), [0, 1]],
  [
    over('Flatten', {
      t: 'Static',
      ktype_id: 'list.text',
      data: [dehydrated_list(list('a', 'b')), 'text', dehydrated_list(list('c'))],
    }),
    ['a', 'b', 'c'],
  ],
  [of('Concat', list('a', 'b'), list(), list('c')), ['a', 'b', 'c']],
  [of('Intersect', list('a', 'b', 'c'), list('c', 'a', 'c')), ['c', 'a']],
  [over('Unique', list('a', 'b', 'a', 'c')), ['a', 'b', 'c']],
  [over('Unique', list({ a: 1 }, '{"a":1}', { a: 1 }, 1, '1')), [{ a: 1 }, '{"a":1}', 1, '1']],
  [of('Difference', list('a', 'b', 'a', 'c'), list('b')), ['a', 'a', 'c']],
  [
    over('Filter', books('odes', 'emma', 'middlemarch'), { constraints: [novels] }),
    ['emma', 'middlemarch'],
  ],
  [
    over('Sort', books('odes', 'emma', 'middlemarch'), {
      sorts_list: [{ sort_field: 'pages', descending: true }],
    }),
    ['middlemarch', 'emma', 'odes'],
  ],
])('%j gives %j', (plan, items) => {
  expect(all_items(plan)).toEqual(items);
  // In parts, and from the middle on, it is the same list.
  const one_by_one = db.iterate(plan);
  // A null item arrives as `[null]` and is read as null, while a reader that ends too early yields
  // undefined, which `toEqual` does not accept in place of null.
  expect(items.map(() => one_by_one(1)?.[0])).toEqual(items);
  // The end is null, not an empty array. For a plan without items this is already the first read.
  expect(one_by_one(1)).toBeNull();
  expect(db.execute_get_children(plan, 1, 2)).toEqual(items.slice(1, 3));
});

// Nulls are left out, not taken as 0: the average of 1, 2 and null is 3 / 2 = 1.5, and the max of
// null, -5 and -3 is -3. The median of 4, 1, 3, 2 is (2 + 3) / 2. That of 10, 9, 1 is 9 only when
// sorted as numbers; sorted as text, 10 would be in the middle.
test.each<[string, QueryNode, unknown]>([
  ['sum', list(null, 2, 3), 5],
  ['product', list(null, 2, 3), 6],
  ['average', list(null, null), null],
  ['average', list(1, 2, null), 1.5],
  ['median', list(4, 1, 3, 2), 2.5],
  ['median', list(10, 9, 1), 9],
  ['min', list(null, 5, 3), 3],
  ['max', list(null, -5, -3), -3],
  ['max', list(), null],
])('the %s of %j is %j', (op, prev, result) => {
  expect(answer(over('Numeric', prev, { op }))).toBe(result);
});

test('long lists are lists too', () => {
  // Long enough that spreading the items into the arguments of one call can overflow the stack,
  // which short lists would not reveal.
  const long = numbers(200_000);
  for (const plan of [over('Unique', long), of('Concat', long), of('Intersect', long, long)]) {
    expect(answer(over('Numeric', plan, { op: 'max' }))).toBe(199_999);
  }
});

/**
 * The same kind of string that Flatten opens above. Here it is an item of a text list, so it has
 * to be compared as the text it is.
 */
const typed = dehydrated_list(list('a'));
const sought = (item: unknown, ktype_id = 'text') => ({ ktype_id, item });
// In the Compare rows an empty list does not count as 0: `!== 0` holds and `< 1` does not. A bound
// on Length is no exact limit, as 1000 items with a bound of 401 give 800.
test.each<[QueryNode, unknown]>([
  [over('Contains', list('a', 'b'), sought('b')), true],
  [over('Contains', books('odes'), sought(`${HYDRATE_STRING}emma`, BOOK)), false],
  // Somebody typed this; it names no list.
  [over('Contains', list(typed), sought(typed)), true],
  [over('Position', list('a', 'b'), sought('b')), 1],
  [over('Position', list('a', 'b'), sought('c')), -1],
  [over('Length', numbers(12), { bound: 5 }), 5],
  [over('Length', numbers(1000), { bound: 401 }), 800],
  [over('Length', numbers(1000)), 1000],
  [over('Compare', list(), { op: '!==', n: 0 }), true],
  [over('Compare', list(), { op: '<', n: 1 }), false],
  [over('Compare', list(3), { op: '>=', n: 3 }), true],
  [over('Reduce', list(3, 4), { op: '+' }), 7],
  [over('Reduce', list(true, false, true), { op: 'and' }), false],
  [over('Reduce', list(false, true), { op: 'or' }), true],
])('%j answers %j, once and to a reader of one', (plan, result) => {
  const read = db.iterate(plan);
  // Asking for two items gives null without using up the answer, so the next read of one still
  // gets it, and the read after that finds the end.
  expect([read(2), read(1), read(1)]).toEqual([null, [result], null]);
  // Starting at position 1 is already behind the only answer.
  expect(db.iterate(plan, 1)(1)).toBeNull();
});

// The type must be known without looking at items: `books()` is empty in these rows. In Concat the
// type `null` gives way to the one beside it.
test.each([
  [{ t: 'NodeList', id: 'top', field: 'open' }, 'date'],
  [{ t: 'NodeList', id: 'top', field: 'books' }, BOOK],
  [over('Transform', books(), { ktype_id: BOOK, message: 'tags' }), 'list.text'],
  [over('Flatten', over('Transform', books(), { ktype_id: BOOK, message: 'tags' })), 'text'],
  [of('Concat', { t: 'Static', ktype_id: 'null', data: [] }, list(1)), 'number'],
])('the items of %j are of the type %s', (plan, ktype_id) => {
  expect(db.get_plan_ret_ktype(plan)).toBe(ktype_id);
});

test.each<[QueryNode, string]>([
  [{ t: 'All', type: BOOK }, 'All cannot be executed'],
  [{ t: 'NodeList', field: 'books', type: BOOK }, 'NodeList missing id'],
  [{ t: 'NodeList', id: 'top', field: 'name', type: BOOK }, 'NodeList called on bad field'],
  [over('Numeric', list(1), { op: 'mode' }), 'unrecognized op: mode'],
  [over('Reduce', list(1), { op: 'xor' }), 'unrecognized op xor'],
])('%j can not be run', (plan, message) => {
  expect(() => answer(plan)).toThrow(message);
});

/**
 * Can't be executed, as the first error case shows, but serves here because the simplified plans
 * are only compared.
 */
const all: QueryNode = { t: 'All', type: BOOK };
const one = (key: string, value: unknown): SearchConstraint => ({
  key,
  constraint_type: 'equals',
  value,
});
const [p, q, r] = [one('genre', 'novel'), one('pages', 90), one('title', 'Emma')] as const;
const on_phone = one('_advanced_search_constraint', 'x');
const filter = (prev: QueryNode, ...constraints: SearchConstraint[]) =>
  over('Filter', prev, { constraints });
const either = (...opts: SearchConstraint[]) => ({ constraint_type: 'or', opts });
/**
 * Emma stands in it twice on purpose. Intersect and Unique give an item once, so one joined filter
 * over X would bring the repeat back.
 */
const X = books('emma', 'emma');

// Whether somebody above sorts or counts decides over some of them.
test.each<[QueryNode, QueryNode | null, sorted_above?: true]>([
  [filter(filter(X, p), q), filter(X, q, p)],
  [filter(of('Concat', X, all), p), of('Concat', filter(X, p), filter(all, p))],
  [of('Concat', of('Concat', X, all), X), of('Concat', X, all, X)],
  [over('Length', over('Sort', X)), over('Length', X)],
  [
    over('Length', of('Concat', X, all)),
    over('Reduce', of('Concat', over('Length', X), over('Length', all)), { op: '+' }),
  ],
  [over('Contains', over('Unique', X), sought('a')), over('Contains', X, sought('a'))],
  [over('Sort', over('Sort', X, { sorts_list: [] })), over('Sort', X)],
  [of('Intersect', filter(all, q), filter(all, p)), null],
  [of('Intersect', filter(all, q), filter(all, p)), filter(all, p, q), true],
  [of('Intersect', all, all), all, true],
  // Items that the list repeats would be counted twice.
  [of('Intersect', filter(X, q), filter(X, p)), null, true],
  [over('Unique', of('Concat', filter(X, q), filter(X, p))), null, true],
  [
    over('Unique', of('Concat', filter(all, p, q), filter(all, p, r))),
    filter(all, p, either(q, r)),
    true,
  ],
  [over('Unique', of('Concat', filter(all, p, q), filter(all, p))), filter(all, p), true],
  [over('Unique', of('Concat', filter(all, p), filter(all, on_phone))), null, true],
  [over('Unique', of('Concat', filter(all, p), all)), all, true],
  [over('Unique', of('Concat', X, all)), null, true],
  [over('Unique', of('Concat', over('Unique', X), all)), over('Unique', of('Concat', X, all))],
])('%j becomes %j', (query, simple, sorted_above) => {
  // A null in the table means that the query has to stay as it is.
  expect(db.simplify_query(query, { sorted_above })).toEqual(simple ?? query);
});

test('a shuffled list keeps its order while it grows, and is shuffled anew when asked to', () => {
  // The null in front of the random sort is part of the test: an empty entry in the list of sorts
  // must not get in the way.
  const shuffled = (prev: QueryNode) =>
    over('Sort', prev, { sorts_list: [null, { sort_field: '_random_sorting' }] });
  const read = (query: QueryNode, n = 100) => db.execute_query(query, 0, n) as number[];
  const once = shuffled(numbers(60));
  const order = read(once);
  // The shuffle may neither lose nor repeat a number. The comparator is needed because a plain
  // `sort` compares as text and puts 10 before 2.
  expect([...order].sort((a, b) => a - b)).toEqual(all_items(numbers(60)));
  expect(order).not.toEqual(all_items(numbers(60)));
  // The first 25 and the 35 from position 25 on make up the 60 again, so reading in parts may not
  // shuffle between them.
  expect([...read(once, 25), ...db.execute_query(once, 25, 35)]).toEqual(order);
  // A random sort on top of a shuffled list is a new request to shuffle, so it may not be dropped
  // as already done.
  expect(read(shuffled(once))).not.toEqual(order);
});
