/*
 * Turns numbers into the text that a field shows, and such text back into numbers, by the
 * element's content format and the app's locale. Both ways share `show_number`: reading formats
 * what was typed and parses the result again, so value and display agree on decimals.
 */
import { type InputMask, to_percent } from '@/core/core_elements/shared/input_masks';
import type { ElementInstance } from '@/core/element_instance';
import { round } from '@/db/in_memory/numeric_operations';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { or_throw } from '@/lib';
import { DEFAULT_PRECISION } from '@/u/shared/numbers';

const format_of = (instance: ElementInstance): string =>
  instance.get_static_property('content_format');

/** Reactive. */
const prefix_of = (instance: ElementInstance): string =>
  format_of(instance) === 'currency' ? (evaluate_property(instance, 'currency_symbol') ?? '') : '';

/** Nothing where a number has as many as it needs. */
function decimals_of(instance: ElementInstance): number | undefined {
  const format = format_of(instance);
  if (format === 'currency') return 2;
  if (format === 'int_number') return 0;
  // A missing or negative choice means no fixed number of decimals, and more than 20 are cut to
  // 20: -1 gives undefined, 0 gives 0, 25 gives 20.
  const chosen = instance.get_static_property('decimal_place') ?? -1;
  return chosen >= 0 ? Math.min(chosen, 20) : undefined;
}

/** Reactive: a number as the author has it written. */
export function show_number(instance: ElementInstance, value: AuthorValue): string {
  const locale = or_throw().locale();
  const format = format_of(instance);
  const given = locale.parse_float(format === 'percentage' ? to_percent(value) : value);
  if (Number.isNaN(given)) return String(value ?? '');

  const decimals = decimals_of(instance);
  // Whole-number fields cut and don't round: -3.7 becomes -3. The sign is taken off for formatting
  // and put before the prefix at the end, so -5 with the symbol $ begins with "-$".
  const precise = format === 'int_number' ? Math.trunc(given) : without_noise(given);
  const number = decimals === undefined ? precise : round(precise, decimals);
  const is_fixed = format !== 'currency' || instance.get_static_property('always_show_decimals');
  const text = locale.format_number(Math.abs(number), is_fixed ? decimals : undefined);

  const is_plain = format === 'int_number' || format === 'float_number';
  const is_grouped = !is_plain || instance.get_static_property('show_thousands');
  const digits = is_grouped ? text : text.replaceAll(locale.group_separator, '');
  const suffix = format === 'percentage' ? '%' : '';
  return `${number < 0 ? '-' : ''}${prefix_of(instance)}${digits}${suffix}`;
}

/**
 * The precision counts significant digits, not decimals. Safe integers skip this, so that none of
 * their digits are lost.
 */
const without_noise = (number: number): number =>
  Number.isSafeInteger(number) ? number : Number(number.toPrecision(DEFAULT_PRECISION));

/** The number that somebody means by the text, with no more decimals than the field will show. */
export function read_number(instance: ElementInstance, mask: InputMask, text: string): AuthorValue {
  // The prefix has to go before the mask parses. If the mask then reads 3.7 in an `int_number`
  // field, `show_number` makes "3" of it, and the second reading returns 3.
  const read = (text: string) => mask.parse_val(text.replace(prefix_of(instance), ''));
  return read(show_number(instance, read(text)));
}
