type Comparison<T> = (a: T, b: T) => number;

/** Orders numbers and texts, null and absent first. Sorting treats what it can't tell as equal. */
export function compare(a: unknown, b: unknown): number {
  if (a == null || b == null) return Number(a != null) - Number(b != null);
  if (typeof a === 'number') return typeof b === 'number' ? a - b : Number.NaN;
  if (typeof a === 'string') return a < (b as string) ? -1 : Number(a > (b as string));
  return Number.NaN;
}

/** Keeps null and absent from the comparison: they sort last, or first in that mode. */
export function filterNulls<T>(
  comparison: Comparison<T>,
  mode?: 'first' | 'last',
): Comparison<T | null | undefined> {
  const null_before_value = mode === 'first' ? -1 : 1;
  return (a, b) => {
    if (a == null) return b == null ? 0 : null_before_value;
    return b == null ? -null_before_value : comparison(a, b);
  };
}

export function create_sort_function<T, K>(
  key: (item: T) => K,
  comparison: Comparison<K> = compare,
): Comparison<T> {
  return (a, b) => comparison(key(a), key(b));
}
