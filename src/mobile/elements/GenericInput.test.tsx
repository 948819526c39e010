// @vitest-environment happy-dom
import { input_label } from '@/core/core_elements/shared/inputs/input_label';
import '@/mobile/prelude';
import { act } from 'react';
import { expect, test, vi } from 'vitest';
import '@/core/core_elements';
import { registered_elements } from '@/core/core_elements/core_elements_utilities/element_registry';
import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import { draw, settle } from '../../../test/draw';
import { open_view, type StoredElements } from '../../../test/world';
import { InputElement } from './Input';

// Its module can't be loaded here, and no input of these tests stands in a sheet.
vi.mock('@gorhom/bottom-sheet', () => ({ BottomSheetTextInput: () => null }));

const names = ['Input', 'Group'];
const definitions = Object.fromEntries(
  names.map((name) => [`Element:${name}`, registered_elements[name]]),
);

/** What the inputs were told by their fields. */
let told: [id: string, message: string, value: AuthorValue][];

/**
 * Opens a view with one input for each format, `input_0`, `input_1` and so on, each with the
 * content `a`, and records in `told` what their two messages bring. The list starts anew on each
 * call, so no test sees the entries of another.
 */
function open(...formats: string[]): ElementInstance[] {
  told = [];
  const inputs: StoredElements = Object.fromEntries(
    formats.map((content_format, at) => [
      `input_${at}`,
      { type: 'Input', properties: { content_format, content: 'a', order: at } },
    ]),
  );
  const { children } = open_view(inputs, {
    definitions,
    lib: {
      current_timezone: () => 'Europe/Paris',
      element: { emit: vi.fn() } as never,
      kestro_version: () => 30,
      workflow: {},
    },
  });
  for (const input of children) {
    for (const message of ['user_change', 'user_submit']) {
      input.on_message(message, (value) => told.push([input.element_id(), message, value]));
    }
  }
  return children;
}

/**
 * Draws an input and returns what a user can do to its field. `type` gives it the focus first,
 * `fill_in` alone doesn't, and `leave` takes the focus away. `give` draws another instance in the
 * same place.
 */
async function show(instance: ElementInstance) {
  const { place, redraw, remove } = await draw(<InputElement instance={instance} />);
  // Looked up on each use, since another instance gets another field, and an element kept from
  // before would be the one that is gone.
  const field = () => place.querySelector('input') as HTMLInputElement;
  const dispatch = (event: Event) => act(async () => void field().dispatchEvent(event));
  async function fill_in(text: string) {
    // React puts a setter of its own on the element to keep track of its value. The setter of the
    // prototype goes past it, so that React finds a difference when the `input` event comes. After
    // a plain assignment it would see no change and call no handler.
    const { set } = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value') ?? {};
    set?.call(field(), text);
    await dispatch(new Event('input', { bubbles: true }));
    await settle();
  }
  return {
    field,
    remove,
    give: (next: ElementInstance) => redraw(<InputElement instance={next} />),
    // React listens for `focusin` and `focusout` at its root, which they reach only by bubbling.
    leave: () => dispatch(new FocusEvent('focusout', { bubbles: true })),
    async type(text: string) {
      await dispatch(new FocusEvent('focusin', { bubbles: true }));
      await fill_in(text);
    },
    fill_in,
  };
}
test('whoever leaves a field without typing has told it nothing', async () => {
  const [input] = open('text') as [ElementInstance];
  const { field, leave, type } = await show(input);
  expect(field().value).toBe('a');
  await leave();
  expect(told).toEqual([]);
  await type('ab');
  await leave();
  // Leaving once more shows that a text is submitted a single time.
  await leave();
  expect(told).toEqual([
    ['input_0', 'user_change', 'ab'],
    ['input_0', 'user_submit', 'ab'],
  ]);
});

test('what a phone fills in by itself is told at once, also where it has no focus', async () => {
  const [input] = open('email') as [ElementInstance];
  const { fill_in, field } = await show(input);
  // No `focusin` goes before this and no `leave` follows, so the submit comes from the filling in
  // alone. The blank at the end has to go from the value and from the field.
  await fill_in('ann@example.com ');
  expect(told.at(-1)).toEqual(['input_0', 'user_submit', 'ann@example.com']);
  expect(field().value).toBe('ann@example.com');
});

