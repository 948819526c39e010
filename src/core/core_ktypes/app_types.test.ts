/*
 * Tests how things, users, options and element states answer operators, and how the type objects
 * and the helpers for slugs, ids and sorting behave. Before each test a world is opened from the
 * example app with two extra types, and one book is put into its memory database; tests add
 * further rows themselves. Operators are mostly asked through stored expressions that go through
 * shrink_object and evaluate, so these tests cover that path along with the types.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { definition } from '../../../example/app/definition';
import { type Stored, value } from '../../../example/app/stored_forms';
import type { MemoryDB } from '../../../test/memory_db';
import { open_view, open_world } from '../../../test/world';

// Vitest runs a hoisted call before the imports, so modules that look at these globals while they
// load already find them.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import { HYDRATE_STRING } from '@/constants/hydration';
import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate } from '@/lang/evaluation/evaluator';
import { shrink_object } from '@/lang/json/shrinks';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import { base } from '@/runtime_versions/base';
import { get_safe_id, sort_attributes_fn, sort_types_fn } from './providers/option_utilities';
import { bad_slug_formatting_message, is_slug_valid } from './utilities/slug_utilities';

const ID = '1700000000000x000000000000000001';
const GENRE = 'option.genre';
let db: MemoryDB;

beforeEach(() => {
  // The awkward names are deliberate test data: constructor is also a member that plain objects
  // inherit, equals is also an operator of all things, and goods_custom_gone points to a type that
  // is marked as deleted.
  const user_types = {
    ...definition.user_types,
    shop: {
      display: 'Shop',
      fields: {
        constructor: { display: 'builder', value: 'text' },
        equals: { display: 'alike', value: 'text' },
        owner_user: { display: 'owner', value: 'user' },
        stock_list_custom_book: { display: 'stock', value: 'list.custom.book' },
        goods_custom_gone: { display: 'goods', value: 'custom.gone' },
      },
    },
    gone: { display: 'Goods', deleted: true, fields: {} },
  };
  // The cast is needed because the two added types are not part of the example definition's own
  // type.
  open_world({
    app: { ...definition, user_types } as typeof definition,
    lib: { rv: () => base, appname: () => 'test-app', app_version: () => 'test' },
  });
  db = or_throw().db_instance() as unknown as MemoryDB;
  // The book is its own sequel, which gives the export test its circle.
  db.add('custom.book', {
    [ID]: {
      title_text: 'Emma',
      Slug: 'emma',
      finished_boolean: false,
      sequel_custom_book: HYDRATE_STRING + ID,
    },
  });
});

/** The thing, then the operators. */
function ask(id: string | null, ktype_id: string, ...operators: Stored[]): AuthorValue {
  // A null id stays null instead of becoming a reference, so the same operators can be asked of no
  // thing at all.
  const val = id && HYDRATE_STRING + id;
  const stored = value('Dehydrated', { val, value_id: ktype_id }, ...operators);
  const [answer] = evaluate(shrink_object(stored), {});
  // An answer with an all method is a list and is turned into the ids of its things, so that the
  // tests can compare plain arrays; other answers pass unchanged.
  return typeof answer?.all === 'function'
    ? answer.all().map((one: AuthorValue) => one._id())
    : answer;
}
const thing = (id: string) =>
  value('Dehydrated', { val: HYDRATE_STRING + id, value_id: 'custom.book' });

// Each row holds an operator, the answer for the book, the answer for no thing and, if needed, the
// argument. Equals with a null argument, for instance, is false for the book and true for none.
test.each<[string, AuthorValue, AuthorValue, Stored?]>([
  ['title_text', 'Emma', ''],
  ['_id', ID, ''],
  ['Slug', 'emma', ''],
  ['lost', null, null],
  ['is_empty', false, true],
  ['is_not_empty', true, false],
  ['equals', true, false, { args: thing(ID) }],
  ['not_equals', false, true, { args: thing(ID) }],
  ['equals', false, true, { args: null }],
  ['convert_to_list', [ID], []],
  ['slug_can_be', true, null, { args: 'emma' }],
  ['slug_cannot_be', true, null, { args: 'Not a slug' }],
])('%s of a book is %j, of none %j', (name, of_book, of_none, given = {}) => {
  // Both answers are compared at once, in the order of the ids: first the book, then null.
  const answers = [ID, null].map((id) => ask(id, 'custom.book', { name, ...given }));
  expect(answers).toEqual([of_book, of_none]);
});

