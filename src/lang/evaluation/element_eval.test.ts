/*
 * Checks how a running app gets the value of a property and keeps it up to date: from the element,
 * its style, their states and the type's default. Each test stores a small element, shows it
 * inside its page and reads it as a drawing component would, or listens for changes. The sources
 * read shared boxes and a shared key, so a test changes a box or turns the key, waits for the
 * updates where watchers must run again, and compares what was told. Failures are collected on the
 * instance by a mock.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import { open_world, show_element, source } from '../../../test/world';

// Hoisting runs this before the imports, so that a module which looks for these globals while it
// loads finds them.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import type { ElementInstance } from '@/core/element_instance';
import { register_style_property } from '@/core/style_properties';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { autorun, Box, wait_for_updates } from '@/u/shared/async/autorun';
import { MakeKey, throw_not_ready } from '@/u/shared/async/k_async';
import { fontface_keys } from '@/webfonts';
import {
  eval_property_with_states,
  evaluate_property,
  on_property_change,
  pre_cache,
} from './element_eval';
import { get_font_face } from './element_props';

for (const name of ['color', 'font_face', 'font_family', 'font_weight', 'padding_top']) {
  register_style_property(name);
}

/**
 * Calling a box without an argument reads it and ties the running computation to it; calling it
 * with a value changes it and makes that computation run again.
 */
const visits = Box(0);
const is_member = Box<AuthorValue>(false);

/** By an instance the one whose text its source reads. */
const others = new Map<ElementInstance, ElementInstance>();

const sources: Record<string, DatasourcePlugin> = {
  Visits: source('number', () => visits()),
  IsMember: source('sys.bool', () => is_member()),
  Loading: source('text', () => {
    // The key is looked up at each evaluation, so the source sees the one that was made for the
    // present test.
    if (!key.is_turned()) throw_not_ready(key);
    return 'loaded';
  }),
  Own: source('text', (_, { element }) => evaluate_property(element, 'text')),
  Other: source('text', (_, { element }) => evaluate_property(others.get(element), 'text')),
  OwnVisibility: source('sys.bool', (_, { element }) => {
    // The flag is set while `is_visible` is evaluated, so this source fails exactly when
    // visibility is made to depend on itself.
    if (element.evaluating_visibility) throw new Error('asks whether it is visible');
    return true;
  }),
};
let key = MakeKey(null, 'text');

// The boxes and the key outlive a test. The key is replaced and not reset, since an earlier test
// may have turned it.
beforeEach(() => {
  visits(0);
  is_member.set(false);
  key = MakeKey(null, 'text');
});

/**
 * Without further steps `next.length` is 0, and spreading 0 adds nothing, so `read('Visits')` is
 * just `{ type: 'Visits' }`. A second step is nested inside the first.
 */
const read = (type: string, ...next: AuthorValue[]): AuthorValue => ({
  type,
  ...(next.length && { next: { ...next[0], ...(next[1] && { next: next[1] }) } }),
});
const operator = (name: string, args?: AuthorValue) => ({ type: 'Message', name, args });
/**
 * A stored value of this type counts as not set, so an emptied colour goes back to 'black', the
 * default.
 */
const empty = { type: 'Empty' };
const text_of = (...entries: AuthorValue[]) => ({ type: 'TextExpression', entries });
const when = (condition: AuthorValue, properties: AuthorValue) => ({ condition, properties });

/** Shows one element of a page of an app that has one style. */
function show(stored: AuthorValue, style?: AuthorValue, page_properties?: AuthorValue) {
  const elements = { e1: { id: 'e1', type: 'Text', ...stored } };
  const page = { id: 'p1', name: 'p', type: 'Page', properties: page_properties, elements };
  const app = open_world({
    sources,
    definitions: {
      'Element:Text': {
        display: 'Text',
        field_names: {
          text: { default: 'empty' },
          color: { default: 'black' },
          font_family: {},
          padding_top: { allow_overrides: true },
          tip: { allow_empty_condition: true, default: 'a tip' },
        },
      },
      'Element:Group': { field_names: { width: {} }, uses_css_responsive: true },
      'Element:Page': { field_names: {} },
    },
    app: { pages: { p1: page }, styles: { s1: { type: 'Text', ...style } } },
  });
  // The page is shown first because its instance is the parent of the element's. The error handler
  // is replaced, so that `errors_of` can list the property names and errors it was called with.
  const element = app.element('e1') as GenericElement;
  const instance = show_element(element, show_element(element.root() as GenericElement));
  vi.spyOn(instance, 'on_run_eval_error').mockReturnValue();
  return instance;
}
const errors_of = (instance: ElementInstance) => vi.mocked(instance.on_run_eval_error).mock.calls;

