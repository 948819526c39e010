import type { AuthorValue } from '@/lang/contracts/values';
import { incremental_for_each } from './incremental';
import { is_plain_record } from './k_object';
import { to_num } from './k_string';

/** Significant decimal digits that binary arithmetic leaves clean. */
export const DEFAULT_PRECISION = 15;

/**
 * Equal as an author sees it: 0.1 + 0.2 is 0.3. Two values that hold no number are equal. Zero
 * and whole numbers have no binary noise and equal only themselves, so that long ids stay apart.
 */
export function num_equals(a: AuthorValue, b: AuthorValue): boolean {
  const x = to_num(a);
  const y = to_num(b);
  if (x === y) return true;
  if (!x || !y || (Number.isSafeInteger(x) && Number.isSafeInteger(y))) return false;
  const size = Math.min(Math.abs(x) + Math.abs(y), Number.MAX_VALUE);
  const difference = Math.abs(x - y);
  // Without a difference the two are of different kinds: true passes as 1 but is no number.
  return difference > 0 && difference / size < 1e-15;
}

/**
 * Rounds every number inside the value in place; `counter` counts those that stood in records.
 * Whole numbers stay exact: they may be ids.
 */
export function round_all(value: AuthorValue, counter = { count: 0 }): void {
  const round_entry = (entry: AuthorValue, key: string | number, holder: AuthorValue) => {
    if (typeof entry === 'number') holder[key] = rounded(entry);
    else round_all(entry, counter);
  };
  if (Array.isArray(value)) incremental_for_each(value, round_entry);
  else if (is_plain_record(value)) {
    for (const [key, entry] of Object.entries(value)) {
      round_entry(entry, key, value);
      if (typeof entry === 'number') counter.count++;
    }
  }
}

function rounded(number: number): number {
  return Number.isSafeInteger(number) ? number : Number(number.toPrecision(DEFAULT_PRECISION));
}

/**
 * The shortest text with so many significant digits, exponent form outside of 1e-6 to 10^digits. A
 * whole number that the default digits would change may be an id, and keeps all of its own.
 */
export function dec_to_string(number: number, digits = DEFAULT_PRECISION): string {
  const text = number.toPrecision(digits);
  if (digits === DEFAULT_PRECISION && Number.isSafeInteger(number) && Number(text) !== number) {
    return String(number);
  }
  return text.replace(/\.(\d*?)0*(?=e|$)/, (_, fraction) => (fraction ? `.${fraction}` : ''));
}
