/*
 * Tests list operators by evaluating stored expressions, much as an app would hold them. A source
 * named "Given" hands out whatever a test puts into a shared record, and small helpers chain
 * operators onto it, shrink the result to its stored form, evaluate it and turn the answer into
 * plain values. Tables cover literal lists and books from an in-memory database; the later tests
 * look at grouping, distance, texts that resemble references, counting and the shape of collected
 * lists. A test must fill its entry in the record before it evaluates.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { open_world, source } from '../../../../test/world';

// Vitest runs hoisted code before the imports, so modules that look for a window while loading
// find one.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));

import { HYDRATE_STRING } from '@/constants/hydration';
import { ListWrapper } from '@/db/values/ListWrapper';
import type { EvalContext, FrozenState } from '@/lang/contracts/context';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate } from '@/lang/evaluation/evaluator';
import { shrink_object } from '@/lang/json/shrinks';
import * as ktypes from '@/lang/ktypes';
import { base } from '@/runtime_versions/base';
import { MemoryDB } from '../../../../test/memory_db';

/**
 * Hoisted as well, because the mock's factory is moved above ordinary constants and could not read
 * one.
 */
const log = vi.hoisted(() => ({ verbose: vi.fn() }));
// The rest of the logger stays real; only "verbose" is replaced.
vi.mock('@/logger', async (original) => ({ ...(await original<object>()), ...log }));

const BOOK = 'custom.book';
let db: MemoryDB;

/** What the source "Given" gives, by its one property. */
const given: Record<string, [value: AuthorValue, ktype_id: string]> = {};
/**
 * The value is the first member of the entry and its type the second. A name that was not filled
 * in gives undefined for both.
 */
const sources = {
  Given: source('null', ({ text }) => given[text]?.[0], {
    field_names: { text: {} },
    // The type is taken from the entry at evaluation, which lets one source serve lists of
    // numbers, texts, dates and books alike.
    get_runmode_ktype: (_stored, _context, { text }) => given[text]?.[1],
  }),
};
const the = (text: string) => ({ type: 'Given', properties: { text } });

// Each test gets a new database and world. The record of given values is not emptied, so entries
// from earlier tests stay until they are overwritten.
beforeEach(() => {
  vi.clearAllMocks();
  const field = (value: string) => ({ value, display: value });
  db = new MemoryDB();
  open_world({
    sources,
    app: {
      user_types: {
        book: {
          display: 'Book',
          fields: {
            title: field('text'),
            pages: field('number'),
            tags: field('list.text'),
            since: field('date'),
            bought: field('geographic_address'),
          },
        },
      },
      option_sets: {
        size: {
          display: 'Size',
          attributes: { weight: { value: 'number', display: 'Weight' } },
          values: {
            small: { display: 'Small', weight: 5 },
            big: { display: 'Big', weight: 50 },
          },
        },
      },
    },
    lib: { db_instance: () => db, rv: () => base, current_timezone: () => 'UTC' },
  });
  // The gaps are deliberate material for the cases: "odes" has no address, "walden" has no tags,
  // and both must pass through operators that read those fields.
  db.add(BOOK, {
    emma: {
      title: 'Emma',
      pages: 500,
      tags: ['love', 'wit'],
      since: Date.UTC(2026, 0, 5),
      bought: { lat: 51.1, lng: -1 },
    },
    odes: { title: 'Odes', pages: 90, tags: ['wit'], since: Date.UTC(2026, 0, 9) },
    walden: {
      title: 'Walden',
      pages: 300,
      since: Date.UTC(2026, 1, 1),
      bought: { lat: 42.4, lng: -71.3 },
    },
  });
});

type Operator = { name: string; args?: AuthorValue; properties?: AuthorValue };
const op = (name: string, args?: AuthorValue, properties?: AuthorValue): Operator => ({
  name,
  args,
  properties,
});
/** A stored expression: a source, and the operators that follow it. */
const chain = (first: object, ...operators: (Operator | string)[]) => ({
  ...first,
  next: operators.reduceRight<AuthorValue>((next, operator) => {
    // Folded from the right, since each message holds the one after it. For "title", "count" the
    // fold first makes count with no next, then title with count as its next.
    const { name, args, properties } = typeof operator === 'string' ? op(operator) : operator;
    return { type: 'Message', name, args, properties, next };
  }, undefined),
});
/**
 * Starts from the injected value, which is the current item when the expression sits inside a
 * filter or a text format.
 */
