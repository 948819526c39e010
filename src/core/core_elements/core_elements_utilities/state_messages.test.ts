/*
 * Tests the operators that elements offer on their states, clickability and value. `open` builds a
 * view with one element and returns that child; `read` collects the operators for some states and
 * runs one of them by name, with or without an element. The tests on clicking go through `read`,
 * while the last one calls the value operators directly so that it can pass a context.
 */
import { expect, test, vi } from 'vitest';

// Vitest runs this before the imports below are evaluated, so modules that look for these globals
// while loading find them.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import type { ElementInstance } from '@/core/element_instance';
import type { MessageSpec } from '@/lang/contracts/message';
import * as ktypes from '@/lang/ktypes';
import { open_view } from '../../../../test/world';
import { set_element_hooks } from './element_hooks';
import { add_basic_element_messages, add_get_data_messages } from './element_messages';

function open(properties: object): ElementInstance {
  const Group = {
    field_names: { disabled: {}, button_disabled: {} },
    // With `is_invalid` as its one state, the same element can serve as button and as invalid
    // input.
    get_states: () => ['is_invalid'],
  };
  const [element] = open_view(
    { element: { properties } },
    { definitions: { 'Element:Group': Group } },
  ).children;
  return element as ElementInstance;
}

/**
 * Passes true for `offers_click`, so `isnt_clickable` is there even for an empty list of states. A
 * name that is not offered gives undefined, just like an operator that answers undefined.
 */
function read(states: string[], name: string, instance?: ElementInstance): unknown {
  const messages: Record<string, MessageSpec> = {};
  add_basic_element_messages(states, messages, true);
  const { fn } = messages[name] ?? {};
  // The `isnt_clickable` of the click messages calls `this.ret_ktype_null()` when there is no
  // element, so `fn` needs a `this` that has it.
  const message = { ret_ktype_null: () => null };
  return (fn as (this: unknown, instance?: ElementInstance) => unknown)?.call(message, instance);
}

// Each row holds the kind of state, the states to set, the properties and the two expected
// answers. In the second row `link_disabled` was never set: the negated operator turns undefined
// into true, and the plain one passes it on as it is.
test.each([
  ['is_link_disabled', { link_disabled: true }, {}, [false, true]],
  ['is_link_disabled', {}, {}, [true, null]],
  ['is_input_disabled', {}, { disabled: true }, [false, true]],
])(
  'an element with %s, %j and %j answers whether it is clickable',
  (kind, states, own, expected) => {
    const instance = open(own);
    for (const [name, state] of Object.entries(states)) instance.state(name, state);
    const answers = ['is_clickable', 'isnt_clickable'].map((name) => read([kind], name, instance));
    // The null in the table stands for undefined; `toEqual` would tell the two apart.
    expect(answers).toEqual(expected.map((answer) => answer ?? undefined));
  },
);

test('without an element only what is negated holds', () => {
  const states = ['is_hovered', 'is_focused'];
  const names = ['is_hovered', 'isnt_hovered', 'isnt_pressed', 'get_width', 'isnt_clickable'];
  expect(names.map((name) => read(states, name))).toEqual([undefined, true, true, undefined, null]);
});

test('an element is not clickable while its workflows rely on an invalid input', () => {
  const button = open({});
  const asked: boolean[] = [];
  const workflows = { to_array: () => [{}] };
  vi.spyOn(button.element, 'get_related_workflows').mockReturnValue(workflows as never);
  // The hook asks for `isnt_clickable` again while that is being worked out. The inner question
  // has to arrive with `skip_conditions` true, or the two would call each other without end.
  set_element_hooks({
    find_inputs_to_check(instance, _workflows, _context, skip_conditions) {
      asked.push(skip_conditions);
      // As the condition of such a workflow may.
      if (!skip_conditions) read([], 'isnt_clickable', instance);
      return { input_instances: [button] };
    },
  });
  expect(read([], 'isnt_clickable', button)).toBe(false);
  button.state('is_invalid', true);
  expect(read([], 'isnt_clickable', button)).toBe(true);
  // Two reads with two calls each: the outer one with conditions, the inner one without.
  expect(asked).toEqual([false, true, false, true]);
  expect(read([], 'isnt_clickable', open({ button_disabled: true }))).toBe(true);
});

test('a value is of its type, and a workflow learns that it relies on it', () => {
  const input = open({});
  const messages: Record<string, MessageSpec> = {};
  add_get_data_messages(messages, () => ktypes.get('number'), true);
  input.state('value', 5);
  // The spy still calls through, so the value 5 set before remains readable.
  const seen = vi.spyOn(input, 'state');
  const ask = (name: string, context: object) =>
    (messages[name] as { fn: (...args: unknown[]) => unknown }).fn(input, null, {}, null, context);
  expect(ask('get_data', {})).toBe(5);
  expect(seen).not.toHaveBeenCalledWith('value_that_is_valid');
  ask('get_data', { inputs_must_be_valid: true });
  expect(seen).toHaveBeenCalledWith('value_that_is_valid');
  // The stored 5 is truthy, so "isn't checked" is false.
  expect(ask('get_not_data', {})).toBe(false);
});
