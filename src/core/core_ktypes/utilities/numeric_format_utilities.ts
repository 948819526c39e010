import type { FieldRecord } from '@/lang/contracts/fields';
import { SEPARATORS } from './stored_names';

/** The properties of ":formatted as" on numbers. */
export const format_number_names: Record<string, FieldRecord> = {
  formatting_type: { default: 'number' },
  decimal_place: { optional: true },
  decimal_separator: { default: '.' },
  thousand_separator: { optional: true },
  negative_parenthese: { default: false },
  currency_symbol: { optional: true },
};

/** The text behind each choice of the author. */
export const decimal_separators = SEPARATORS;
export const thousand_separators = SEPARATORS;