/** As a component does that draws the element. */
function draw(instance: ElementInstance, name: string): AuthorValue {
  // A read in run mode outside a computation is logged as an error, hence the short-lived one
  // here. What is still loading interrupts it before the assignment, and the value stays
  // undefined.
  let value: AuthorValue;
  autorun(() => {
    value = evaluate_property(instance, name);
  }).destroy();
  return value;
}
/**
 * Callbacks are told of a change when the pending updates have run, so tests wait for this before
 * they look at what was told.
 */
const settled = () => new Promise<void>((resolve) => wait_for_updates(resolve));

test('a property that can not change is read without a watcher', () => {
  const instance = show({ properties: { text: 'Hello' } });
  const names = ['text', 'color', 'tip', 'nothing', 'text'];
  // The second 'text' asks for a value that is already worked out, and 'nothing' has neither a
  // value nor a default, so it gives null.
  pre_cache(instance, names);
  expect(names.map((name) => draw(instance, name))).toEqual([
    'Hello',
    'black',
    'a tip',
    null,
    'Hello',
  ]);
  expect(instance._watchers).toBeUndefined();
});

// The last column says whether a watcher is needed. Texts and numbers are joined once for all
// instances, 'A' + 5 + 'b' and nothing for the empty part, while a yes/no value or an address has
// to be evaluated to get its display form.
test.each([
  ['texts and numbers', ['A', 5, text_of('b', empty)], 'A5b', false],
  ['a yes/no value', ['Open: ', true], 'Open: yes', true],
  [
    'an address',
    ['At ', { type: 'GeoAddress', val: { lat: 1, lng: 2, address: 'Rome' } }],
    'At Rome',
    true,
  ],
])('a text of fixed parts shows %s as it does elsewhere', (_, parts, shown, is_evaluated) => {
  const instance = show({ properties: { text: text_of(...parts) } });
  expect(draw(instance, 'text')).toBe(shown);
  expect(!!instance._watchers).toBe(is_evaluated);
});

test('a property follows what its expression reads', async () => {
  const instance = show({ properties: { text: text_of('Visits: ', read('Visits')) } });
  const told: AuthorValue[] = [];
  on_property_change(instance, 'text', (value) => told.push(value));
  on_property_change(instance, ['text', 'color'], (value) => told.push(value));
  // Two changes before the updates run are told as one: 'Visits: 1' appears nowhere. A direct read
  // doesn't wait for the updates and gives the latest value at once.
  visits(1);
  visits(2);
  expect(draw(instance, 'text')).toBe('Visits: 2');
  await settled();
  expect(told).toEqual([
    'Visits: 0',
    { text: 'Visits: 0', color: 'black' },
    'Visits: 2',
    { text: 'Visits: 2', color: 'black' },
  ]);
  // Destroying the instance ends its callbacks, so the count stays at 4, and a later read gives
  // null instead of failing.
  instance.destroy();
  visits(3);
  await settled();
  expect(told).toHaveLength(4);
  expect(evaluate_property(instance, 'text')).toBeNull();
});

test('one change evaluates only what read it', async () => {
  const instance = show({
    properties: { text: read('Visits'), color: read('IsMember') },
    states: { 0: when(read('IsMember'), { tip: 'for members' }) },
  });
  const told = vi.fn();
  for (const name of ['text', 'color', 'tip']) on_property_change(instance, name, () => told(name));
  // The spy is set and the calls are cleared after the first round of evaluation, so both counts
  // cover just the change that follows.
  const evaluated = vi.spyOn(sources.Visits as DatasourcePlugin, 'evaluate');
  told.mockClear();
  visits(1);
  await settled();
  expect(told.mock.calls).toEqual([['text']]);
  expect(evaluated).toHaveBeenCalledTimes(1);
});

