/*
 * Exercises type lookup, matching and operators against a small registry set up once for all
 * tests. A made-up type, 'colour', serves as the base that the other definitions spread and alter.
 * The tests run in order on shared state: later ones replace 'thing', add a namespace and swap the
 * global lib, so a new test that depends on the first setup belongs before them.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { plugins, providers } from '@/core/core_ktypes/registry';
import { build_simple } from '@/core/core_ktypes/utilities/build_simple';
import { register_values } from '@/db/values/register_values';
import { set_global_lib } from '@/lib';
import * as logger from '@/logger';
import { lib_of } from '../../test/lib';
import { MemoryDB } from '../../test/memory_db';
import type { KtypePlugin } from './contracts/ktype';
import * as ktypes from './ktypes';
import { any, compound, list } from './ktypes';

const db = new MemoryDB();

beforeAll(() => {
  set_global_lib(lib_of({ db_instance: () => db }));
  register_values();
  const colour = build_simple('colour', {
    display: () => 'colour',
    runmode_display: (value) => `a ${value}`,
    export_to_string: null,
    // Lower case is the mark of a cast in these tests: a result in capitals has not been through
    // it.
    cast: (value) => (typeof value === 'string' ? value.toLowerCase() : null),
    equals: (a, b) => a === b,
    synonyms: ['shade'],
    storable: true,
    messages: {
      mixed_with: {
        description: ' mixed with ',
        ret_ktype: 'colour',
        arg_ktype: 'colour',
        // Capitals on purpose, so that evaluate and evaluate_without_cast give different results.
        fn: (value, arg) => `${value}-${arg}`.toUpperCase(),
      },
      pigment: { description: "'s Pigment", ret_ktype: 'colour', is_lookup: 'pigment_text' },
      code: {
        // A method and not an arrow function, since it reaches the spec through the message that
        // Message.description passes as `this`.
        description() {
          return `:code like ${this.spec?.fn?.call(this, 'RED', null, {}, {}, {})}`;
        },
        // The return type depends on the raw node: a truthy `short` gives 'colour', no node at all
        // gives 'null'.
        ret_ktype: (raw) => (raw?.short ? 'colour' : 'null'),
        fn(value) {
          return value ?? this.ret_ktype_null();
        },
      },
    },
  });
  plugins.add('colour', colour);
  // Has to be registered: an operator that is not found returns this type, and looking it up would
  // throw otherwise.
  plugins.add('null', { ...colour, cast: (value) => value, storable: false });
  // A definition may be a function that makes the plugin. `dont_list` sits on the function itself,
  // so listing can skip the type without calling it.
  const thing = Object.assign(
    (): KtypePlugin => ({ ...colour, name: 'thing', bindable: true, synonyms: undefined }),
    { dont_list: true },
  );
  plugins.add('thing', thing);
  // The same name serves as a simple type and as a namespace; the dot in an id decides which
  // registry is asked.
  plugins.add('sys', colour);
  providers.add('sys', {
    get: (rest) => (rest === 'bool' ? { ...colour, cast: (value) => !!value } : undefined),
    list: () => ['bool'],
    display: () => 'sys',
  });
  providers.add('list', {
    // Synonyms are cleared because the spread would otherwise make every list answer to 'shade'.
    get: (rest) => ({
      ...colour,
      is_list: true,
      // Resolved on demand, one level per call: 'list.list.colour' leads to 'list.colour' and then
      // to 'colour'.
      inner: () => ktypes.get(rest),
      synonyms: undefined,
    }),
    list: () => undefined,
    display: () => 'list',
  });
});

test('ids resolve to simple types, built types and the types of a namespace', () => {
  const colour = ktypes.get('colour');
  expect(ktypes.get(colour)).toBe(colour);
  expect(ktypes.get('thing').plugin.name).toBe('thing');
  expect(ktypes.get('sys.bool').id()).toBe('sys.bool');
  expect(ktypes.get('list.list.colour').inner()?.inner()?.id()).toBe('colour');
  // An empty id and a name unknown to a registered namespace both give a missing type, not an
  // error.
  for (const id of [undefined, null, '', 'sys.nothing']) {
    const type = ktypes.get(id);
    expect(type.is_missing()).toBe(true);
    expect(type.id()).toBe(id ?? '');
    expect(type.custom_type()).toBeNull();
    expect(type.cast('kept')).toBe('kept');
  }
});

// These do throw: no simple type or namespace has the name. '.colour' asks for a namespace with an
// empty name.
test.each(['constructor', 'colours', 'nowhere.colour', '.colour'])(
  '%s was registered by nobody',
  (id) => expect(() => ktypes.get(id)).toThrow(/^could not find plugin/),
);

test('lists name what their owner wants listed', () => {
  // 'thing' is absent because of `dont_list`.
  expect(list().map((type) => type.id())).toEqual(['colour', 'null', 'sys']);
  expect(list('sys').map((type) => type.id())).toEqual(['sys.bool']);
  // This provider's list returns undefined, which counts as empty.
  expect(list('list')).toEqual([]);
});

test('a type matches its id, its synonyms and patterns', () => {
  const colour = ktypes.get('colour');
  expect(
    ['colour', 'shade', ktypes.get('colour'), any, 'thing', compound].map((p) => colour.matches(p)),
  ).toEqual([true, true, true, true, false, false]);
  expect(ktypes.get('thing').matches(compound)).toBe(true);
  // One 'list.' is taken off each side, and 'colour' then answers to its synonym 'shade'.
  expect(ktypes.get('list.colour').matches('list.shade')).toBe(true);
  expect(ktypes.get('list.colour').matches('list.thing')).toBe(false);
});

test('operators compute, cast, read stored fields or are not found', () => {
  const colour = ktypes.get('colour');
  const mixed = colour.get_message('mixed_with');
  expect(mixed.evaluate('red', 'blue')).toBe('red-blue');
  expect(mixed.evaluate_without_cast('red', 'blue')).toBe('RED-BLUE');
  const pigment = colour.get_message('pigment');
  expect(pigment.description(null, true)).toBe('Pigment');
  // The text in `is_lookup` names the stored field, so 'pigment_text' is read, not 'pigment'; the
  // cast then lowers 'Iron'.
  expect(pigment.evaluate({ pigment_text: 'Iron' })).toBe('iron');
  expect(pigment.evaluate_without_cast(null)).toBeNull();
  const code = colour.get_message('code');
  expect(code.description()).toBe(':code like RED');
  expect([code.ret_ktype_id({ short: true }), code.ret_ktype_id()]).toEqual(['colour', 'null']);
  // A name that plain objects inherit must not pass for an operator.
  const unknown = colour.get_message('constructor');
  expect([unknown.is_not_found(), unknown.ret_ktype_id()]).toEqual([true, 'null']);
});

test('a simple type is completed from its spec', () => {
  const colour = ktypes.get('colour');
  // The spec names three operators; build_simple adds the two for lists.
  expect(colour.get_messages().map((message) => message.name())).toEqual([
    'mixed_with',
    'pigment',
    'code',
    'is_contained_by_list',
    'is_not_contained_by_list',
  ]);
  // The spec has no debugging display, yet the type answers with the words of its
  // `runmode_display`.
  expect([colour.has_export_to_string(), colour.debugging_display('red')]).toEqual([
    false,
    'a red',
  ]);
  expect(colour.get_kestro_null()).toBeNull();
});

test('a value is sought in a list of its own type, an array or nothing', () => {
  const is_in = ktypes.get('colour').get_message('is_contained_by_list');
  const is_not_in = ktypes.get('colour').get_message('is_not_contained_by_list');
  const lists = [
    db.static_list('colour', ['red', 'blue']),
    ['Green', null, 'RED'],
    db.static_list('thing', ['red']),
    ['blue'],
    null,
  ];
  // 'Red' is found as 'red' and as 'RED', so case doesn't count. A list of another type fails even
  // though it holds the same text.
  expect(lists.map((one) => is_in.evaluate('Red', one))).toEqual([true, true, false, false, false]);
  expect(lists.map((one) => is_not_in.evaluate('Red', one))).toEqual([
    false,
    false,
    true,
    true,
    true,
  ]);
});

test('a name registered twice is reported, and the later definition holds', () => {
  const warn = vi.spyOn(logger, 'warn');
  // A plain object now takes the place of the function, and `dont_list` goes with it.
  const later = { ...ktypes.get('thing').plugin, display: () => 'later' };
  plugins.add('thing', later);
  expect(ktypes.get('thing').display()).toBe('later');
  expect(warn).toHaveBeenCalledExactlyOnceWith('Adding duplicate ktype definition', {
    name: 'thing',
  });
});

test('a type is made once per app, one that is missing whenever it is asked for', () => {
  const plugin = ktypes.get('colour').plugin;
  const find = vi.fn((rest: string) => (rest === 'paint' ? plugin : undefined));
  providers.add('custom', { get: find, list: () => [], display: () => 'custom' });
  // Each call installs a new app object, and types are kept per app object.
  const open_app = () => {
    const app = {};
    set_global_lib(lib_of({ app: () => app, db_instance: () => db }));
  };
  open_app();
  const paint = ktypes.get('custom.paint');
  expect(ktypes.get('custom.paint').get_message('code')).toBe(paint.get_message('code'));
  expect([ktypes.get('custom.ink').is_missing(), ktypes.get('custom.ink').is_missing()]).toEqual([
    true,
    true,
  ]);
  // One call for 'paint', whose second lookup is answered from the kept type, and two for 'ink',
  // which is never kept.
  expect(find).toHaveBeenCalledTimes(3);
  open_app();
  expect(ktypes.get('custom.paint')).not.toBe(paint);
});
