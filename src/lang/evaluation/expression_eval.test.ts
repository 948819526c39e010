/*
 * Runs stored expressions through evaluate, evaluate_properties, reduce and the partial evaluator,
 * and compares the value and type id that come out. The world of small sources and the probe type
 * are set up once, while the recorded calls of `read` and `log` are cleared before each test, so
 * that counts belong to one test. Helpers build the stored form: a head such as `search()`, with
 * operators linked behind it through '%n'. Later tests put a frozen state, a loading key or an
 * injected item into the context and check which values are kept, held back or left open.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import { open_world, source } from '../../../test/world';

// Hoisted above the imports, so that `window` is there already while the imported modules load.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));

import { NV_MARKER } from '@/constants/hydration';
import { plugins } from '@/core/core_ktypes/registry';
import { build_simple } from '@/core/core_ktypes/utilities/build_simple';
import type { EvalContext, FrozenState } from '@/lang/contracts/context';
import type { AuthorValue } from '@/lang/contracts/values';
import { RuntimeJSON } from '@/lang/json';
import { new_expression } from '@/lang/nodes';
import { Watcher } from '@/u/shared/async/autorun';
import { MakeKey, throw_not_ready } from '@/u/shared/async/k_async';
import {
  evaluate,
  evaluate_properties,
  make_partial_expression_evaluator,
  reduce,
} from './expression_eval';

/**
 * Hoisted as well, since the mock factory below runs before the ordinary constants of this module
 * are set.
 */
const log = vi.hoisted(() => ({ info: vi.fn(), warn: vi.fn() }));
vi.mock('@/logger', async (original) => ({ ...(await original<object>()), ...log }));

// One operator with a property, and one whose value only a client can know.
const probe = build_simple('probe', {
  display: () => 'probe',
  cast: String,
  messages: {
    repeat: {
      description: '',
      ret_ktype: 'text',
      field_names: { count: { default: 2 } },
      // With `count` left out the default of 2 applies, so 'ab' becomes 'abab'.
      fn: (value, _arg, { count }) => value.repeat(count),
    },
    seen_by_client: { description: '', ret_ktype: 'text', is_client_state: true, fn: () => 'none' },
  },
});

/**
 * A context in which the injected value is the given item. Other datasources of the context are
 * kept, but an item that it already had is replaced.
 */
const of_item = (item: AuthorValue, ktype_id: string, context: EvalContext = {}): EvalContext => ({
  ...context,
  datasources: {
    ...context.datasources,
    injected_value: () => item,
    injected_value_ktype: () => ktype_id,
  },
});

/**
 * Its call count tells how often the source was really computed rather than taken from the frozen
 * state.
 */
const read = vi.fn(() => 'searched');
const sources: Record<string, DatasourcePlugin> = {
  Search: source('text', read, {
    field_names: { type_to_find: { default: 'user' } },
    // With the default this gives 'Search_user', the key under which a run freezes the value.
    get_unique_string: ({ type_to_find }) => `Search_${type_to_find}`,
  }),
  Loading: source(
    'text',
    (_, { loading }) => {
      if (loading.is_turned()) return 'loaded';
      return throw_not_ready(loading);
    },
    { get_unique_string: () => 'Loading' },
  ),
  Failing: source('text', () => {
    // Reading this source shows up as an error, so a test can tell whether a branch was evaluated.
    throw new Error('still loading');
  }),
  Invalid: source('text', () => ({ [NV_MARKER]: true }), { get_unique_string: () => 'invalid' }),
  Probe: source('probe', () => 'ab'),
  Limited: source('text', ({ text, count }) => `${text} ${count}`, {
    field_names: { text: {}, count: { default: 10 } },
  }),
  // As an operator does that goes through a list.
  EachLetter: source(
    'text',
    ({ text }, { datasources, ...context }) =>
      ['a', 'b'].map((letter) => text(of_item(letter, 'text', { datasources, ...context }))).join(),
    { field_names: { text: { prop_type: 'THUNK' } } },
  ),
  Loose: source('text', () => 5),
};
beforeAll(() => {
  plugins.add('probe', probe);
  open_world({ sources });
});
// Forgets the recorded calls only; `read` goes on returning 'searched'.
beforeEach(() => vi.clearAllMocks());

/**
 * The argument is compared with undefined, so that false, 0 and null are stored as arguments too,
 * while a falsy `next` ends the chain.
 */
const op = (name: string, arg?: AuthorValue, next?: AuthorValue) => ({
  '%x': 'Message',
  '%nm': name,
  ...(arg !== undefined && { '%a': arg }),
  ...(next && { '%n': next }),
});
const search = (next?: AuthorValue) => ({ '%x': 'Search', ...(next && { '%n': next }) });
/** A literal at the head of a chain. */
const value = (val: AuthorValue, value_id: string, next?: AuthorValue) => ({
  '%x': 'Dehydrated',
  '%p': { val, value_id },
  ...(next && { '%n': next }),
});
/**
 * Entries are stored as an object keyed by position: two of them give the keys 0 and 1.
 */
