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

/** A member of the record itself: names from outside include "constructor". Texts have none. */
export function own<T>(
  record: Readonly<Record<string, T>> | null | undefined,
  name: string,
): T | undefined {
  return is_record(record) && Object.hasOwn(record, name) ? record[name] : undefined;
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

/** Names of all members, operations and hidden ones included, from the value up to `stop`. */
export function all_keys(value: unknown, stop: unknown = Object.prototype): string[] {
  const names: string[] = [];
  for (let level = value; level != null && level !== stop; level = Object.getPrototypeOf(level)) {
    names.push(...Object.getOwnPropertyNames(level));
  }
  return names;
}

/** The value found by following the keys, or null as soon as one leads nowhere. */
export function extract_from_object(value: AuthorValue, keys: readonly string[]): AuthorValue {
  let found = value;
  for (const key of keys) found = own(found, key) ?? null;
  return found;
}

/** Visits the value and everything in it, parents first. Paths read ".a.0.b"; no cycles. */
export function walk(
  value: AuthorValue,
  visitor: (value: AuthorValue, path: string) => void,
  path = '',
): void {
  visitor(value, path);
  if (!is_record(value)) return;
  for (const key of Object.keys(value)) walk(value[key], visitor, `${path}.${key}`);
}

/** The value must be free of cycles. */
export function deep_freeze(value: unknown): void {
  if (!is_record(value)) return;
  Object.freeze(value);
  for (const member of Object.values(value)) deep_freeze(member);
}

export function make_new<A extends unknown[], T>(type: new (...args: A) => T): (...args: A) => T {
  return (...args) => new type(...args);
}
