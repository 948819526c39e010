import type { AuthorValue } from '@/lang/contracts/values';

/*
 * Keys and values of anything: what has none, null included, gives an empty list. So does a text,
 * whose characters are no members.
 */
const members = (value: unknown): Record<string, AuthorValue> =>
  typeof value === 'object' || typeof value === 'function' ? (value ?? {}) : {};

export const object_keys = (value: unknown): string[] => Object.keys(members(value));
export const object_values = (value: unknown): AuthorValue[] => Object.values(members(value));
export const object_entries = (value: unknown): [string, AuthorValue][] =>
  Object.entries(members(value));

export function array_from<T>(value: Iterable<T> | ArrayLike<T>): T[] {
  return Array.from(value);
}
