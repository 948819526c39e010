import type { ElementInstance } from '@/core/element_instance';
import { get_custom_tz } from '@/core/timezone_fields';
import { from_address } from '@/geolocation/k_location';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { has_input_timezone_controls_on } from '@/lang/timezone_features';
import { or_throw } from '@/lib';
import { mk_date } from '@/u/shared/dates';
import { own } from '@/u/shared/k_object';
import { start_of } from '@/u/shared/start_of';
import { masks } from '../input_masks';

/** The content formats that authors choose from, with their captions. */
export const input_content_options = {
  text: 'Text',
  email: 'Email',
  password: 'Password',
  int_number: 'Integer',
  float_number: 'Decimal',
  geographic_address: 'Address',
  us_phone: masks.us_phone.caption,
  percentage: masks.percentage.caption,
  currency: masks.currency.caption,
  date: masks.date.caption,
  date_2: masks.date_2.caption,
  numerical_ref: masks.numerical_ref.caption,
};

export const is_datelike_format = (format: unknown): boolean =>
  format === 'date' || format === 'date_2';

/** Of these formats the author may limit the length. */
const has_character_limit = (format: unknown): boolean =>
  !format || format === 'text' || format === 'numerical_ref';

/** How many characters the input takes, where its author limits that. */
export function character_limit(
  instance: ElementInstance,
  read: (instance: ElementInstance, name: string) => AuthorValue = evaluate_property,
): number | undefined {
  const is_limited =
    read(instance, 'limit_number_of_characters') &&
    has_character_limit(instance.get_static_property('content_format'));
  return (is_limited && read(instance, 'character_limit')) || undefined;
}

const formats: Record<string, (value: AuthorValue, instance: ElementInstance) => AuthorValue> = {
  int_number: (value) => Math.round(Number.parseFloat(value)),
  // The address is looked up only where it is read: there the answer can be waited for.
  geographic_address: (value) => () => from_address(value?.trim?.() ?? value),
  date: (value, instance) => mk_date(value, get_timezone(instance)),
  date_2: (value, instance) => mk_date(value, get_timezone(instance)),
};

/** The value that a text, or the author's own content, has in the input's content format. */
export function format_input_content(instance: ElementInstance, value: AuthorValue): AuthorValue {
  const format = instance.get_static_property('content_format');
  const read = has_character_limit(format) ? within_limit : own(formats, format);
  const formatted = read ? read(value, instance) : value;
  return Number.isNaN(formatted) ? null : formatted;
}

function within_limit(value: AuthorValue, instance: ElementInstance): AuthorValue {
  const limit = character_limit(instance, (_, name) => instance.get_static_property(name));
  return limit && value?.length > limit ? start_of(value, limit) : value;
}

/** The time zone in which the input reads and shows dates. */
export function get_timezone(instance: ElementInstance): string | null {
  if (!has_input_timezone_controls_on()) return or_throw().current_timezone();
  return get_custom_tz({
    static_eval: (field) => instance.get_static_property(field),
    dynamic_eval: (field) => evaluate_property(instance, field),
    not_overridden: true,
  });
}

const date_masks: Record<string, string> = {
  number1: 'd/mm/yyyy',
  number2: 'm/dd/yyyy',
  alpha: 'd mmmm, yyyy',
  alphalong: 'dddd, d mmmm, yyyy',
  alphashort: 'd-mmm-yyyy',
  us_short: 'mmmm d, yyyy',
  us_long: 'dddd, mmmm d, yyyy',
};

/** How a date input writes its date. */
export function get_dateFormat_fmt_string(instance: ElementInstance, choice: string): string {
  if (choice === 'custom') return String(instance.get_static_property('custom_format') ?? '');
  return own(date_masks, choice) ?? '';
}