const item = (...operators: (Operator | string)[]) =>
  chain({ type: 'InjectedValue' }, ...operators);
/**
 * Spreading an array into an object gives the keys 0, 1 and so on, the shape in which constraints
 * are stored.
 */
const where = (...constraints: object[]) =>
  op('filtered', undefined, { constraints: { ...constraints } });
/**
 * A constraint with this key names no field: its value is an expression that is answered for the
 * item.
 */
const about = (value: AuthorValue) => ({ key: '_advanced_search_constraint', value });

/**
 * Lists become arrays, nested ones too, and things become their ids, so that expectations can be
 * written as literals. Everything else, dates included, is returned unchanged.
 */
const plain = (value: AuthorValue): AuthorValue => {
  if (value instanceof ListWrapper) return value.all().map(plain);
  return typeof value?._id === 'function' ? value._id() : value;
};
function result(expression: object, context: EvalContext = {}): [AuthorValue, string?] {
  // The round trip through JSON drops the undefined fields left by the helpers and copies the
  // rest, so the evaluator sees only what could have been stored.
  const stored = shrink_object(JSON.parse(JSON.stringify(expression)));
  const [value, ktype_id] = evaluate(stored, context);
  return [plain(value), ktype_id];
}

/**
 * The number list is unsorted and repeats 1, to show which operators keep order and which drop
 * duplicates. Zeros, false and the empty text are there to catch an operator that takes a falsy
 * item for a missing one.
 */
const lists: Record<string, [items: AuthorValue[], ktype_id: string]> = {
  numbers: [[3, 1, 2, 1], 'list.number'],
  'no numbers': [[], 'list.number'],
  'falsy numbers': [[0, 5, 0], 'list.number'],
  texts: [['b', 'a', '', 'b'], 'list.text'],
  flags: [[false, true], 'list.boolean'],
  sizes: [['small', 'big'], 'list.option.size'],
  'no dates': [[], 'list.date'],
  dates: [[new Date(5), new Date(15)], 'list.date'],
};

/**
 * Positions count from 1 and are rounded: 2.5 becomes 3, and the third of 3, 1, 2, 1 is 2. A limit
 * is cut down instead, so 2.7 keeps two items. An empty list has no sum but an average of 0.
 * Adding, subtracting a list, merging and intersecting leave each item once, while removing one
 * element takes out all its copies and keeps other repeats: 0, 5, 0 without 5 is still 0, 0.
 */