test('the operators of a type are its fields among those of all things', () => {
  const { plugin } = ktypes.get('custom.shop');
  // The name equals stands here once although the shop has a field with that key. The shop's own
  // fields follow the order of their captions: builder, goods, owner, stock.
  expect(plugin.get_message_names()).toEqual([
    ...['equals', 'not_equals', 'constructor', 'goods_custom_gone', 'owner_user'],
    ...['stock_list_custom_book', 'Created By', 'Slug', 'Created Date', 'Modified Date', '_id'],
    ...['id_link', 'is_empty', 'is_not_empty', 'slug_can_be', 'slug_cannot_be', 'convert_to_list'],
  ]);
  const words = (name: string) => ktypes.get('custom.shop').get_message(name).description();
  // The operator wins over the field of the same key, so equals reads " is " and not "'s alike".
  // Unknown names give a placeholder text instead of throwing.
  expect(['constructor', 'equals', 'goods_custom_gone', 'lost'].map(words)).toEqual([
    "'s builder",
    ' is ',
    "'s goods (deleted)",
    '[missing: lost]',
  ]);
  expect(ktypes.get('custom.nosuch').display()).toBe('[missing type: nosuch]');
  // The type gone is absent because it is marked as deleted, though a field of the shop still
  // refers to it.
  const listed = ktypes.list('custom').map((type) => type.id());
  expect(listed).toEqual(['custom.book', 'custom.shop', 'custom.static.device']);
});

test('plugin code is told of things by their ids, and of nothing that is empty', () => {
  db.add('custom.shop', {
    s: {
      owner_user: `${HYDRATE_STRING}ann`,
      stock_list_custom_book: [HYDRATE_STRING + ID],
      constructor: 'Al',
    },
  });
  db.add('user', { ann: {} });
  // References lose their hydration prefix, both alone and in a list. The row has no value for
  // equals and goods_custom_gone, and toEqual accepts them either absent or undefined.
  expect(ktypes.get('custom.shop').get_JS_object(db.get('s'))).toEqual({
    _id: 's',
    _type: 'custom.shop',
    constructor: 'Al',
    owner_user: 'ann',
    stock_list_custom_book: [ID],
  });
  expect(ktypes.get('custom.shop').JS_to_kestro('s')._id()).toBe('s');
});

test('each row of an export shows its primary fields, and a circle of them once', () => {
  const { export_to_string } = ktypes.get('custom.book').plugin;
  const rows = (field: string) => {
    const options = { custom_use_primary_field: true, get_primary_field: () => field };
    // The export runs twice on the same book, so a record of visited things that outlived the
    // first run would show up as a different second answer.
    return [1, 2].map(() => export_to_string?.(db.get(ID), options));
  };
  expect(rows('title_text')).toEqual(['Emma', 'Emma']);
  const circle =
    '(Circular reference between primary fields for Book and Book. Change primary fields)';
  // The primary field leads from the book straight back to itself, which is why the message names
  // Book twice.
  expect(rows('sequel_custom_book')).toEqual([circle, circle]);
});

// The first slug is one character over the limit of 250. The last one shows that a hyphen and a
// number at the end are fine, while a whole id there is not.
test.each([
  ['a'.repeat(251), 'more than 250'],
  [`emma-${ID}`, "can't end with"],
  ['Emma Woodhouse', 'only lowercase'],
  ['emma-2', null],
])('the slug %s', (slug, complaint) => {
  // For a null complaint this expects null itself, so undefined would fail the test.
  expect(bad_slug_formatting_message(slug)).toEqual(
    complaint && expect.stringContaining(complaint),
  );
});

test('a slug names one thing of its type', () => {
  const valid = (slug: string, of?: string) =>
    is_slug_valid('test-app', 'test', 'custom.book', slug, of && db.get(of));
  // The slug emma is refused in general because the book holds it, but accepted when that same
  // book is passed as the one that asks.
  expect([valid('emma'), valid('emma', ID), valid('persuasion'), valid('')]).toEqual([
    false,
    true,
    true,
    true,
  ]);
});

test('users answer for their account, and visitors have none', () => {
  const email = { email: 'ann@example.com', email_confirmed: 'true' };
  // The confirmation is stored as the text 'true', while the operator is expected to answer with a
  // boolean.
  db.add('user', {
    ann: { authentication: { email, '2fa': { uses_2fa: true } }, user_signed_up: true },
  });
  const names = [
    'email',
    'logged_in',
    'email_confirmed',
    'uses_pw',
    'uses_2fa',
    'is_using_cookies',
  ];
  const answers = (id: string | null) => names.map((name) => ask(id, 'user', { name }));
  expect(answers('ann')).toEqual(['ann@example.com', true, true, true, false, true]);
  // An id without a row differs from no user at all: asked for logged_in, the first answers false
  // and the second null.
  expect(answers('no_user')).toEqual(['', false, false, false, null, false]);
  expect(answers(null)).toEqual(['', null, null, null, null, null]);
  const offered = ktypes.get('user').plugin.get_message_names();
  expect(offered).toContain('Created Date');
  // Users leave out this operator, which the shop's list above does contain.
  expect(offered).not.toContain('Created By');
});

