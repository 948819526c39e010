/*
 * Checks the helpers that let the phone do the server's work: testing a thing against a
 * constraint, sorting, and comparing places by score. It also pins which constraints the server
 * can take, how a single value is handed out, and how aggregates and group rows are named. The
 * tests share one database, filled once before they run; the stays are added by the test that
 * needs them. Where the same question can be answered in two ways, both must agree.
 */
import { beforeAll, expect, test } from 'vitest';
import type { AuthorValue } from '@/lang/contracts/values';
import { shrink_object } from '@/lang/json/shrinks';
import { base } from '@/runtime_versions/base';
import { value } from '../../example/app/stored_forms';
import { add_thing_types, MemoryDB } from '../../test/memory_db';
import { open_world } from '../../test/world';
import {
  aggregate_started_key,
  calculate_sort_score,
  can_execute_in_db,
  ensure_single,
  get_group_by_ktype_id,
  is_less_than,
  local_constrain,
  type SortSpec,
  sort_in_memory,
} from './query_utils';
import type { SearchConstraint } from './search_constraints';

const BOOK = 'custom.book';
const db = new MemoryDB();

beforeAll(() => {
  add_thing_types({
    book: { title: 'text', pages: 'number', lent: 'list.date_range', place: 'geographic_address' },
    stay: { at: 'date_range', pages: 'number_range' },
  });
  open_world({
    lib: {
      db_instance: () => db,
      rv: () => base,
      // Bob's address is stored under `wave`, so the app has to list that provider for his email
      // to be found.
      app: () => ({ get_oauth_providers: () => ['wave'], plugin_special: () => null }),
    },
  });
  db.add(BOOK, {
    emma: { title: 'Emma', pages: 474, place: { lat: 51.07, lng: -1.31 } },
    odes: { title: 'odes', pages: 90 },
    gone: null,
  });
  db.add('user', {
    ann: { user_signed_up: true, authentication: { email: { email: 'Ann@example.com' } } },
    bob: { user_signed_up: true, authentication: { wave: { email: 'bob@wave.example' } } },
  });
});

const is = (key: string, operand: unknown, constraint_type = 'equals'): SearchConstraint => ({
  key,
  constraint_type,
  value: operand,
});
/**
 * These constraints have no key of their own; the parts in `opts` carry the keys.
 */
const join = (constraint_type: string, ...opts: SearchConstraint[]) => ({ constraint_type, opts });

// Emma's place is 0.01 degrees of latitude from the point searched, about 1.1 km, and so within 2
// km. The `_all` case matches against the thing's data as JSON text. Ann's email passes although
// its capitals differ from those asked for.
test.each<[string, SearchConstraint, boolean]>([
  ['emma', is('title', 'Emma'), true],
  ['emma', is('_id', '1348695171700984260__LOOKUP__emma'), true],
  ['emma', is('_all', '"pages":474', 'text contains string'), true],
  ['odes', join('or', is('title', 'Emma'), is('pages', 90)), true],
  ['odes', join('and', is('title', 'Emma'), is('pages', 90)), false],
  [
    'emma',
    is(
      'place',
      { origin_address: { lat: 51.06, lng: -1.31 }, range: 2, unit: 'km' },
      'geographic_search',
    ),
    true,
  ],
  ['gone', is('title', null), false],
  ['ann', is('email', 'ann@EXAMPLE.com', 'email_equals'), true],
  ['bob', is('email', 'wave', 'email_contains_string'), true],
  ['bob', is('email', 'ann@example.com', 'email_equals'), false],
  // Every search for users asks for it, though their type has no such operator.
  ['ann', is('user_signed_up', true), true],
])('%s passes %j: %s', (id, constraint, passes) => {
  const thing = db.get(id);
  expect(local_constrain(thing, constraint, thing._type())).toBe(passes);
});

/**
 * Months count from 0, so 11 is December.
 */
const at = (hour: number) => Date.UTC(2026, 11, 25, hour);

test('a booking may begin when the last one ends, but pages that touch overlap', () => {
  const [noon, one, two] = [at(12), at(13), at(14)];
  db.add('custom.stay', {
    first: { at: [noon, one], pages: [1, 5] },
    second: { at: [one, two], pages: [5, 9] },
  });
  const found = (key: string, ...range: unknown[]) => {
    const constraints = [is(key, range, 'range_overlaps')];
    // The same constraint is given once to the search and once to a filter on the full list, and
    // both must find the same things.
    const lists = [db.find('custom.stay', constraints), db.find('custom.stay').filter(constraints)];
    return lists.map((list) => list.all().map((thing: AuthorValue) => thing._id()));
  };
  // The first stay ends at 13:00, just when the range begins, so it doesn't overlap. Dates and
  // plain numbers are both accepted as ends.
  expect(found('at', new Date(one), new Date(two))).toEqual([['second'], ['second']]);
  expect(found('at', noon, two)).toEqual([
    ['first', 'second'],
    ['first', 'second'],
  ]);
  // Number ranges include their ends: pages 1 to 5 and 5 to 9 share page 5.
  expect(found('pages', 5, 9)[0]).toEqual(['first', 'second']);
});