const text_of = (...entries: AuthorValue[]) => ({
  '%x': 'TextExpression',
  '%e': Object.fromEntries(entries.entries()),
});

// Each row holds a title, the stored form and the expected value with its type id. 0 and false
// must come out as they are, not as missing. In the text row null adds nothing and the false of
// `is_empty` reads "no", which gives 'a 3no b'. After an unknown operator the rest of the chain is
// not applied: the result is null, not '!'.
test.each<[string, AuthorValue, AuthorValue[]]>([
  ['nothing', undefined, ['default', 'null']],
  ['an empty expression', { '%x': 'Empty' }, ['default', 'null']],
  ['a text', 'abc', ['abc', 'text']],
  ['a number', 0, [0, 'number']],
  ['a yes/no value', false, [false, 'sys.bool']],
  ['an object', { '%v': 1, '%%v': { a: 'b' } }, [{ value: 1, '%v': { a: 'b' } }]],
  ['a key that objects inherit', JSON.parse('{"__proto__": 1}'), [JSON.parse('{"__proto__": 1}')]],
  ['a list of the database', { _class: 'ListWrapper', q: 1 }, [{ _class: 'ListWrapper', q: 1 }]],
  [
    'a fixed address',
    { '%x': 'GeoAddress', val: { lat: 1, lng: 2 } },
    [{ lat: 1, lng: 2 }, 'geographic_address'],
  ],
  ['a broken address', { '%x': 'GeoAddress', val: 5 }, [null, 'geographic_address']],
  ['a source', search(), ['searched', 'text']],
  ['operators after it', search(op('append', '!', op('is_empty'))), [false, 'sys.bool']],
  ['an operator with a property left out', { '%x': 'Probe', '%n': op('repeat') }, ['abab', 'text']],
  [
    'a text with values in it',
    text_of('a ', 3, null, search(op('is_empty')), ' b'),
    ['a 3no b', 'text'],
  ],
  ['an unknown operator', search(op('shout', 'x', op('append', '!'))), [null, 'null']],
  ['an operator that objects inherit', search(op('constructor')), [null, 'null']],
  ['an unknown source', { '%x': 'Gone', '%n': op('append', '!') }, [null, 'null']],
  ['a source without a name', { '%x': { '%x': 1 }, '%p': 7, '%n': 7 }, [7, 'number']],
  ['an operator without anything', { '%x': 'Message' }, [null, 'null']],
])('%s', (_, stored, result) => {
  // The default is passed in every row, yet only nothing and an empty expression may yield it; a
  // broken or unknown expression gives null instead.
  expect(evaluate(stored, {}, null, 'default')).toEqual(result);
});

test('the second side of "and" and "or" is read only where it can matter', () => {
  const logic = (first: boolean, name: string) =>
    evaluate(value(first, 'sys.bool', op(name, { '%x': 'Failing' })), {});
  // False settles "and", and true settles "or", so the failing source must stay unread in both.
  expect(logic(false, 'and_')).toEqual([false, 'sys.bool']);
  expect(logic(true, 'or_')).toEqual([true, 'sys.bool']);
  // After true the second side decides, so it is read and its error comes through.
  expect(() => logic(true, 'and_')).toThrow('still loading');
  // An operator that turns out not to exist has had its argument evaluated.
  expect(() => evaluate(search(op('shout', { '%x': 'Failing' })), {})).toThrow('still loading');
});

test('a source whose values are of another type than it says is reported', () => {
  expect(evaluate({ '%x': 'Loose' }, {})).toEqual(['5', 'text']);
  // The first warning of this test; the calls of earlier ones have been cleared.
  const [message, { cast }] = log.warn.mock.calls[0] as [string, AuthorValue];
  expect(message).toBe('cast resulted in change');
  expect(cast).toMatchObject({ before: 5, before_constructor: 'Number', after: '5' });
});

test('chains of any length have a value; what is nested without end is an error', () => {
  let chain: AuthorValue;
  let nested: AuthorValue = 'x';
  let text: AuthorValue = 'x';
  // Three shapes grow together: `chain` gets longer through '%n', `nested` puts each expression
  // into the argument of the next, and `text` puts each text inside another.
  for (let count = 0; count < 5000; count++) {
    chain = op('append', '!', chain);
    nested = search(op('append', nested));
    text = text_of(text);
  }
  // The 8 letters of 'searched' and 5000 exclamation marks: length does not count as nesting.
  expect(evaluate(search(chain), {})[0]).toHaveLength('searched'.length + 5000);
  for (const deep of [nested, text]) {
    expect(() => evaluate(deep, {})).toThrow('Expression is nested too deep');
  }
  // Runs after two evaluations that broke off deep inside, so a depth count left standing by them
  // would show here.
  expect(evaluate(text_of(text_of('still works')), {})).toEqual(['still works', 'text']);
});

