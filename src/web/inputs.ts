import { createRoot } from 'solid-js';
import {
  enterHandler,
  inputChangeKeyupHandlers,
} from '@/core/core_elements/components/event_handlers';
import { character_limit } from '@/core/core_elements/shared/inputs';
import { choice_label } from '@/core/core_elements/shared/inputs/input_label';
import { record_of } from '@/core/core_elements/shared/inputs/record';
import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import { on_property_change } from '@/lang/evaluation/element_eval';
import { input_focused } from '@/lang/evaluation/page_state';
import { is_on_mobile_or_tablet } from '@/u/client/device';
import { Dependency } from '@/u/shared/async/dependency';
import type { WebElementInstance } from './instance/WebElementInstance';

/*
 * What inputs have in common that no component draws. Their canvas is the field itself, unless they
 * give another node.
 */

const on_small_keyboards: Record<string, string> = {
  int_number: 'tel',
  us_phone: 'tel',
  numerical_ref: 'tel',
  float_number: 'number',
};

/** The browser's type for a field of that content format. */
export function format_to_type(format: string | null | undefined): string {
  const keyboard = is_on_mobile_or_tablet() && on_small_keyboards[format ?? ''];
  if (keyboard) return keyboard;
  return format === 'password' || format === 'email' ? format : 'input';
}

/** Takes off what browsers draw around a field. */
export function reset_input_div(field: JQuery): void {
  field.css({ border: 'none', 'background-color': 'transparent' });
}

/** For screen readers: what the element is called, and whether its user has to correct it. */
export function name_fields(
  instance: ElementInstance,
  fields: Iterable<Element>,
  read_label = choice_label,
): void {
  instance.autorun(() => {
    const label = read_label(instance);
    const is_refused = !!instance.state('display_invalid');
    for (const field of fields) {
      if (label) field.setAttribute('aria-label', label);
      field.setAttribute('aria-invalid', `${is_refused}`);
    }
  });
}

export function register_focus(instance: WebElementInstance, field: JQuery): void {
  field.on('focus', () => instance.state('is_focused', true));
  field.on('blur', () => instance.state('is_focused', false));
}

export function switch_disabled_or_not(instance: WebElementInstance): void {
  on_property_change(instance, 'disabled', (is_disabled) =>
    instance.drawn_node?.prop('disabled', !!is_disabled),
  );
}

export function set_character_limit_on_input(instance: WebElementInstance): void {
  instance.autorun(() => {
    instance.drawn_node?.attr('maxlength', character_limit(instance) ?? null);
  });
}

/** Expressions may ask whether somebody types at the moment. */
export function flag_focus(field: HTMLElement): void {
  field.addEventListener('focus', () => void input_focused(true));
  field.addEventListener('blur', () => void input_focused(false));
}

interface ShownValue {
  /** Reactive: whether the field stays as it is, whatever the value. */
  is_kept?: () => boolean;
  write(value: AuthorValue): void;
}

/**
 * Has a field show the element's value, but for what its user has typed, and while he types. A reset
 * counts for more than both: what was typed has gone where it belongs. It waits for the value, though,
 * and leaves alone what somebody has typed by then, unless it comes from another thing.
 */
export function follow_value(instance: ElementInstance, { is_kept, write }: ShownValue): void {
  const is_changed = is_kept ?? (() => !!instance.state('has_been_changed'));
  const record = record_of(instance);
  const resets = Dependency();
  /** What the field has yet to show since a reset: the value, or that of another thing. */
  let due: 'value' | 'another' | undefined;
  instance.on_message('reset_input', (is_for_another) => {
    due = is_for_another ? 'another' : 'value';
    resets.invalidate();
  });
  instance.autorun(() => {
    resets.register();
    const stays = is_changed();
    // Once the element has been told of it, that is its value, and older than what stands in the field.
    const is_told = !!instance.state('has_been_changed');
    if (is_told || (due === 'value' && record.typing)) due = undefined;
    if (!due && (stays || instance.state('is_focused'))) return;
    let value = instance.state('value');
    if (due === 'another' && record.typing) {
      // What is being typed was meant for the thing that has been shown until now.
      instance.message('reset_input', true);
      value = instance.state('value');
    }
    write(value);
    due = undefined;
  });
}

/** Calls back with each value that doesn't come from the user. */
export const input_change_autorun = (
  instance: WebElementInstance,
  callback: (value: AuthorValue) => void,
) =>
  instance.autorun(() => {
    if (!instance.state('has_been_changed')) callback(instance.state('value'));
  });

/** Tells the element what its user types, not at each key, and that he is done. */
export function assign_change_keyup_handlers(
  instance: WebElementInstance,
  read_value: () => AuthorValue,
): void {
  const field = instance.drawn_node?.[0] as HTMLInputElement | undefined;
  if (field) inputChangeKeyupHandlers(field, () => [instance, read_value]);
}

/** Each instance has one such handler: the next one takes its place. */
const enter_handlers = new WeakMap<WebElementInstance, () => void>();

/** Enter clicks the one element whose workflows read the input. */
export function assign_enter_handler_in_input(
  instance: WebElementInstance,
  needs_modifier: boolean,
  field = instance.drawn_node?.[0],
): void {
  const end_last = enter_handlers.get(instance);
  end_last?.();
  if (!field) return;
  if (!end_last) instance.on_destroy(() => enter_handlers.get(instance)?.());
  createRoot((end) => {
    enter_handlers.set(instance, end);
    enterHandler(field, () => [instance, needs_modifier]);
  });
}