const cases: Array<[list: string, operators: (Operator | string)[], AuthorValue, string]> = [
  ['numbers', ['count'], 4, 'number'],
  ['numbers', ['first_element'], 3, 'number'],
  ['numbers', ['last_element'], 1, 'number'],
  ['no numbers', ['last_element'], null, 'number'],
  ['no numbers', ['random_element'], null, 'number'],
  ['numbers', [op('specific_item', 2.5)], 2, 'number'],
  ['numbers', [op('specific_item', 0)], null, 'number'],
  ['numbers', [op('specific_item', 1e12 + 1)], null, 'number'],
  ['numbers', [op('limit_to', 2.7)], [3, 1], 'list.number'],
  ['numbers', [op('limit_to')], [], 'list.number'],
  ['numbers', [op('list_from', -3)], [3, 1, 2, 1], 'list.number'],
  ['numbers', [op('list_from', 3)], [2, 1], 'list.number'],
  ['numbers', [op('contains', 2)], true, 'sys.bool'],
  ['falsy numbers', [op('contains', 0)], true, 'sys.bool'],
  ['flags', [op('not_contains', false)], false, 'sys.bool'],
  ['numbers', [op('contains_list', the('numbers'))], true, 'sys.bool'],
  ['numbers', [op('contains_list', the('falsy numbers'))], false, 'sys.bool'],
  ['no numbers', [op('contains_list', the('no numbers'))], true, 'sys.bool'],
  ['texts', [op('join', ', ')], 'b, a, , b', 'text'],
  ['texts', [op('join', 'line_break')], 'b\na\n\nb', 'text'],
  ['texts', ['join'], 'bab', 'text'],
  ['numbers', ['sum'], 7, 'number'],
  ['no numbers', ['sum'], null, 'number'],
  ['no numbers', ['average'], 0, 'number'],
  ['dates', ['average'], new Date(10), 'date'],
  ['no dates', ['max'], null, 'date'],
  ['numbers', [op('plus_element', 3)], [3, 1, 2], 'list.number'],
  ['falsy numbers', [op('plus_element', 0)], [0, 5], 'list.number'],
  ['falsy numbers', [op('minus_element', 5)], [0, 0], 'list.number'],
  ['falsy numbers', [op('minus_element', 0)], [5], 'list.number'],
  ['texts', [op('minus_element', 'b')], ['a', ''], 'list.text'],
  ['numbers', [op('minus_list', the('falsy numbers'))], [3, 1, 2], 'list.number'],
  ['numbers', [op('minus_list', the('texts'))], [3, 1, 2], 'list.number'],
  ['numbers', [op('merged_with', the('falsy numbers'))], [3, 1, 2, 0, 5], 'list.number'],
  ['falsy numbers', [op('intersect_with', the('falsy numbers'))], [0, 5], 'list.number'],
  ['falsy numbers', [where(about(item(op('less_than', 1))))], [0, 0], 'list.number'],
  ['texts', [where(about(item('is_empty')))], [''], 'list.text'],
  ['numbers', [op('sorted', null, { descending: true })], [3, 2, 1, 1], 'list.number'],
  ['numbers', ['unique'], [3, 1, 2], 'list.number'],
  ['numbers', ['make_static', 'approximate_count'], 4, 'number'],
  ['numbers', [op('cached_aggregation', null, { operation: 'sum' })], 7, 'number'],
  ['numbers', [op('cached_aggregation', null, { operation: 'cached_aggregation' })], null, 'null'],
  ['texts', ['to_uppercase', op('join', '-')], 'B-A--B', 'text'],
  [
    'numbers',
    [op('format_as_text', null, { content: item(op('plus', 1)), delimiter: ', ' })],
    '4, 2, 3, 2',
    'text',
  ],
  ['sizes', ['display', op('join', ' or ')], 'Small or Big', 'text'],
  ['sizes', [op('contains', 'big')], true, 'sys.bool'],
  ['sizes', [op('minus_element', 'small')], ['big'], 'list.option.size'],
  ['sizes', [op('plus_element', 'small'), 'weight', 'sum'], 55, 'number'],
  [
    'sizes',
    [op('ranked_by', null, { target_item: 'big' }), 'first_element', 'weight'],
    50,
    'number',
  ],
  ['sizes', [where(about(item('weight', op('less_than', 9))))], ['small'], 'list.option.size'],
  [
    'sizes',
    [where({ key: 'weight', constraint_type: 'greater than', value: 10 })],
    ['big'],
    'list.option.size',
  ],
  [
    'sizes',
    [op('sorted', null, { sort_field: 'weight', descending: true })],
    ['big', 'small'],
    'list.option.size',
  ],
];
// The type is compared along with the value, because null alone would not show whether an empty
// answer is a number or a date. In the case that ends in 55, adding "small" again changes nothing,
// so the weights are 5 and 50.
test.each(cases)('%s %j', (list, operators, value, ktype_id) => {
  Object.assign(given, lists);
  expect(result(chain(the(list), ...operators))).toEqual([value, ktype_id]);
});

/** The things of the type, read from the server. */
const books = () => {
  // Ordered by title, which gives Emma, Odes, Walden. The search is made anew on each call, so
  // books added in the meantime are found.
  given.books = [db.find(BOOK, [], [{ sort_field: 'title' }]), `list.${BOOK}`];
  return the('books');
};

