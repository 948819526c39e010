/*
 * Turns an element's choices into native radio inputs with labels and keeps the checked one in
 * step with the element's value. Between draws `run_options` holds the current inputs in
 * `buttons`, by the serialized form of their values, and the last value in `chosen`. A redraw
 * replaces all inputs and then selects `chosen` again. What a user picks goes out as the message
 * `user_submit`.
 */
import $ from 'jquery';
import { bootstrap_colors } from '@/constants/bootstrap_colors';
import { CLICKABLE_ELEMENT } from '@/constants/runmode';
import { dehydrate_tree_to_string_safe } from '@/db/hydrate';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property, on_property_change } from '@/lang/evaluation/element_eval';
import { LUID } from '@/u/shared/ids';
import { input_change_autorun, name_fields } from '@/web/inputs';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { type Choice, read_choices } from './choices';
import './radio_buttons.css';

/*
 * The options of radio buttons, as pages of both layouts have them.
 */

/** No more are shown. */
const MOST_CHOICES = 50;

/** The editor has no data. */
const samples: Choice[] = [1, 2, 3, 4].map((number) => {
  const text = `Dynamic choice ${number}`;
  return { value: text, text };
});

function get_choice_list(instance: WebElementInstance): Choice[] {
  const is_sampled =
    instance.edit_mode() && evaluate_property(instance, 'choices_style') === 'dynamic';
  return is_sampled ? samples : read_choices(instance, MOST_CHOICES);
}

/** Of two equal choices only one could be marked. */
function without_repeated(choices: readonly Choice[]): Choice[] {
  const first = new Map<string, Choice>();
  for (const choice of choices) {
    const key = dehydrate_tree_to_string_safe(choice.value);
    // The first of several equal choices wins and the order stays: A, B, A gives A, B. Without
    // this, a later button would take the earlier one's place in `buttons`, which has one entry
    // for a key.
    if (!first.has(key)) first.set(key, choice);
  }
  return [...first.values()];
}

const is_none = (value: AuthorValue): boolean => value == null || value === '';

/** Draws the options into the box, and anew whenever they change. Then it calls back. */
export function run_options(
  instance: WebElementInstance,
  box: JQuery,
  when_drawn: (options: HTMLElement[]) => void = () => {},
): void {
  const canvas = instance.drawn_node as JQuery;
  const is_running = instance.run_mode();
  // Shared by all inputs of this element, so that the browser treats them as one group and keeps
  // them apart from other groups. It also makes the ids that the labels point to unique.
  const name = LUID();
  let buttons = new Map<string, HTMLInputElement>();
  // Kept even while there are no buttons, so a value that comes before the options are drawn is
  // selected once they are.
  let chosen: AuthorValue = null;

  const select_value = (value: AuthorValue) => {
    chosen = value;
    const [first] = buttons.values();
    // With no value the editor shows the first option as checked; at run time none is.
    if (is_none(value) && instance.edit_mode()) {
      if (first) first.checked = true;
      return;
    }
    // All are cleared first, so a value that matches no choice leaves nothing checked.
    for (const button of buttons.values()) button.checked = false;
    const button = is_none(value) ? undefined : buttons.get(dehydrate_tree_to_string_safe(value));
    if (button) button.checked = true;
  };

  const create_option = ({ value, text }: Choice, index: number): HTMLElement => {
    const key = dehydrate_tree_to_string_safe(value);
    const id = `${name}_option_${index}`;
    const button = document.createElement('input');
    Object.assign(button, { type: 'radio', value: key, name, id });
    button.addEventListener('change', () => {
      // Sends the choice's own value; the input's `value` holds only its serialized key.
      instance.message('user_submit', value);
      select_value(value);
    });
    buttons.set(key, button);
    const label = document.createElement('label');
    label.htmlFor = id;
    label.textContent = text;
    return $('<div class="radio-option">').append(button, label)[0] as HTMLElement;
  };

  instance.autorun(() => {
    // Stands before the choices are read, so a hidden element doesn't evaluate them.
    if (!instance.is_visible()) return;
    const choices = without_repeated(get_choice_list(instance));
    const is_disabled = !!evaluate_property(instance, 'disabled');
    // Has to be asked before the old inputs are replaced, because a removed input loses the focus.
    // Afterwards the focus goes to the checked input, if there is one.
    const had_focus = box[0]?.contains(document.activeElement);
    buttons = new Map();
    const options = choices.map(create_option);
    box[0]?.replaceChildren(...options);
    select_value(chosen);
    for (const button of buttons.values()) button.disabled = is_disabled;
    if (had_focus) [...buttons.values()].find(({ checked }) => checked)?.focus();
    when_drawn(options);
  });
  on_property_change(instance, 'color', (color) => {
    box.removeClass(bootstrap_colors.map((one) => `radio-${one}`)).addClass(`radio-${color}`);
  });
  input_change_autorun(instance, select_value);
  if (!is_running) return;
  canvas.addClass(CLICKABLE_ELEMENT);
  name_fields(instance, box.attr('role', 'radiogroup'));
  instance.on_message('set_focus', () => {
    const [first] = buttons.values();
    first?.focus();
  });
}
