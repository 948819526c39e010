import { has_unique_string, is_record } from './kinds';

/**
 * Equality of dynamic values. Two records are equal only when they are the same record, or when
 * they identify themselves: only the first is asked `is_equal_to`, so order may matter.
 */
export function compare(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (is_record(a) && typeof a.is_equal_to === 'function') return a.is_equal_to(b);
  if (has_unique_string(a) && has_unique_string(b))
    return a.toUniqueString() === b.toUniqueString();
  if (Array.isArray(a) && Array.isArray(b)) return same_items(a, b);
  return a instanceof Date && b instanceof Date && a.getTime() === b.getTime();
}

function same_items(a: readonly unknown[], b: readonly unknown[]): boolean {
  if (a.length !== b.length) return false;
  for (let index = 0; index < a.length; index++) if (!compare(a[index], b[index])) return false;
  return true;
}
