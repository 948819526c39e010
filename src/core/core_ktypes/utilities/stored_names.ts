import { own } from '@/u/shared/k_object';

/*
 * Names that stored apps hold and that no other place fixes. Change one here, and apps that use it
 * are read otherwise.
 */

/** Operators of ranges. Those that take one point of the range's type end in "_point". */
export const RANGE_OPERATORS = {
  start: 'start',
  end: 'end',
  equals: 'equals',
  not_equals: 'not_equals',
  contains_point: 'range_contains_point',
  contains: 'range_contains',
  contained_by: 'range_contained_by',
  overlaps: 'range_overlaps',
  greater_than: 'range_greater_than',
  greater_than_point: 'range_greater_than_point',
  less_than: 'range_less_than',
  less_than_point: 'range_less_than_point',
  is_empty: 'is_empty',
  is_not_empty: 'is_not_empty',
} as const;

/** What an author may have chosen as a separator, and the text that it stands for. */
export const SEPARATORS: Record<string, string> = {
  '.': '.',
  point: '.',
  dot: '.',
  period: '.',
  ',': ',',
  comma: ',',
  ' ': ' ',
  space: ' ',
  blank: ' ',
  "'": "'",
  apostrophe: "'",
  none: '',
};

/** In any case. Another text is a separator as it stands. */
export function separator_text(choice: string): string {
  return own(SEPARATORS, choice.toLowerCase()) ?? choice;
}
