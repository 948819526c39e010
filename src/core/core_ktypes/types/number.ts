/*
 * Builds the plugin of the number type: conversions from loose values, and a table of operators
 * that work on them. Arithmetic operands pass through `number`, which reads an absent side as
 * zero, while conversions and formatting use `to_number` and keep null apart. `orders`, `computes`
 * and `rounds` wrap plain functions on two numbers or one into message specs. Formatted output
 * runs from `format` through `write_digits` to `with_decimals`, which fixes the number of decimals
 * before separators, signs and symbols are added.
 */
import { COMPOSER_INPUT_TYPES } from '@/constants/composer';
import { legacy_currency_symbols } from '@/constants/currency';
import { generate_JS_to_kestro_error } from '@/core/core_elements/core_elements_utilities/plain_values';
import { build_simple } from '@/core/core_ktypes/utilities/build_simple';
import {
  compares,
  equals,
  is_empty,
  is_not_empty,
  not_equals,
} from '@/core/core_ktypes/utilities/common_messages';
import { format_number_names } from '@/core/core_ktypes/utilities/numeric_format_utilities';
import { cast_range } from '@/core/core_ktypes/utilities/range_utilities';
import { separator_text } from '@/core/core_ktypes/utilities/stored_names';
import { as_on_paper, decimal_sum, quotient, round } from '@/db/in_memory/numeric_operations';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { own } from '@/u/shared/k_object';
import { add_thousand_sep, to_num } from '@/u/shared/k_string';
import { dec_to_string, num_equals } from '@/u/shared/numbers';

type Properties = Record<string, AuthorValue>;

/** `to_num` lets a value of another kind through when it reads as a number: true, from an API. */
function to_number(value: AuthorValue): number | null {
  // Null has to be caught before the conversion, since `Number(null)` would make a zero of it. A
  // true that comes through becomes 1.
  const known = to_num(value);
  return known === null ? null : Number(known);
}

/** An absent side counts as zero. */
const number = (value: AuthorValue): number => to_number(value) ?? 0;

/** In the notation of the app's language, without groups of digits. */
function show(value: AuthorValue): string {
  // Null gives an empty text, but zero is a known number and is written out.
  const known = to_number(value);
  return known === null ? '' : or_throw().locale().format_decimal(known);
}

/**
 * The table is evaluated as the module loads, before the lines below it. It can call `orders`,
 * `computes` and `rounds` and pass on `remainder` because they are hoisted function declarations;
 * as constants they would not be initialised yet.
 */
export default build_simple('number', {
  display: () => 'number',
  runmode_display: show,
  equals: num_equals,
  get_sample: () => 42,
  cast: to_number,
  get_JS_object: to_number,
  JS_to_kestro(value) {
    // Null and undefined are accepted as no number. Another value that can't be read as a number
    // goes to the error helper, and a 0 gets through because `??` reacts to null, not to zero.
    if (value == null) return null;
    return to_number(value) ?? generate_JS_to_kestro_error('number', value);
  },
  convert_to_kestro_instance: to_number,
  composer_input_type: COMPOSER_INPUT_TYPES.NUMBER,
  can_sort: true,
  storable: true,
  bindable: false,
  messages: {
    format_number: {
      // With a node, the sample 1028.58 is formatted by the node's own settings, so the label
      // shows their effect; without one, dots stand in for it.
      description: (node) =>
        `:formatted as${node ? ` ${format('1028.58', preview(node))}` : '...'}`,
      ret_ktype: 'text',
      spot_data: 'SlidableAtom',
      field_names: format_number_names,
      fn: (value, _arg, properties) => format(value, properties),
    },
    equals: equals('number', num_equals),
    not_equals: not_equals('number', num_equals),
    greater_than: orders(' > ', (a, b) => a > b, false),
    greater_or_equal_than: orders(' ≥ ', (a, b) => a > b, true),
    less_than: orders(' < ', (a, b) => a < b, false),
    less_or_equal_than: orders(' ≤ ', (a, b) => a < b, true),
    plus: computes(' + ', (a, b) => decimal_sum([a, b])),
    minus: computes(' - ', (a, b) => decimal_sum([a, -b])),
    times: computes(' * ', (a, b) => as_on_paper(a * b)),
    divide: computes(' / ', quotient),
    power: computes(' ^ ', (a, b) => as_on_paper(a ** b)),
    round: computes(' rounded to ', round),
    floor: rounds(':floor ', Math.floor),
    ceil: rounds(':ceiling ', Math.ceil),
    to_range: {
      description: '<- range ->',
      section: 'Other Operators',
      ret_ktype: 'number_range',
      arg_ktype: 'number',
      fn: (value, arg) => cast_range([value, arg], to_num, (end) => end),
    },
    max: computes(' <- max -> ', Math.max, 'Other Operators'),
    min: computes(' <- min -> ', Math.min, 'Other Operators'),
    modulo: computes(' <- modulo -> ', remainder, 'Other Operators'),
    is_empty: is_empty('Other Operators'),
    is_not_empty: is_not_empty('Other Operators'),
  },
});

/** Numbers that differ by binary noise only are neither greater nor less. */
function orders(
  description: string,
  test: (value: number, arg: number) => boolean,
  when_equal: boolean,
): MessageSpec {
  // Equality is tested first, so "greater" and "greater or equal" can share one test and differ in
  // `when_equal` alone: for 5 and 5 the first gives false, the second true. `num_equals` gets the
  // raw values, whereas `test` sees an absent side as zero.
  return compares(description, 'number', (value, arg) =>
    num_equals(value, arg) ? when_equal : test(number(value), number(arg)),
  );
}

