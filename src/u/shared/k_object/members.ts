import type { AuthorValue } from '@/lang/contracts/values';
import { is_record } from './kinds';

/** A member of the record itself: names from outside include "constructor". Texts have none. */
export function own<T>(
  record: Readonly<Record<string, T>> | null | undefined,
  name: string,
): T | undefined {
  return is_record(record) && Object.hasOwn(record, name) ? record[name] : undefined;
}

/** A JSON text may hold "__proto__": as any other name, it ends up as a member. */
export function set_own(record: Record<string, AuthorValue>, name: string, value: unknown): void {
  if (name !== '__proto__') record[name] = value;
  else {
    const plain = { value, configurable: true, enumerable: true, writable: true };
    Object.defineProperty(record, name, plain);
  }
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