// Each row ends with the value while `is_member` is false and then while it is true. In the row of
// four states, the first two come on together and the later one wins, 'gol' + 'den' = 'golden';
// the grey ones have a false or no condition and don't count, though they come last.
test.each<[string, AuthorValue, AuthorValue, [off: AuthorValue, on: AuthorValue]]>([
  ['its default', {}, {}, ['black', 'black']],
  ['its own value', { properties: { color: 'red' } }, {}, ['red', 'red']],
  [
    'its default once its own value is emptied',
    { properties: { color: empty } },
    {},
    ['black', 'black'],
  ],
  [
    'the same beside a state',
    { properties: { color: empty }, states: { 0: when(read('IsMember'), { color: 'gold' }) } },
    {},
    ['black', 'gold'],
  ],
  [
    "its style's value where it has no default either",
    { style: 's1', element_version: 4, properties: { padding_top: empty } },
    { properties: { padding_top: 2 } },
    [2, 2],
  ],
  ["its style's value", { style: 's1' }, { properties: { color: 'blue' } }, ['blue', 'blue']],
  [
    'its own value over its style',
    { style: 's1', element_version: 4, properties: { color: 'red' } },
    { properties: { color: 'blue' } },
    ['red', 'red'],
  ],
  [
    "its style's value over its own, in older elements",
    { style: 's1', element_version: 3, properties: { color: 'red' } },
    { properties: { color: 'blue' }, states: { 0: when(read('IsMember'), { text: 'x' }) } },
    ['blue', 'blue'],
  ],
  [
    'but for what its type lets it override',
    { style: 's1', element_version: 3, properties: { padding_top: 1 } },
    { properties: { padding_top: 2 }, states: { 0: when(false, { color: 'x' }) } },
    [1, 1],
  ],
  [
    'the last state that is on',
    {
      states: {
        0: when(read('IsMember'), { color: 'gold' }),
        1: when(read('IsMember'), { color: text_of('gol', 'den') }),
        2: when(false, { color: 'grey' }),
        3: when(undefined, { color: 'grey' }),
      },
    },
    {},
    ['black', 'golden'],
  ],
  [
    "its own state over its style's",
    { style: 's1', states: { 0: when(read('IsMember'), { color: 'gold' }) } },
    { properties: { color: 'blue' }, states: { 0: when(true, { color: 'green' }) } },
    ['green', 'gold'],
  ],
  [
    'nothing of a state that sets nothing',
    { states: { 0: when(read('IsMember'), { color: empty }) } },
    {},
    ['black', 'black'],
  ],
  [
    "nothing for an expression in its style: styles aren't evaluated",
    { style: 's1' },
    { properties: { color: read('Visits') } },
    [null, null],
  ],
  [
    'the same beside a state',
    { style: 's1', states: { 0: when(read('IsMember'), { color: 'gold' }) } },
    { properties: { color: read('Visits') } },
    [null, 'gold'],
  ],
])('a property has %s', async (_, element, style, values) => {
  // Rows that store a padding are about the padding, the others about the colour.
  const name = 'padding_top' in (element.properties ?? {}) ? 'padding_top' : 'color';
  const instance = show(element, style);
  const off = draw(instance, name);
  is_member.set(true);
  await settled();
  expect([off, draw(instance, name)]).toEqual(values);
  // An expression in a style gives null without a report, so the rows for it must leave this list
  // empty too.
  expect(errors_of(instance)).toEqual([]);
});

// For `color` an emptied value in a state is passed over and the default shows. The field of `tip`
// has `allow_empty_condition`, so here the state wins and 'a tip' gives way to null.
test('an empty value of a state counts where the field says so', () => {
  const instance = show({ states: { 0: when(true, { tip: empty }) } });
  expect(draw(instance, 'tip')).toBeNull();
});

test('older elements name their font in one text, also in a state', async () => {
  const states = { 0: when(read('IsMember'), { font_face: 'Lato:::bold' }) };
  const stored = { style: 's1', element_version: 0, states };
  const instance = show(stored, { properties: { font_family: 'Arial', font_weight: '400' } });
  // The stored version stays 0 while the drawn one is 1. This difference makes the lookup of
  // states map the newer font names to the older `font_face`, so a state that sets the single text
  // is found, and its 'bold' comes out as 700.
  vi.spyOn(instance.element, 'element_version').mockImplementation((drawn) => (drawn ? 1 : 0));
  expect(get_font_face(instance)).toBe('Arial:::400');
  is_member.set(true);
  await settled();
  expect(get_font_face(instance)).toBe('Lato:::700');
});

test('what is still loading holds its property back, a condition only its state', async () => {
  const loading = { text: read('Loading') };
  const instance = show({
    properties: loading,
    states: { 0: when(read('Loading'), { color: 1 }) },
  });
  const told = vi.fn();
  on_property_change(instance, ['text', 'color'], told);
  // The text has no value until the key turns. The colour depends on the key just through a
  // condition, which counts as off meanwhile, so the default is drawn. The joint callback waits
  // for the text and is not told of the colour alone.
  expect([draw(instance, 'text'), draw(instance, 'color')]).toEqual([undefined, 'black']);
  expect(told).not.toHaveBeenCalled();
  key.turn();
  await settled();
  expect(told).toHaveBeenLastCalledWith({ text: 'loaded', color: 1 });
});

