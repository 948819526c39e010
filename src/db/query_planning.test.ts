/*
 * Runs small queries over books through `build_query_plan` and compares the plans with ones
 * written out by hand. The helpers at the top build query nodes and the matching search nodes, so
 * that a case reads as a query and its plan. The table is planned while nothing is loaded; a later
 * test first tells the planner what is loaded and expects similar queries to use it. The rest
 * cover the renaming of user constraints and queries that are refused.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { add_thing_types, MemoryDB } from '../../test/memory_db';
import { open_world } from '../../test/world';
import type { QueryNode } from './db';
import { transform_constraint_for_db } from './query_planning';
import type { SearchConstraint } from './search_constraints';

const BOOK = 'custom.book';
const all: QueryNode = { t: 'All', type: BOOK };
const is = (key: string, value: unknown, constraint_type = 'equals'): SearchConstraint => ({
  key,
  constraint_type,
  value,
});
const filter = (prev: QueryNode, ...constraints: SearchConstraint[]): QueryNode => ({
  t: 'Filter',
  constraints,
  prev,
});
const sort = (prev: QueryNode, sort_field: string, descending = false): QueryNode => ({
  t: 'Sort',
  sorts_list: [{ sort_field, descending }],
  prev,
});
const count = (prev: QueryNode): QueryNode => ({ t: 'Length', prev });
/**
 * Counts over `_id` alone. The column planner adds `_version`, so the plan for `> 0` is a Length
 * of bound 1 over a search with those two columns.
 */
const compare = (prev: QueryNode, op: string, n: number): QueryNode => ({
  t: 'Compare',
  op,
  n,
  prev: count({ t: 'Columns', columns: ['_id'], prev }),
});
const field = (prev: QueryNode, message: string): QueryNode => ({
  t: 'Transform',
  ktype_id: BOOK,
  message,
  prev,
});
const search = (constraints: SearchConstraint[] = [], sorts_list: unknown[] = []): QueryNode => ({
  t: 'CallSearch',
  type: BOOK,
  constraints,
  sorts_list,
});

const long = is('pages', 200, 'greater than');
const novel = is('genre', 'novel');
/**
 * `can_execute_in_db` turns down `contains` on a list of date ranges, so this constraint has to
 * stay in a Filter above the search.
 */
const busy = is('lent', 3, 'contains');
const by_title = { sort_field: 'title', descending: false };

/**
 * `plan` and `db_instance` look this up when called, so they use the database made just before the
 * test.
 */
let db: MemoryDB;
const plan = (query: QueryNode) => db.build_query_plan(query);

beforeAll(() => {
  add_thing_types({
    book: {
      title: 'text',
      genre: 'text',
      pages: 'number',
      lent: 'list.date_range',
      sequel: 'custom.book',
    },
  });
  open_world({ lib: { db_instance: () => db } });
});
beforeEach(() => {
  // What one test tells the planner about loaded lists would change the plans of the next.
  db = new MemoryDB();
  db.add(BOOK, {
    emma: { title: 'Emma', genre: 'novel', pages: 474, sequel: null },
    odes: { title: 'Odes', genre: 'poetry', pages: 90 },
    middlemarch: { title: 'Middlemarch', genre: 'novel', pages: 880 },
    persuasion: { title: 'Persuasion', genre: 'novel', pages: 150 },
  });
});

const answer = (value: boolean) => ({ t: 'Static', ktype_id: 'sys.bool', data: [value] });
/**
 * A null id stays null. Of a real one, the part after `__LOOKUP__` comes back as `_id` when the
 * server is asked.
 */
const holds = (prev: QueryNode, id: string | null) => ({
  t: 'Contains',
  ktype_id: BOOK,
  item: id && `1348695171700984260__LOOKUP__${id}`,
  prev,
});

/**
 * Constraints may come back in another order: `long, novel` is planned as `novel, long`, the same
 * as when written that way round. In the columns case `gone` is no field of a book and is dropped,
 * while `title` is added for the sort. Odes is poetry, so its test for `novel` fails on the phone;
 * `text contains` can't be settled there and becomes a bounded count of things with that id.
 */
