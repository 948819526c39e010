/*
 * Holds what yes/no types share: reading a value, showing it, and the operators on it. Nearly
 * everything goes through `to_bool`, which has three results: true, false, and null for what can't
 * be read. Each user of it decides what null means: an empty text on display, false for plugin
 * code, and a value of its own in "and" and "or".
 */
import { COMPOSER_INPUT_TYPES } from '@/constants/composer';
import type { KtypePlugin } from '@/lang/contracts/ktype';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import { S } from '@/lang/json/shrinks';
import { or_throw } from '@/lib';

/**
 * Looked up in lower case, so "YES" is true. Spaces are not trimmed, so " yes" is not found and
 * reads as null.
 */
const words = new Map([
  ['yes', true],
  ['true', true],
  ['no', false],
  ['false', false],
]);

/** Null for whatever says neither yes nor no, numbers included. */
export function to_bool(value: AuthorValue): boolean | null {
  if (typeof value === 'boolean') return value;
  return typeof value === 'string' ? (words.get(value.toLowerCase()) ?? null) : null;
}

/** In the app's language. */
export function render_bool(value: AuthorValue): string {
  const flag = to_bool(value);
  return flag === null ? '' : or_throw().get_text('BUILT_IN', flag ? 'YES' : 'NO');
}

/**
 * Compares what the values say: "yes" equals true. Two values that can't be read are equal to each
 * other, as both give null.
 */
export const bool_equals = (a: AuthorValue, b: AuthorValue) => to_bool(a) === to_bool(b);

/** What the stored type and the system's own have in common. */
export const yes_no_members = {
  display: () => 'yes / no',
  runmode_display: render_bool,
  // With the option set, the word in the app's language is exported; otherwise the value itself,
  // with false for a missing one.
  export_to_string: (value, options) =>
    options?.booleans_yes_no ? render_bool(value) : (value ?? false),
  equals: bool_equals,
  get_sample: () => true,
  cast: to_bool,
  get_JS_object: (value) => to_bool(value) ?? false,
  convert_to_kestro_instance: to_bool,
  composer_input_type: COMPOSER_INPUT_TYPES.BOOLEAN,
} satisfies Partial<KtypePlugin>;

const connective = {
  section: 'Operators',
  ret_ktype: 'sys.bool',
  arg_ktype: 'sys.bool',
};

/** Of a value that is neither yes nor no, that. */
export const and_message: MessageSpec = {
  ...connective,
  description: ' and ',
  fn: (value, arg) => {
    // The left side decides unless it is true: false and null are returned without looking at the
    // right side. "yes" and "maybe" gives null.
    const flag = to_bool(value);
    return flag ? to_bool(arg) : flag;
  },
};

export const or_message: MessageSpec = {
  ...connective,
  description: ' or ',
  // Unless the left side is true, the result is whatever the right side reads as, so false or
  // "maybe" gives null, and "maybe" or "no" gives false.
  fn: (value, arg) => to_bool(value) || to_bool(arg),
};

/** A new use starts with these texts, which the author then changes. */
const literal = (text: string) => ({ [S.type]: 'TextExpression', [S.entries]: { 0: text } });

export const format_boolean_message: MessageSpec = {
  description: ':formatted as text',
  section: 'Other Operators',
  ret_ktype: 'text',
  spot_data: 'SlidableAtom',
  field_names: { formatting_for_true: { default: 'yes' }, formatting_for_false: { default: 'no' } },
  properties: { formatting_for_true: literal('yes'), formatting_for_false: literal('no') },
  // Strictly true picks the first text, so null gets the one for false. An empty text set by the
  // author is kept, as `??` replaces only null and undefined.
  fn: (value, _arg, { formatting_for_true, formatting_for_false }) =>
    (value === true ? formatting_for_true : formatting_for_false) ?? '',
};

export const format_boolean_number_message: MessageSpec = {
  description: ':formatted as number',
  section: 'Other Operators',
  ret_ktype: 'number',
  spot_data: 'SlidableAtom',
  field_names: { formatting_for_true: { default: 1 }, formatting_for_false: { default: 0 } },
  // Chosen in the same way as the text above, with 0 where no number is given.
  fn: (value, _arg, { formatting_for_true, formatting_for_false }) =>
    (value === true ? formatting_for_true : formatting_for_false) ?? 0,
};