test('a property is evaluated when its field says so', () => {
  const on_property_evaluation = vi.fn();
  const context: EvalContext = { on_property_evaluation };
  const inner = of_item('inner', 'text');
  const injected = { '%x': 'InjectedValue' };
  // The four fields cover a plain value, a thunk, a skipped field and a default. `constructor` is
  // also a name that objects inherit, so the default must win over the inherited function.
  const values = evaluate_properties({ '%v': 1, per_item: injected, '%c': 'x' }, context, {
    value: {},
    per_item: { prop_type: 'THUNK', default: 7 },
    condition: { prop_type: 'SKIP' },
    constructor: { default: 'none' },
  });
  expect(values).toEqual({ value: 1, per_item: expect.any(Function), constructor: 'none' });
  // Without an argument the thunk uses the original context, which has no item and gives null;
  // with `inner` it sees that item.
  expect([values.per_item(), values.per_item(inner)]).toEqual([null, 'inner']);
  // Calling the thunk twice has reported nothing, while a property filled from its default is
  // reported like a stored one.
  expect(on_property_evaluation.mock.calls).toEqual([
    ['value', 1],
    ['constructor', 'none'],
  ]);
  // With 'DETECT' no fields are given, and the names come from the stored properties themselves.
  expect(evaluate_properties({ '%v': 1, more: 'x' }, {}, 'DETECT')).toEqual({
    value: 1,
    more: 'x',
  });
});

/**
 * A frozen state in memory. Having a key and trusting it are separate, so a test can supply a
 * value that was never computed in the run.
 */
class Frozen implements FrozenState {
  values = new Map<string, AuthorValue>();
  trusted = new Set<string>();
  has_key = (key: string) => this.values.has(key);
  get = (key: string) => this.values.get(key);
  set = (key: string, value: AuthorValue) => void this.values.set(key, value);
  trust = (key: string) => void this.trusted.add(key);
  is_trusted = (key: string) => this.trusted.has(key);
}

test('a workflow run computes each value once, and what it was told from outside again', () => {
  const frozen_state = new Frozen();
  // Set without `trust`, as a value supplied from outside.
  frozen_state.set('Search_user', 'supplied');
  const evaluate_twice = (stored: AuthorValue, context: EvalContext = { frozen_state }) =>
    [0, 1].map(() => evaluate(stored, context)[0]);

  expect(evaluate_twice(search())).toEqual(['searched', 'searched']);
  // The first pass recomputes the untrusted value, then stores and trusts it; the second pass
  // takes it from the state.
  expect(read).toHaveBeenCalledTimes(1);
  expect(log.info.mock.calls).toEqual([['re-checking supplied frozen state']]);

  const key = 'Message_"ab"_seen_by_client_null_{}__probe';
  // Not trusted either, but the operator is marked `is_client_state`, so the supplied value is
  // used and its own 'none' never appears.
  frozen_state.set(key, 'as the client saw it');
  expect(evaluate_twice({ '%x': 'Probe', '%n': op('seen_by_client') })).toEqual(
    Array(2).fill('as the client saw it'),
  );

  const stream_client = { stateIsStream: (streamed: string) => streamed === 'Search_user' };
  evaluate_twice(search(), { frozen_state, stream_client });
  // A streamed key bypasses the frozen state, although the value is trusted by now: one read from
  // before plus two new ones.
  expect(read).toHaveBeenCalledTimes(3);

  expect(evaluate_twice({ '%x': 'Invalid' })).toEqual([undefined, undefined]);
  // The value comes out as undefined, yet its key counts as computed, which is why the state is
  // asked for the key and not for a value.
  expect(frozen_state.is_trusted('invalid')).toBe(true);
});

test('what is computed while something is loading is not kept for the run', () => {
  const frozen_state = new Frozen();
  const key = MakeKey(null, 'data');
  const source_state = { '%x': 'Loading', '%n': op('append', '!') };
  // The watcher makes the evaluation run again once the key has turned.
  const watcher = Watcher(() => evaluate(source_state, { frozen_state, loading: key })[0]);
  expect(watcher.get_current()[0]).toBe(false);
  // Neither the source nor the operator behind it may leave a value, or the run would keep a
  // result made from missing data.
  expect(frozen_state.values).toEqual(new Map());
  key.turn();
  expect(watcher.get_current()).toEqual([true, 'loaded!']);
  // The source is frozen before the operator that builds on it, and the map keeps that order.
  expect([...frozen_state.values.values()]).toEqual(['loaded', 'loaded!']);
});