const cases: [what: string, query: QueryNode, expected: unknown][] = [
  [
    'a filtered and sorted search is one search',
    sort(filter(all, long, novel), 'title'),
    search([novel, long], [by_title]),
  ],
  ['a sort below a filter too', filter(sort(all, 'title'), novel), search([novel], [by_title])],
  [
    'what the server can not test is left to the phone',
    filter(all, busy, novel),
    { t: 'Filter', constraints: [busy], prev: search([novel]) },
  ],
  ['filters become one', filter(filter(all, novel), long), search([novel, long])],
  ['an inner sort is of no use', sort(sort(all, 'pages'), 'title'), search([], [by_title])],
  [
    'counts and figures are asked of the server',
    count(sort(filter(all, novel), 'title')),
    { t: 'CallAggregate', type: BOOK, constraints: [novel], agg_fn: 'count' },
  ],
  [
    'so are those of a field',
    { t: 'Numeric', op: 'sum', prev: field(all, 'pages') },
    { t: 'CallAggregate', type: BOOK, constraints: [], agg_fn: 'sum', field: 'pages' },
  ],
  [
    'whether there is any reads one item',
    compare(all, '>', 0),
    {
      t: 'Compare',
      prev: { t: 'Length', bound: 1, prev: { ...search(), columns: ['_id', '_version'] } },
      op: '>',
      n: 0,
    },
  ],
  [
    'a chain of fields asks for the things on its way',
    field(field(sort(all, 'title'), 'sequel'), 'sequel'),
    field(
      field({ ...search([], [by_title]), extra: { lookup: ['sequel', 'sequel'] } }, 'sequel'),
      'sequel',
    ),
  ],
  [
    'columns hold what the order needs',
    { t: 'Columns', columns: ['pages', 'gone'], prev: sort(all, 'title') },
    { ...search([], [by_title]), columns: ['_id', '_version', 'title', 'pages'] },
  ],
  [
    'a thing that fails a test is not in the list',
    holds(filter(all, novel), 'odes'),
    answer(false),
  ],
  ['one that passes all tests is', holds(filter(all, novel), 'emma'), answer(true)],
  ['nothing is in no list', holds(all, null), answer(false)],
  [
    'the server is asked whether a thing passes its own tests',
    holds(filter(all, novel, is('title', 'emma', 'text contains')), 'emma'),
    {
      t: 'Compare',
      prev: {
        t: 'Length',
        bound: 1,
        prev: search([is('title', 'emma', 'text contains'), is('_id', 'emma')]),
      },
      op: '>',
      n: 0,
    },
  ],
  [
    'groups are asked of the server',
    { t: 'GroupBy', groupings: [{ message: 'genre' }], aggregations: [{ fn: 'count' }], prev: all },
    {
      t: 'CallGroupBy',
      aggregations: [{ fn: 'count' }],
      groupings: [{ message: 'genre' }],
      constraints: [],
      type: BOOK,
    },
  ],
];

test.each(cases)('%s', (_, query, expected) => {
  const before = JSON.stringify(query);
  // As text: the order of the members counts.
  expect(JSON.stringify(plan(query), null, 1)).toBe(JSON.stringify(expected, null, 1));
  // Cases share nodes such as `all`, so a planner that changed its input would spoil other cases
  // too.
  expect(JSON.stringify(query)).toBe(before);
});

test('what is loaded answers without the server', () => {
  db.query_planner().update(BOOK, [], null, { length: 4 });
  // Four things exist and four are loaded, so this one list can serve counts, sums, groups and
  // other orders.
  db.query_planner().update(BOOK, [], [by_title], { from: 0, loaded: 4, loading_to: 10 });
  const loaded = search([], [by_title]);
  expect(plan(count(all))).toEqual({ t: 'Length', prev: loaded });
  expect(plan({ t: 'Numeric', op: 'sum', prev: field(all, 'pages') })).toMatchObject({
    t: 'Numeric',
    prev: { t: 'Transform', prev: loaded },
  });
  // The loaded list is neither filtered nor in order of pages, so both steps fall to the phone.
  // `toMatchObject` allows further members, here `then_by_id`.
  expect(plan(sort(filter(all, novel), 'pages'))).toMatchObject({
    ...sort({ t: 'Filter', constraints: [novel], prev: loaded }, 'pages'),
  });
  const groupings = [{ message: 'genre' }];
  expect(plan({ t: 'GroupBy', groupings, aggregations: [], prev: all }).prev).toEqual(loaded);
});

test('searches of users know e-mail and log-in by the names of the server', () => {
  // These `opts` are an object, not a list of parts, so the constraint must come back unchanged.
  const typed = { ...is('name_text', 'an', 'prefix_search'), opts: { no_language: true } as never };
  const transformed = [is('email', 'ann@example.com'), is('logged_in', true), typed].map(
    (constraint) => transform_constraint_for_db('user', constraint),
  );
  expect(transformed).toEqual([
    is('email', 'ann@example.com', 'email_equals'),
    is('user_signed_up', true),
    typed,
  ]);
});

// The third query is broken one level down: validation has to walk into `prev` to find it.
test.each([
  [{ t: 'Nothing' }, 'Unrecognized query'],
  [{ t: 'Cap', prevs: all }, 'Prevs must be array'],
  [{ t: 'Cap', prev: { t: 'Concat', prev: all } }, 'Concat must have prevs array'],
])('%j is refused', (query, message) => {
  expect(() => plan(query as QueryNode)).toThrow(message);
});
