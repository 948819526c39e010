import type { AuthorValue } from '@/lang/contracts/values';
import { to_num } from '@/u/shared/k_string';

/*
 * Positions count 16-bit units. No count, or zero, leaves the text whole; a count that is no number
 * leaves nothing. An emoji has two units: half of one is no character, and is left out.
 */
const half_at_start = /^[\udc00-\udfff]/;
const half_at_end = /[\ud800-\udbff]$/;

/** The first units; of a negative count, all but so many at the end. */
export function first_units(text: string, count: AuthorValue): string {
  if (!count || to_num(count) === 0) return text;
  return text.slice(0, to_num(count) ?? 0).replace(half_at_end, '');
}

export function last_units(text: string, count: AuthorValue): string {
  if (!count || to_num(count) === 0) return text;
  return text.slice(Math.max(0, text.length - (to_num(count) ?? 0))).replace(half_at_start, '');
}