// The figures come from the three books above: pages below 400 are 90 and 300, hence a count of 2,
// and the tags love, wit, wit leave two when made unique. Adding a book that is already there
// keeps the count at 3. Ranking puts the target itself first, and the method "different" turns
// that order round.
test.each<[(Operator | string)[], AuthorValue]>([
  [['title', op('join', ', ')], 'Emma, Odes, Walden'],
  [['tags', 'unique', 'to_uppercase', op('join', ' ')], 'LOVE WIT'],
  [['pages', 'max'], 500],
  [['since', 'min'], new Date(Date.UTC(2026, 0, 5))],
  [
    [where(about(item('title', op('contains', 'd')))), 'title'],
    ['Odes', 'Walden'],
  ],
  [[where({ key: 'pages', constraint_type: 'less than', value: 400 }), 'count'], 2],
  [[where({ key: 'title', constraint_type: 'equals', value: '' })], []],
  [[op('sorted', null, { sort_field: 'pages' }), 'first_element', 'title'], 'Odes'],
  [[op('plus_element', the('odes')), 'count'], 3],
  [
    [op('minus_element', the('odes')), 'title'],
    ['Emma', 'Walden'],
  ],
  [[op('contains', the('odes'))], true],
  [
    [op('ranked_by', null, { target_item: the('odes') }), 'title'],
    ['Odes', 'Walden', 'Emma'],
  ],
  [
    [op('ranked_by', null, { target_item: the('odes'), method: 'different' }), 'title'],
    ['Emma', 'Walden', 'Odes'],
  ],
])('books %j', (operators, value) => {
  // Set before evaluation, because the table only holds the name "odes", and the name is resolved
  // when the expression runs.
  given.odes = [db.get('odes'), BOOK];
  expect(result(chain(books(), ...operators))[0]).toEqual(value);
});

// Walden lies a fraction of a degree from the reference point and Emma lies across an ocean. Odes
// has no address, so no distance can be found, and it must come last and not be dropped.
test('the nearest come first, also in a list that is sorted here', () => {
  given.boston = [{ lat: 42.3, lng: -71.1 }, 'geographic_address'];
  const sorts = { sort_field: 'bought', geo_reference: the('boston') };
  // All three books have a title, so this filter removes none and the outcome depends on the order
  // alone.
  const has_title = { constraints: { 0: about(item('title', 'is_not_empty')) } };
  for (const nearest of [
    op('sorted', null, sorts),
    op('filtered', null, { ...has_title, ...sorts }),
  ]) {
    expect(result(chain(books(), nearest, 'title'))[0]).toEqual(['Walden', 'Emma', 'Odes']);
  }
});

test('a grouped list has rows whose type is known before anything is evaluated', () => {
  // By month from 1 January, Emma (5 January) and Odes (9 January) share a row and Walden (1
  // February) has its own. The second grouping is left empty, as in a half-filled editor form, and
  // must not split the rows further.
  const by_month = op('group_by', null, {
    groupings: {
      0: { message: 'since', fn: 'month', start: the('start'), end: { type: 'Empty' } },
      1: { message: { type: 'Empty' }, fn: null },
    },
    aggregations: { 0: {}, 1: { fn: 'sum', message: 'pages' } },
  });
  given.start = [new Date(Date.UTC(2026, 0, 1)), 'date'];
  const [rows, ktype_id] = result(chain(books(), by_month));
  expect(rows).toHaveLength(2);
  // The empty first aggregation takes no number, so the sum in the second place answers as "agg0":
  // 500 + 90 is 590 for January, and 300 for February.
  expect(result(chain(books(), by_month, 'agg0'))).toEqual([[590, 300], 'list.number']);
  // Only the type's id is used from here on: the name of the rows has to be found from it without
  // the rows themselves.
  const name = ktypes.get(ktype_id).inner()?.display();
  expect(name).toBe('Grouping');

  // Lists can't be grouped by: nothing is shown, where an error would stop the view.
  const by_tags = shrink_object(op('group_by', null, { groupings: { 0: { message: 'tags' } } }));
  const { group_by } = Object.fromEntries(
    ktypes
      .get(`list.${BOOK}`)
      .get_messages()
      .map((message) => [message.name(), message]),
  );
  // The result type is asked for without evaluating, as an editor would do, and must be an answer
  // and not an exception.
  expect(group_by?.ret_ktype_id(by_tags)).toBe('list.null');
});