test('a callback that meets a value still loading is called again with its value', async () => {
  const instance = show({ properties: { text: read('Visits') } });
  const told: AuthorValue[] = [];
  on_property_change(instance, 'text', (value) => {
    told.push(value);
    if (!key.is_turned()) throw_not_ready(key);
  });
  // Turning the key repeats the call at once, without waiting for updates. The second call finds
  // the key turned and gets through, so the same 0 is told twice.
  key.turn();
  expect(told).toEqual([0, 0]);
});

test('a callback that waited is not told a value of the past', async () => {
  const instance = show({ properties: { text: read('Visits') } });
  const told: AuthorValue[] = [];
  on_property_change(instance, 'text', (value) => {
    told.push(value);
    if (value === 0) throw_not_ready(key);
  });
  // The callback is still waiting with 0 when it is told 1. Turning the key then finds that 0 is
  // no longer the latest value and drops the repeated call.
  visits(1);
  await settled();
  key.turn();
  expect(told).toEqual([0, 1]);
});

test('whoever asks a destroyed instance learns nothing', () => {
  const instance = show({
    properties: { text: read('Visits') },
    states: { 0: when(true, { text: 'on' }) },
  });
  instance.destroy();
  const told = vi.fn();
  on_property_change(instance, 'text', told);
  on_property_change(instance, ['text', 'color'], told);
  expect(told).not.toHaveBeenCalled();
  const { element } = instance;
  // With an explicit context the node's own expression is still evaluated and gives the present
  // count, 0, while the state that would say 'on' no longer counts.
  expect(eval_property_with_states(element, 'text', { element: instance })).toBe(0);
});