test('a debugger sees the value of a chain up to any of its operators', () => {
  const chain = new RuntimeJSON(
    search(op('append', '!', op('is_empty'))),
    null,
    null,
    null,
    '',
    '',
  );
  const context: EvalContext = {};
  const evaluate_up_to = make_partial_expression_evaluator(context);
  // The paths lead to the head, the first operator and the second one; each evaluation starts
  // again at the head.
  const results = ['', '%n', '%n.%n'].map((path) =>
    evaluate_up_to(new_expression(chain.by_path(path), { id: () => 'owner' })),
  );
  expect(results).toEqual([
    ['searched', 'text'],
    ['searched!', 'text'],
    [false, 'sys.bool'],
  ]);
  // The flag is set on the caller's own context during each step and must be taken back
  // afterwards.
  expect(context.is_in_partial).toBe(false);
});

const injected = { '%x': 'InjectedValue' };
const constant = (val: AuthorValue, value_id: string) => value(val, value_id);

// What does not depend on the item becomes a literal with its type id; the rest keeps its stored
// form. "And" with yes and "or" with 1 leave just the item, while "and" with no and "or" with yes
// settle the result without it.
test.each<[string, AuthorValue, AuthorValue]>([
  ['a literal', 'abc', constant('abc', 'text')],
  ['what no item changes', search(op('append', '!')), constant('searched!', 'text')],
  ['an item', injected, injected],
  [
    'an operator on an item',
    { ...injected, '%n': op('equals', search(), op('append', 1)) },
    {
      ...injected,
      '%n': op('equals', constant('searched', 'text'), op('append', constant(1, 'number'))),
    },
  ],
  [
    'an item as an argument',
    search(op('append', injected)),
    { ...constant('searched', 'text'), '%n': op('append', injected) },
  ],
  ['an item and yes', { ...injected, '%n': op('and_', true) }, injected],
  ['an item and no', { ...injected, '%n': op('and_', false) }, constant(false, 'sys.bool')],
  ['an item or yes', { ...injected, '%n': op('or_', true) }, constant(true, 'sys.bool')],
  ['an item or 1', { ...injected, '%n': op('or_', 1) }, injected],
  [
    'a source with an item',
    { '%x': 'Search', '%p': { '%t5': injected }, '%n': op('is_empty') },
    { '%x': 'Search', '%p': { '%t5': injected }, '%n': op('is_empty') },
  ],
  [
    'a text with an item',
    text_of('a ', injected),
    { '%x': 'TextExpression', '%e': [constant('a ', 'text'), injected] },
  ],
  [
    'an object with an item',
    { '%v': injected, a: 1 },
    { '%v': injected, a: constant(1, 'number') },
  ],
])('%s, reduced', (_, stored, reduced) => {
  expect(reduce(stored, {})).toEqual(reduced);
});

test('what hangs on an item is worked out once, however deep it lies', () => {
  let stored: AuthorValue = injected;
  // If each level evaluated the one inside it twice, 100 levels would take 2^100 evaluations and
  // the test would never end.
  for (let level = 0; level < 100; level++) stored = { '%x': 'Search', '%p': { '%t5': stored } };
  expect(reduce(stored, {})).toEqual(stored);
});

// In the first row 'x' is followed by 'a' and 'b' and put in capitals: 'XAB'. An emptied `count`
// must still fall back to 10 after reducing. The last row's thunk brings its own items, so 'a' and
// 'b' replace 'x'.
test.each<[string, AuthorValue, string]>([
  [
    'operators',
    { ...injected, '%n': op('append', value('a', 'text', op('append', 'b')), op('to_uppercase')) },
    'XAB',
  ],
  ['a text', text_of('a ', injected, 3), 'a x3'],
  [
    'an emptied property',
    { '%x': 'Limited', '%p': { '%3': injected, count: { '%x': 'Empty' } } },
    'x 10',
  ],
  ['a list of its own', { '%x': 'EachLetter', '%p': { '%3': text_of(injected, '!') } }, 'a!,b!'],
])('a reduced expression, evaluated for an item, with %s', (_, stored, result) => {
  const of_x = of_item('x', 'text');
  // Reducing happens under another item, 'outer', which must not find its way into the result.
  expect(evaluate(reduce(stored, of_item('outer', 'text')), of_x)).toEqual([result, 'text']);
  // The unreduced expression has to agree, since reducing may save work but not change a value.
  expect(evaluate(stored, of_x)).toEqual([result, 'text']);
});

test('what no item changes can be had as its plain value', () => {
  // Without the third argument the same call gives a literal node around 'abc'.
  expect(reduce('abc', {}, true)).toBe('abc');
});