test('a mistyped date stays in sight, where it can be corrected', async () => {
  const [input] = open('date') as [ElementInstance];
  const { type, leave, field } = await show(input);
  await type('13/45/2024');
  await leave();
  // There is no month 13, so the state says invalid, yet the text stays as it was typed.
  expect([field().value, input.state('is_invalid')]).toEqual(['13/45/2024', true]);
  await type('3/15/2024');
  await leave();
  // A valid date is rewritten in the format of the field on leaving: `3/15/2024` gains its leading
  // zero.
  expect([field().value, input.state('is_invalid')]).toEqual(['03/15/2024', false]);
});

test('a field that goes while somebody types tells what he has typed', async () => {
  const [input] = open('text') as [ElementInstance];
  const { type, remove } = await show(input);
  await type('ab');
  // Nothing has left the field before this, so the submit can only come from its removal.
  await remove();
  expect(told.at(-1)).toEqual(['input_0', 'user_submit', 'ab']);
});

test('an input that goes before its field hears it, too', async () => {
  const [input] = open('text') as [ElementInstance];
  const { type, remove } = await show(input);
  await type('ab');
  // The input goes first, while its field is still drawn. The listener from `open` has to get the
  // text all the same.
  await act(async () => input.destroy());
  await remove();
  // The first entry is the `user_change` that came with typing.
  expect(told.slice(1)).toEqual([['input_0', 'user_submit', 'ab']]);
});

test('what is typed stays with its input when the field gets another', async () => {
  const [first, second] = open('text', 'text') as [ElementInstance, ElementInstance];
  const { field, type, give, leave } = await show(first);
  await type('ab');
  await give(second);
  expect(field().value).toBe('a');
  await leave();
  // The one submit is that of `input_0`. The second input has the field by the time it is left,
  // but nothing was typed into it, so it tells nothing.
  expect(told.slice(1)).toEqual([['input_0', 'user_submit', 'ab']]);
});

test('a key that is on its way when another thing takes the field brings it nothing', async () => {
  const [input] = open('text') as [ElementInstance];
  const { field, type, fill_in, leave } = await show(input);
  await type('ab');
  // With `true` the reset is one for another thing. The `abc` that arrives after it may neither be
  // told nor stay in the field.
  input.message('reset_input', true);
  await settle();
  await fill_in('abc');
  await leave();
  expect(told).toEqual([['input_0', 'user_change', 'ab']]);
  expect(field().value).toBe('a');
  // Once the field has been left and gets the focus again, typing counts as before.
  await type('ac');
  expect(told.at(-1)).toEqual(['input_0', 'user_change', 'ac']);
});

test('a reset takes back what was typed, unless the input shows the same value', async () => {
  const [text, number] = open('text', 'float_number') as [ElementInstance, ElementInstance];
  const { field, type, leave, give } = await show(text);
  await type('ab');
  text.message('reset_input');
  await settle();
  expect(field().value).toBe('a');
  await leave();
  // This is the `user_change` for `ab`. After the reset, leaving has nothing more to submit.
  expect(told).toHaveLength(1);

  await give(number);
  await type('12.');
  // As an input does whose field the server has saved.
  number.state('value', () => 12);
  await settle();
  // `12.` and `12` are the same number, so the new state leaves the text alone. Were the point
  // taken away here, nobody could go on to type `12.5`. Only leaving turns the text into `12`.
  expect(field().value).toBe('12.');
  await leave();
  expect(field().value).toBe('12');
});

test.each([
  [{ placeholder: 'Your name' }, 'Your name'],
  [{ placeholder: '' }, 'Pages'],
  [{}, 'Pages'],
])('a screen reader calls a field with %j %s', (properties, label) => {
  const elements = { input: { type: 'Input', name: 'Pages', properties } };
  // The label is read straight from the instance, so nothing has to be drawn.
  const [input] = open_view(elements, { definitions }).children;
  expect(input_label(input as ElementInstance)).toBe(label);
});