test('a text is held back for its own font, but not for long', async () => {
  // The clock has to be replaced before the first draw, so that the time limit on the wait for the
  // font runs on it. The font never arrives here; after 3,000 ms the text is drawn all the same.
  vi.useFakeTimers();
  vi.stubGlobal('wait_for_individual_fonts', true);
  const fonts = { font_family: 'Lato', font_weight: '700' };
  const instance = show(
    { style: 's1', properties: { text: read('Visits') } },
    { properties: fonts },
  );
  vi.spyOn(instance.element, 'element_version').mockReturnValue(1);
  expect(draw(instance, 'text')).toBeUndefined();
  expect(Object.keys(fontface_keys)).toEqual(['Lato:::700']);
  vi.advanceTimersByTime(3000);
  expect(draw(instance, 'text')).toBe(0);
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test('a property that comes to ask for itself has no value, and its owner is told why', async () => {
  const instance = show({ states: { 0: when(read('IsMember'), { text: read('Own') }) } });
  expect(draw(instance, 'text')).toBe('empty');
  // Now the state's text asks for the property whose watcher is being evaluated. No watcher is
  // handed out for that, which raises the recursion error; it is reported once and the value is
  // undefined. Switching the state off makes the property work again.
  is_member.set(true);
  await settled();
  expect(draw(instance, 'text')).toBeUndefined();
  const message = 'Recursion when evaluating property text on element "Text"';
  expect(errors_of(instance)).toEqual([['text', expect.objectContaining({ message })]]);
  is_member.set(false);
  await settled();
  expect(draw(instance, 'text')).toBe('empty');
});

test('so is a ring of several that a condition closes, until it opens again', async () => {
  const shows_other = (mark: string) => ({ text: text_of(read('Other'), mark) });
  const left = show({ states: { 0: when(read('IsMember'), shows_other('!')) } });
  const [between, right] = [1, 2].map(() => show({ properties: shows_other('?') })) as [
    ElementInstance,
    ElementInstance,
  ];
  // Each instance shows the text of the next: left reads between, between reads right and right
  // reads left. While the state is off, left shows its default instead, so the ring is open and
  // right gives 'empty' + '?'.
  others.set(left, between).set(between, right).set(right, left);
  const seen: AuthorValue[] = [];
  for (const instance of [left, right]) {
    on_property_change(instance, 'text', (value) => seen.push(value));
  }
  expect(seen.splice(0)).toEqual(['empty', 'empty?']);
  is_member.set(true);
  // A ring that kept evaluating itself would show in this time by telling more than one value.
  // Left fails and tells nothing, and right takes the missing text as empty, which leaves '?'. The
  // error is reported on left, where the ring closes.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(seen.splice(0)).toEqual(['?']);
  const message = 'Recursion when evaluating property text on element "Text"';
  expect(errors_of(left)).toEqual([['text', expect.objectContaining({ message })]]);
  expect(errors_of(right)).toEqual([]);
  is_member.set(false);
  await settled();
  expect(seen).toEqual(['empty', 'empty?']);
});

/**
 * Written with the short keys of the stored form, because the test below puts it straight into the
 * element's json.
 */
const next = { '%x': 'Message', '%nm': 'plus' };

test.each<[string, (inner: AuthorValue) => AuthorValue]>([
  ['an argument', (inner) => ({ '%x': 'Visits', '%n': { ...next, '%a': inner } })],
  ['a part of a text', (inner) => ({ '%x': 'TextExpression', '%e': [inner] })],
  ['a member of a record', (inner) => ({ a: inner })],
])('an expression that is, 5,000 times over, %s has no value and is reported', (_, wrap) => {
  let text: AuthorValue = 'x';
  // The nesting is built from the inside outwards in a loop, so that making it needs no deep call
  // stack of its own.
  for (let level = 0; level < 5000; level++) text = wrap(text);
  const instance = show({ properties: { color: 'red' } });
  instance.element.json._raw_child('%p')['%3'] = text;
  expect(draw(instance, 'text')).toBeUndefined();
  expect(draw(instance, 'color')).toBe('red');
  // Either a depth limit or the engine's own stack overflow may stop the evaluation, so both
  // messages are accepted. The colour of the same element must still be drawn.
  const message = expect.stringMatching(/nested too deep|call stack/);
  expect(errors_of(instance)).toEqual([['text', expect.objectContaining({ message })]]);
});

test.each<[string, AuthorValue]>([
  ['a list', [1, 2]],
  ['a type that is no name', { type: 7 }],
  ['an operator at the head', operator('plus', 1)],
  ['an operator without a name', read('Visits', { type: 'Message' })],
  ['properties that are a text', { type: 'Visits', properties: 'x', next: 5 }],
  ['a text whose parts are a number', { type: 'TextExpression', entries: 5 }],
])('%s in place of an expression does not stop the drawing', (_, text) => {
  // The malformed value stands in three places at once: as the property, as a state's condition
  // and as what that state sets. Any result will do as long as nothing is thrown.
  const instance = show({ properties: { text }, states: { 0: when(text, { color: text }) } });
  expect(() => [draw(instance, 'text'), draw(instance, 'color')]).not.toThrow();
});

test('an element can not be visible because it is visible', () => {
  const instance = show({ properties: { is_visible: read('OwnVisibility') } });
  expect(draw(instance, 'is_visible')).toBeUndefined();
  const message = 'asks whether it is visible';
  expect(errors_of(instance)).toEqual([['is_visible', expect.objectContaining({ message })]]);
  // The flag must be cleared after a failure as well, or this source would go on failing for this
  // instance.
  expect(instance.evaluating_visibility).toBe(false);
});

// The rows follow the three ways to a size: the `current_width` state for a type laid out by CSS
// on a page whose version is not 0, the dimension box under the older algorithm, and the stored
// 100 if neither applies. The box answers 200 in every row, so the other two also show that it
// isn't used.
test.each([
  ['as laid out', { type: 'Group' }, { responsive_version: 1 }, { current_width: 320 }, 320],
  ['as the older engine made it', {}, { new_responsive: true }, {}, 200],
  ['as stored, where nothing lays out', {}, {}, {}, 100],
])('the width of an element is %s', (_, element, page, states, width) => {
  const instance = show({ properties: { width: 100 }, ...element }, {}, page);
  vi.spyOn(instance, '_dimension_box').mockReturnValue(200);
  for (const [name, value] of Object.entries(states)) instance.state(name, value);
  expect(draw(instance, 'width')).toBe(width);
});

test('for an item, the states of the element count too', () => {
  const item = read('InjectedValue');
  const instance = show({
    properties: { text: item },
    states: { 0: when(read('IsMember'), { text: text_of(item, '!') }) },
  });
  // The item comes from the context, while the states are those of the instance named in it. The
  // winning state is evaluated against the same context, so it sees the item too: 'first' + '!'.
  // The second read follows the change at once, with no wait for updates.
  const context = {
    element: instance,
    datasources: { injected_value: () => 'first', injected_value_ktype: () => 'text' },
  };
  const text = () => eval_property_with_states(instance.element, 'text', context);
  const values = [text()];
  is_member.set(true);
  expect([...values, text()]).toEqual(['first', 'first!']);
});