test('an option tells its attributes, and a text becomes the option that it names', () => {
  const option = (name: string) =>
    evaluate(
      shrink_object(
        value('OneOptionValue', { option_set: GENRE, option_value: 'novel' }, { name }),
      ),
      {},
    )[0];
  expect([option('display'), option('cloth_text'), option('lost')]).toEqual([
    'Novel',
    '#6A2C55',
    null,
  ]);
  expect(option('examples_list_text').all()).toEqual(['Emma', 'Middlemarch']);
  const type = ktypes.get(GENRE);
  // Casting keeps an id, brings "Light Blue" into the form of an id, and gives null for a number.
  expect([type.cast('novel'), type.cast('Light Blue'), type.cast(5)]).toEqual([
    'novel',
    'light_blue',
    null,
  ]);
  // Here people's words are matched with an option's display text, so "Essay" finds essay and
  // "Map" finds nothing. Plugin code gets the display text, not the id.
  expect([type.from_human('Essay'), type.from_human('Map'), type.get_JS_object('essay')]).toEqual([
    'essay',
    null,
    'Essay',
  ]);
  // A deleted option and an id that the set does not know have different texts, so the two cases
  // can be told apart.
  const deleted = ktypes.get('option.state').debugging_display('lent');
  expect(deleted).toBe('(Deleted Option with ID: "lent")');
  expect(type.debugging_display('map')).toMatch(/^\(Option with invalid id "map" for option set "/);
  expect(ktypes.list('option').map((one) => one.id())).toContain(GENRE);
});

test('ids made from texts are free', () => {
  // Both red and red0 are taken, so "Red" has to count on to red1.
  const taken = { exists: (id: string) => id === 'red' || id === 'red0', reserved: ['null'] };
  const ids = ['Red', 'Light Blue', '2024', 'Type', 'constructor', 'null', '🙂'];
  // A text that starts with a digit gets an underscore, and names such as type and constructor get
  // a number although the test does not reserve them. The emoji takes two UTF-16 units and ends as
  // two underscores.
  expect(ids.map((text) => get_safe_id(text, taken))).toEqual([
    ...['red1', 'light_blue', '2024_', 'type0', 'constructor0', 'null0', '__'],
  ]);
});

test('types and attributes are sorted by their names, in any case', () => {
  // A plain sort by character codes would put "Banana" first, since capitals come before small
  // letters. The name apple stands twice to test a tie.
  const named = ['Banana', 'apple', 'apple'].map((display) => ({ display: () => display }));
  for (const order of [sort_attributes_fn, sort_types_fn]) {
    const sorted = [...named].sort(order as never).map((one) => one.display());
    expect(sorted).toEqual(['apple', 'apple', 'Banana']);
    // Equal names must compare as 0, or the order of two such entries would depend on which one is
    // passed first.
    expect(order(named[1] as never, named[2] as never)).toBe(0);
  }
});

test("an element's own states hold what they were set to, and start with their defaults", () => {
  // One state has a default and one has none; the second is also named like a member that plain
  // objects inherit, which must not be read in its place.
  const custom_states = {
    open_boolean: { display: 'open', value: 'boolean', default_val: true },
    constructor: { display: 'builder', value: 'text' },
  };
  const [group] = open_view({ group: { custom_states } }).children as [ElementInstance];
  // The group is passed as the element of the context, from which GetElement has to find it by its
  // id.
  const read = (name: string) =>
    evaluate(shrink_object(value('GetElement', { element_id: 'group' }, { name })), {
      element: group,
    })[0];
  expect([read('custom.open_boolean'), read('custom.constructor'), read('isnt_visible')]).toEqual([
    true,
    '',
    false,
  ]);
  // Setting false must count as a value: falling back to the default for falsy values would give
  // true again.
  group.state('custom.open_boolean', false);
  expect(read('custom.open_boolean')).toBe(false);
  // An unknown element type still gives a type object, just one without operators.
  expect(ktypes.get('element.nosuch').plugin.get_message_names()).toEqual([]);
});
