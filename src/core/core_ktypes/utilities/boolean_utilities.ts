import type { AuthorValue, MessageSpec } from '@/lang/types';
import { or_throw } from '@/lib';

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

export const bool_equals = (a: AuthorValue, b: AuthorValue) => to_bool(a) === to_bool(b);

/** A new use starts with these texts, which the author then changes. */
const literal = (text: string) => ({ '%x': 'TextExpression', '%e': { 0: text } });

export const format_boolean_message: MessageSpec = {
  description: ':formatted as text',
  section: 'Other Operators',
  ret_ktype: 'text',
  spot_data: 'SlidableAtom',
  field_names: { formatting_for_true: { default: 'yes' }, formatting_for_false: { default: 'no' } },
  properties: { formatting_for_true: literal('yes'), formatting_for_false: literal('no') },
  fn: (value, _arg, { formatting_for_true, formatting_for_false }) =>
    (value === true ? formatting_for_true : formatting_for_false) ?? '',
};

export const format_boolean_number_message: MessageSpec = {
  description: ':formatted as number',
  section: 'Other Operators',
  ret_ktype: 'number',
  spot_data: 'SlidableAtom',
  field_names: { formatting_for_true: { default: 1 }, formatting_for_false: { default: 0 } },
  fn: (value, _arg, { formatting_for_true, formatting_for_false }) =>
    (value === true ? formatting_for_true : formatting_for_false) ?? 0,
};
