import { type InputMask, type MaskOptions, masks } from '@/core/core_elements/shared/input_masks';
import {
  format_input_content,
  get_timezone,
  is_datelike_format,
} from '@/core/core_elements/shared/inputs';
import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import { log } from '@/logger';
import { own } from '@/u/shared/k_object';
import { use_masks } from '@/web/field_masks';
import { flag_focus, follow_value } from '@/web/inputs';
import { make_numeric } from '@/web/make_numeric';
import { rate_password } from '@/web/password_meter';

/*
 * What a field of one line does beside being drawn: by its component, or by the hooks of its type.
 */

const format_of = (instance: ElementInstance): string =>
  instance.get_static_property('content_format');
const mask_of = (instance: ElementInstance): InputMask | undefined =>
  own<InputMask>(masks, format_of(instance));

const has_decimals = (instance: ElementInstance): boolean =>
  (instance.get_static_property('decimal_place') ?? -1) >= 0;

/** Plain numbers are kept to digits, but otherwise written as their user likes. */
export function usingInputMask(instance: ElementInstance): boolean {
  const format = format_of(instance);
  const is_grouped = !!instance.get_static_property('show_thousands');
  if (format === 'int_number') return is_grouped;
  if (format === 'float_number') return is_grouped || has_decimals(instance);
  return !!mask_of(instance);
}

/** Reactive. */
export function getInputMaskOptions(
  instance: ElementInstance,
): Record<string, unknown> & MaskOptions {
  const format = format_of(instance);
  const fixed = { digitsOptional: false, placeholder: '0' };
  const is_grouped = !!instance.get_static_property('show_thousands');
  return {
    clearMaskOnLostFocus: true,
    showMaskOnHover: false,
    greedy: false,
    rightAlign: false,
    inputEventOnly: true,
    ...(format === 'currency' && {
      prefix: evaluate_property(instance, 'currency_symbol') ?? '',
      ...(instance.get_static_property('always_show_decimals')
        ? fixed
        : { digitsOptional: true, placeholder: '' }),
    }),
    ...((format === 'float_number' || format === 'percentage') &&
      has_decimals(instance) && {
        ...fixed,
        digits: instance.get_static_property('decimal_place'),
        _radixDance: true,
        inputEventOnly: false,
      }),
    ...(['float_number', 'int_number'].includes(format) &&
      !is_grouped && { autoGroup: false, groupSeparator: '' }),
    ...(is_datelike_format(format) && { timezone: get_timezone(instance) }),
  };
}

/** Reactive: the value as the field shows it. */
function text_of(instance: ElementInstance, value: AuthorValue): string {
  const format = format_of(instance);
  if (format === 'geographic_address') return ktypes.get(format).runmode_display(value) ?? '';
  const mask = instance.run_mode() && usingInputMask(instance) && mask_of(instance);
  if (mask) return mask.format_val(value, getInputMaskOptions(instance));
  if (typeof value === 'number' && instance.run_mode()) {
    if (format === 'int_number') return String(Math.trunc(value));
    if (format === 'float_number') return or_throw().locale().format_decimal(value);
  }
  return value == null ? '' : String(value);
}

/** The value of what stands in the field. */
export function read_field(instance: ElementInstance, field: HTMLInputElement): AuthorValue {
  const mask = mask_of(instance);
  if (!mask) return format_input_content(instance, field.value);
  const timezone = instance.state('current_tz', undefined, true);
  return mask.get_val(field, is_datelike_format(format_of(instance)) ? { timezone } : undefined);
}

interface MaskedField extends HTMLInputElement {
  inputmask?: { opts: object; originalPlaceholder: string };
}

/** The widget of a mask writes its own now and then, and then back what it knows. */
export function show_placeholder(field: MaskedField, text: string): void {
  field.placeholder = text;
  if (field.inputmask) field.inputmask.originalPlaceholder = text;
}

export function run_text_field(instance: ElementInstance, field: HTMLInputElement): void {
  flag_focus(field);
  let last_zone: AuthorValue;
  follow_value(instance, {
    // What somebody has typed stays as he wrote it, unless it now means another day.
    is_kept() {
      const zone = instance.state('current_tz');
      const is_same = zone === last_zone;
      last_zone = zone;
      return is_same && !!instance.state('has_been_changed');
    },
    write(value) {
      field.value = text_of(instance, value);
    },
  });
  if (!instance.run_mode()) return;
  instance.on_message('set_focus', () => field.focus());
  if (is_datelike_format(format_of(instance))) {
    instance.autorun(() => void instance.state('current_tz', get_timezone(instance)));
  }
  if (format_of(instance) === 'password') follow_strength(instance, field);
  control_typing(instance, field);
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

function control_typing(instance: ElementInstance, field: HTMLInputElement): void {
  const format = format_of(instance);
  if (!usingInputMask(instance)) {
    if (format === 'int_number' || format === 'float_number') {
      make_numeric(field, format === 'int_number');
    }
    return;
  }
  const mask = mask_of(instance);
  instance.autorun(() => {
    const library = use_masks();
    if (!mask || !library) return;
    library(mask.get_mask(getInputMaskOptions(instance))).mask(field);
  });
  if (!has_decimals(instance)) return;
  instance.autorun(() => {
    use_masks();
    const clearMaskOnLostFocus = (instance.state('value') ?? '') === '';
    const { inputmask } = field as MaskedField;
    if (inputmask) Object.assign(inputmask.opts, { clearMaskOnLostFocus });
  });
}
