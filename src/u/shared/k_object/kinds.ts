import type { AuthorValue } from '@/lang/contracts/values';

type Dynamic = Record<string, AuthorValue>;

/** Lists and dates count; functions don't. */
export function is_record(value: unknown): value is Dynamic {
  return typeof value === 'object' && value !== null;
}

/** A record as a literal or a JSON text makes it: no list, no date, no object of a class. */
export function is_plain_record(value: unknown): value is Dynamic {
  if (!is_record(value)) return false;
  const base = Object.getPrototypeOf(value);
  return base === Object.prototype || base === null;
}

export function has_a_key(value: unknown): boolean {
  if (is_record(value)) for (const _ in value) return true;
  return false;
}

export function not_empty(value: unknown): boolean {
  return is_record(value) && Object.keys(value).length > 0;
}

/** True only for an object without keys: an empty text, null and absent are not "empty". */
export function is_empty(value: unknown): boolean {
  return is_record(value) && Object.keys(value).length === 0;
}

/** Nothing, or a text without letters. */
export const is_blank = (value: unknown): boolean => value == null || value === '';

/** Identifies its content by a text, as the things of a database do. */
export interface HasUniqueString {
  toUniqueString(): string;
}

export function has_unique_string(value: unknown): value is HasUniqueString {
  return (
    (is_record(value) || typeof value === 'function') &&
    typeof (value as Partial<HasUniqueString>).toUniqueString === 'function'
  );
}