test('an expression is evaluated for each thing', () => {
  const stored = value('InjectedValue', {}, { name: 'pages' }, { name: 'greater_than', args: 100 });
  // The whole test is in the stored expression, so the constraint names no operator. It asks for
  // more than 100 pages: Emma has 474, Odes 90.
  const constraint = { key: '_advanced_search_constraint', value: shrink_object(stored) };
  const passing = ['emma', 'odes'].filter((id) => local_constrain(db.get(id), constraint, BOOK));
  expect(passing).toEqual(['emma']);
});

test('constraints that make no sense are errors', () => {
  // Returns a function, since `toThrow` has to make the call itself to catch the error.
  const constrain = (constraint: SearchConstraint) => () =>
    local_constrain(db.get('emma'), constraint, BOOK);
  // An `and` without parts is an error, not a test that everything passes.
  expect(constrain(join('and'))).toThrow('assertion: and must have at least one sub');
  expect(constrain(is('title', 'Emma', 'rhymes with'))).toThrow('bad constraint type rhymes with');
});

// A field the type doesn't have, here `gone`, is turned down, but `_id` is known without being
// declared. A user's email needs `email_equals`, the form that `transform_constraint_for_db` gives
// it.
test.each<[string, SearchConstraint, boolean]>([
  [BOOK, is('title', 'Emma'), true],
  [BOOK, is('lent', 1, 'contains'), false],
  [BOOK, is('gone', 1), false],
  [BOOK, is('_id', 'emma', 'greater than'), true],
  [BOOK, is('_id', 'emma', 'contains'), false],
  ['user', is('email', 'ann@example.com'), false],
  ['user', is('email', 'ann@example.com', 'email_equals'), true],
  ['user', is('user_signed_up', true, 'not equal'), true],
])('the server can search %s by %j: %s', (type, constraint, can) => {
  expect(can_execute_in_db(type, constraint)).toBe(can);
});

test('things are sorted by their fields, without a sort by their ids', () => {
  // The things go in with Odes first, so a result that starts with Emma shows that sorting took
  // place, and `_unsorted` shows that the given order is kept.
  const sorted = (...sorts: SortSpec[]) =>
    sort_in_memory([db.get('odes'), db.get('emma')], sorts, BOOK).map((thing) => thing._id());
  expect(sorted()).toEqual(['emma', 'odes']);
  expect(sorted({ sort_field: 'pages' })).toEqual(['odes', 'emma']);
  expect(sorted({ sort_field: '_unsorted' })).toEqual(['odes', 'emma']);
  expect(sort_in_memory(['b', 'a'], [{ self: true }], 'text')).toEqual(['a', 'b']);
});

test('scores place things as the sort does', () => {
  const sorts = [{ sort_field: 'pages', descending: true }, { sort_field: 'title' }];
  const score = (data: object | null) => calculate_sort_score(data, sorts);
  // The ids are fixed as `a` and `b`, so they decide when the sorts find no difference, as in the
  // case of 3 pages against 3.
  const before = (a: object, b: object) => is_less_than(sorts, 'a', score(a), 'b', score(b));
  expect(before({ pages: 5 }, { pages: 3 })).toBe(true);
  // Pages sort downwards here, and a thing without them comes after one with 3.
  expect(before({ pages: null }, { pages: 3 })).toBe(false);
  expect(before({ pages: 3 }, {})).toBe(true);
  // Null and missing pages are equal, so the title decides, and without regard to case: by
  // character code `B` would come before `a`.
  expect(before({ pages: null, title: 'a' }, { title: 'B' })).toBe(true);
  expect(before({ pages: 3 }, { pages: 3 })).toBe(true);
  expect(is_less_than(sorts, 'b', [1], 'a', [2], true)).toBe(true);
});

test('a single value is given once, to who asks for one at the beginning', () => {
  const read = (from: number, ...counts: (number | undefined)[]) => {
    const batch = ensure_single({ t: 'Length' }, from, () => [7]);
    return counts.map((count) => batch(count));
  };
  // The three calls share one batch. Asking for 2 gets nothing and doesn't use up the value, the
  // call without a count gets 7, and the last finds it already given.
  expect(read(0, 2, undefined, 1)).toEqual([[], [7], []]);
  // The one value is at position 0, so a reader who starts at 1 gets nothing.
  expect(read(1, 1)).toEqual([[]]);
});

test('aggregates and group rows have names', () => {
  expect(aggregate_started_key('sum', 'pages', { cacheable: true })).toBe(
    'CallAggregate_started_sum_pages_cached',
  );
  // The name carries its own definition: after the dot comes JSON in base64, which has no dots, so
  // the split gives two parts.
  const [prefix, definition] = get_group_by_ktype_id(
    BOOK,
    [{ message: 'title' }],
    [{ fn: 'count' }, { fn: 'sum', message: 'pages' }],
  ).split('.') as [string, string];
  expect([prefix, JSON.parse(atob(definition))]).toEqual([
    'struct',
    {
      caption: 'Grouping',
      definition: {
        grouping0: ['title', 'text'],
        agg0: ['count', 'number'],
        agg1: ['sum of pages', 'number'],
      },
    },
  ]);
});
