import type { AuthorValue } from '@/lang/contracts/values';
import { to_num } from '@/u/shared/k_string';

/*
 * Positions count 16-bit units. No count, or zero, leaves the text whole; a count that is no number
 * leaves nothing.
 */

/** The first units; of a negative count, all but so many at the end. */
export function first_units(text: string, count: AuthorValue): string {
  if (!count || to_num(count) === 0) return text;
  return text.slice(0, to_num(count) ?? 0);
}

export function last_units(text: string, count: AuthorValue): string {
  if (!count || to_num(count) === 0) return text;
  return text.slice(Math.max(0, text.length - (to_num(count) ?? 0)));
}