/** A result that is no finite number, as of a division by zero, is none. */
function computes(
  description: string,
  compute: (value: number, arg: number) => number,
  section = 'Operators',
): MessageSpec {
  return {
    description,
    section,
    ret_ktype: 'number',
    arg_ktype: 'number',
    // An absent operand takes part as zero, also for max and min: the max of nothing and -3 is 0.
    fn: (value, arg) => to_num(compute(number(value), number(arg))),
  };
}

function rounds(description: string, round_it: (value: number) => number): MessageSpec {
  return {
    description,
    section: 'Operators',
    ret_ktype: 'number',
    // `as_on_paper` has to come first: `Math.ceil` alone would lift 3.0000000000000004 to 4. An
    // absent value is rounded as zero and so gives 0, not null.
    fn: (value) => round_it(as_on_paper(number(value))),
  };
}

/** As for whole numbers: 0.3 holds 0.1 without a remainder. */
function remainder(value: number, divisor: number): number {
  // Both sides are scaled by the same power of ten until neither has decimals. For 5.5 and 2 the
  // factor is 10, so 55 % 20 = 15, which is scaled back to 1.5.
  const factor = 10 ** Math.max(decimals_of(value), decimals_of(divisor));
  // The products can carry noise themselves, as 0.57 * 100 gives 56.99999999999999, so they are
  // rounded to the whole number meant.
  const [whole, by] = [Math.round(value * factor), Math.round(divisor * factor)];
  // Past the safe integers the scaled values are no longer exact, so the plain `%` is used. A
  // divisor of zero gives NaN on either path, which `computes` then turns into none. The sign
  // follows the value: -7 by 3 leaves -1.
  const are_exact = [whole, by].every(Number.isSafeInteger);
  return are_exact ? (whole % by) / factor : value % divisor;
}

function decimals_of(value: number): number {
  // Handles exponents too: "1.5e-7" has one digit in its fraction and an exponent of -7, so 1 + 7
  // = 8 decimals. A whole number matches with both groups empty and gives 0.
  const [, fraction = '', exponent = 0] =
    /(?:\.(\d+))?(?:e(.+))?$/.exec(dec_to_string(value)) ?? [];
  return Math.max(0, fraction.length - Number(exponent));
}

function format(value: AuthorValue, properties: Properties): string {
  // Without a number there is no text at all, not even a percent sign or a currency symbol.
  const known = to_number(value);
  if (known === null) return '';
  const { formatting_type, negative_parenthese, currency_symbol } = properties;
  // Multiplying by 100 can bring in binary noise, which would show when no number of decimals is
  // set.
  const exact = formatting_type === 'percentage' ? as_on_paper(known * 100) : known;
  // A debt of less than half a cent is none, and has no sign.
  const shown = Number(with_decimals(exact, properties.decimal_place)) ? exact : 0;
  // Parentheses replace the minus sign, so the digits are written from the positive value below.
  const in_parentheses = !!negative_parenthese && shown < 0;

  let text = write_digits(in_parentheses ? -shown : shown, properties);
  if (formatting_type === 'percentage') text += '%';
  if (in_parentheses) text = `(${text})`;
  if (formatting_type !== 'currency' || !currency_symbol) return text;

  const symbol = own(legacy_currency_symbols, currency_symbol) ?? currency_symbol;
  // The minus goes before the symbol: -5 with "$" becomes "-$5". In parentheses the symbol stays
  // outside, as in "$(5)".
  return shown < 0 && !in_parentheses ? `-${symbol}${text.replace('-', '')}` : symbol + text;
}

function write_digits(value: number, properties: Properties): string {
  const { decimal_separator, thousand_separator } = properties;
  const point = separator_text(decimal_separator || '.');
  // The text is split at the point of JavaScript's notation, so that grouping touches the whole
  // part alone. A number without a fraction leaves nothing to join, and no decimal separator is
  // written.
  const [whole = '', ...fraction] = with_decimals(value, properties.decimal_place).split('.');
  const grouped = thousand_separator
    ? add_thousand_sep(whole, separator_text(thousand_separator))
    : whole;
  return [grouped, ...fraction].join(point);
}

function with_decimals(value: number, decimal_place: AuthorValue): string {
  const decimals = to_num(decimal_place);
  if (decimals === null) return dec_to_string(value);
  // `toFixed` throws for places outside 0 to 100, so the setting is clamped and then cut to a
  // whole number: 2.9 counts as 2 and -1 as 0.
  const places = Math.trunc(Math.min(Math.max(0, decimals), 100));
  // Until version 27 a number was cut by its binary value: 1.045 gave 1.04.
  const rounded = or_throw().kestro_version() >= 28 ? round(value, places) : value;
  // `toFixed` also pads with zeros: 5 at two places is "5.00".
  return rounded.toFixed(places);
}

function preview(node: AuthorValue): Properties {
  // A property that the node doesn't have comes out as undefined, which `format` treats like a
  // setting left open.
  return Object.fromEntries(
    Object.keys(format_number_names).map((name) => [name, node.property(name)?.get_static()]),
  );
}
