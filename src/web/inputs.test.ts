// @vitest-environment happy-dom
import $ from 'jquery';
import { expect, test, vi } from 'vitest';
import { STATE_NOT_READY } from '@/constants/elements';
import { record_of } from '@/core/core_elements/shared/inputs/record';
import { begin_typing } from '@/core/core_elements/shared/inputs/states';
import { wait_for_updates } from '@/u/shared/async/autorun';
import { open_view } from '../../test/world';
import {
  follow_value,
  format_to_type,
  input_change_autorun,
  set_character_limit_on_input,
  switch_disabled_or_not,
} from './inputs';
import type { WebElementInstance } from './instance/WebElementInstance';

/**
 * Makes the callback of wait_for_updates awaitable, so that assertions come after the autoruns
 * that a change of state has set off.
 */
const settle = () => new Promise<void>((resolve) => wait_for_updates(resolve));

/**
 * The bare input is not put into the document. Code under test reaches it as drawn_node,
 * assertions as field, and both are one node.
 */
function open_field(properties: object) {
  const [instance] = open_view({ field: { type: 'Field', properties } }).children;
  const field = document.createElement('input');
  return Object.assign(instance as WebElementInstance, { drawn_node: $(field), field });
}

// Without a maxlength attribute maxLength reads -1. That is the outcome when the limit is off, and
// for the email format even when it is on.
test.each([
  [{ limit_number_of_characters: true, character_limit: 5 }, 5],
  [{ limit_number_of_characters: false, character_limit: 5 }, -1],
  [{ limit_number_of_characters: true, character_limit: 5, content_format: 'email' }, -1],
])('with %j a field takes %d characters', (properties, length) => {
  const instance = open_field(properties);
  set_character_limit_on_input(instance);
  expect(instance.field.maxLength).toBe(length);
});

test('a disabled field takes no text', () => {
  const instance = open_field({ disabled: true });
  switch_disabled_or_not(instance);
  expect(instance.field.disabled).toBe(true);
});

test('a field shows each value until its user changes it', async () => {
  const instance = open_field({});
  const shown = vi.fn();
  instance.state('value', 'a');
  input_change_autorun(instance, shown);
  instance.state('value', 'b');
  await expect.poll(() => shown.mock.calls).toEqual([['a'], ['b']]);
  instance.state('has_been_changed', true);
  instance.state('value', 'typed');
  // A call that must not come can't be polled for, so a wrong third one gets 20 ms to show up.
  await new Promise((done) => setTimeout(done, 20));
  expect(shown).toHaveBeenCalledTimes(2);
});

// A plain reset gives way to typing and writes nothing, whether the element was told or not. One
// for another thing ends the typing first, then writes 'older'.
test.each([
  [false, false, []],
  [true, false, []],
  [false, true, ['older']],
])(
  'what somebody types on, told: %s, stays when the data of a reset come late, for another thing: %s',
  async (is_told, is_for_another, written) => {
    const instance = open_field({});
    const write = vi.fn();
    follow_value(instance, { write });
    // The reset finds no value yet and stays due, so that it meets the typing that begins below.
    instance.state('value', STATE_NOT_READY);
    instance.message('reset_input', is_for_another);
    await settle();
    write.mockClear();
    instance.state('is_focused', true);
    begin_typing(instance, () => {});
    // Added after the first reset, this hears only the one that follow_value itself sends when the
    // typing was meant for another thing.
    instance.on_message('reset_input', () => {
      record_of(instance).typing = undefined;
    });
    if (is_told) instance.state('has_been_changed', true);
    instance.state('value', 'older');
    await settle();
    expect(write.mock.calls.flat()).toEqual(written);
    expect(!!record_of(instance).typing).toBe(!is_for_another);
  },
);

// The test environment counts as neither mobile nor tablet, so int_number gives 'input' here and
// not 'tel'.
test('a computer has one keyboard for all formats', () =>
  expect(['int_number', 'password', 'email', null].map(format_to_type)).toEqual([
    'input',
    'password',
    'email',
    'input',
  ]));