test('a text that looks like a reference stays a text on every way through a list', () => {
  // The text starts with the prefix that marks references in stored data, followed by the id of a
  // book that exists. An operator that took it for a reference would return the book or the bare
  // id.
  const typed = `${HYDRATE_STRING}emma`;
  given.typed = [[typed, 'b'], 'list.text'];
  // Each way compares, adds, removes, sorts or prints the text. The search for plain "emma" must
  // fail, which shows that the prefix has not been stripped from the item.
  const ways: Array<[(Operator | string)[], AuthorValue]> = [
    [[op('contains', typed)], true],
    [[op('contains', 'emma')], false],
    [[op('plus_element', typed)], [typed, 'b']],
    [[op('minus_element', typed)], ['b']],
    [[where(about(item(op('equals', typed))))], [typed]],
    [[where(about(item(op('not_equals', typed))))], ['b']],
    [[op('sorted', null, {}), 'last_element'], 'b'],
    [[op('contains_list', the('typed'))], true],
    [[op('format_text', null, { formatting_type: typed }), 'count'], 2],
    [[op('format_as_text', null, { content: item() })], `${typed}b`],
  ];
  for (const [operators, value] of ways) {
    expect(result(chain(the('typed'), ...operators))[0]).toEqual(value);
  }

  // Now the same text comes from fields of a thing, both a single one and a list, so reading from
  // the database is covered as well.
  db.add(BOOK, { typed: { title: typed, tags: [typed] } });
  const by_title = op('group_by', null, { groupings: { 0: { message: 'title' } } });
  const of_books: (Operator | string)[][] = [
    ['title'],
    ['tags'],
    [by_title, 'grouping0'],
    [where({ key: 'title', constraint_type: 'equals', value: typed }), 'title'],
  ];
  // The other books are in most of these answers too, so only the presence of the text is checked.
  for (const operators of of_books) {
    expect(result(chain(books(), ...operators))[0]).toContain(typed);
  }
});

test('what is compared with a number is counted no further than needed', () => {
  const keys: string[] = [];
  // Reports each key as absent and notes the keys under which answers are stored. The keys reveal
  // which question was really asked.
  const frozen_state: FrozenState = {
    has_key: () => false,
    get: () => null,
    set: (key) => void keys.push(key),
    trust() {},
    is_trusted: () => false,
  };
  // The numbers 0 to 999, so the full count is 1000.
  given.many = [Array.from({ length: 1000 }, (_, index) => index), 'list.number'];
  const compared = (name: string, arg: number) =>
    result(chain(the('many'), 'count', op(name, arg)), { frozen_state })[0];
  expect(compared('greater_than', 5)).toBe(true);
  // The key holds the operand and the comparison, which shows that the count was made with its
  // limit already known.
  expect(keys[0]).toContain('_5_greater_than_');
  // Tried right at the boundary, where a count that stops one item early would give itself away:
  // 1000 is not less than 1000, is equal to it, and differs from 999.
  expect([
    compared('less_than', 1000),
    compared('equals', 1000),
    compared('not_equals', 999),
  ]).toEqual([false, true, true]);
});

test('what is collected item by item is one literal list', () => {
  given.state = [[], 'list.number'];
  // Rounds 0 to 39 add new numbers. Rounds 40 to 49 give 0 to 9 again, which are already in the
  // list, so 40 items remain.
  for (let index = 0; index < 50; index++) {
    const stored = shrink_object(chain(the('state'), op('plus_element', index % 40)));
    // Each answer becomes the source of the next round, as when a custom state has an item added
    // to itself.
    given.state = [evaluate(stored, {})[0], 'list.number'];
  }
  // The query must be a single flat record of data; additions nested inside each other would grow
  // with each round.
  expect(given.state[0].query).toEqual({
    t: 'Static',
    ktype_id: 'number',
    data: Array.from({ length: 40 }, (_, index) => index),
  });
});

test('what only claims a length is no list from code', () => {
  const { JS_to_kestro } = ktypes.get('list.text').plugin;
  expect(JS_to_kestro?.(new Set(['a', 'b'])).all()).toEqual(['a', 'b']);
  // A length without an iterator cannot be spread, so this fails at once and a billion empty items
  // are not created.
  expect(() => JS_to_kestro?.({ length: 1e9 })).toThrow(TypeError);
});
