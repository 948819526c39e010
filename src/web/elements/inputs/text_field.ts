import { type InputMask, type MaskOptions, masks } from '@/core/core_elements/shared/input_masks';
import {
  format_input_content,
  get_timezone,
  is_datelike_format,
} from '@/core/core_elements/shared/inputs';
import { input_label } from '@/core/core_elements/shared/inputs/input_label';
import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import { log } from '@/logger';
import { own } from '@/u/shared/k_object';
import { use_masks } from '@/web/field_masks';
import { flag_focus, follow_value, name_fields } from '@/web/inputs';
import { make_numeric } from '@/web/make_numeric';
import { rate_password } from '@/web/password_meter';
import { read_number, show_number } from './numbers';

/*
 * What a field of one line does beside being drawn: by its component, or by the hooks of its type.
 */

const format_of = (instance: ElementInstance): string =>
  instance.get_static_property('content_format');
const mask_of = (instance: ElementInstance): InputMask | undefined =>
  own<InputMask>(masks, format_of(instance));

/** Numbers are formatted as soon as their user has left them, others while he types. */
const is_number = (instance: ElementInstance): boolean => mask_of(instance)?.ktype === 'number';

/** Reactive. */
export function getInputMaskOptions(
  instance: ElementInstance,
): Record<string, unknown> & MaskOptions {
  return {
    clearMaskOnLostFocus: true,
    showMaskOnHover: false,
    greedy: false,
    rightAlign: false,
    inputEventOnly: true,
    ...(is_datelike_format(format_of(instance)) && { timezone: get_timezone(instance) }),
  };
}

/** Reactive: the value as the field shows it. */
function text_of(instance: ElementInstance, value: AuthorValue): string {
  const format = format_of(instance);
  if (format === 'geographic_address') return ktypes.get(format).runmode_display(value) ?? '';
  const mask = instance.run_mode() && mask_of(instance);
  if (!mask) return value == null ? '' : String(value);
  if (is_number(instance)) return show_number(instance, value);
  return mask.format_val(value, getInputMaskOptions(instance));
}

/** The value of what stands in the field. */
export function read_field(instance: ElementInstance, field: HTMLInputElement): AuthorValue {
  const mask = mask_of(instance);
  if (!mask) return format_input_content(instance, field.value);
  if (is_number(instance)) return read_number(instance, mask, field.value);
  const timezone = instance.state('current_tz', undefined, true);
  return mask.get_val(field, is_datelike_format(format_of(instance)) ? { timezone } : undefined);
}

interface MaskedField extends HTMLInputElement {
  inputmask?: { originalPlaceholder: string; unmaskedvalue(): string };
}

/** The widget of a mask writes its own now and then, and then back what it knows. */
export function show_placeholder(field: MaskedField, text: string): void {
  field.placeholder = text;
  if (field.inputmask) field.inputmask.originalPlaceholder = text;
}

export function run_text_field(instance: ElementInstance, field: HTMLInputElement): void {
  flag_focus(field);
  name_fields(instance, [field], input_label);
  const write_number =
    instance.run_mode() &&
    is_number(instance) &&
    make_numeric(field, or_throw().locale().decimal_separator);
  let last_zone: AuthorValue;
  follow_value(instance, {
    // What somebody has typed stays as he wrote it, unless it now means another day. A number shows
    // how it was understood.
    is_kept() {
      if (write_number) return false;
      const zone = instance.state('current_tz');
      const is_same = zone === last_zone;
      last_zone = zone;
      return is_same && !!instance.state('has_been_changed');
    },
    write(value) {
      const text = text_of(instance, value);
      if (write_number) write_number(text);
      else field.value = text;
    },
  });
  if (!instance.run_mode()) return;
  instance.on_message('set_focus', () => field.focus());
  if (is_datelike_format(format_of(instance))) {
    instance.autorun(() => void instance.state('current_tz', get_timezone(instance)));
  }
  if (format_of(instance) === 'password') follow_strength(instance, field);
  const mask = mask_of(instance);
  if (write_number) field.inputMode ||= String(mask?.mask.inputmode ?? '');
  else if (mask) apply_mask(instance, field, mask);
}

function follow_strength(instance: ElementInstance, field: HTMLInputElement): void {
  const rate = async () => {
    const password = field.value;
    const score = await rate_password(password);
    if (password === field.value) instance.state('pw_strength', password ? score : null);
  };
  for (const event of ['keyup', 'input', 'change'])
    field.addEventListener(event, () => void rate().catch(log));
}

function apply_mask(instance: ElementInstance, field: MaskedField, mask: InputMask): void {
  // The widget follows single signs: of a text that is deleted at once it would keep one, and would turn round
  // one that a keyboard suggests. It answers for the field's value.
  const own_value = () => Reflect.get(HTMLInputElement.prototype, 'value', field);
  const take_whole = (event: Event) => {
    const { data, isComposing } = event as InputEvent;
    if (!own_value()) field.value = '';
    else if (data && data.length > 1 && !isComposing && field.inputmask?.unmaskedvalue() === '')
      field.value = data;
  };
  field.addEventListener('input', take_whole, true);
  // It shows the places for the signs a moment after somebody has come, though he may have gone on by then.
  field.addEventListener('blur', () =>
    setTimeout(() => {
      const is_left = document.activeElement !== field;
      if (is_left && !field.value) Reflect.set(HTMLInputElement.prototype, 'value', '', field);
    }),
  );
  instance.autorun(() => {
    use_masks()?.(mask.get_mask(getInputMaskOptions(instance))).mask(field);
  });
}
