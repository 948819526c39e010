import type { StoredJSON } from '@/lang/contracts/values';
import { error, warn } from '@/logger';
import { is_record, own, set_own } from '@/u/shared/k_object';

/*
 * Stored values, as the server keeps them. What is null is not there; a list and a record of the same
 * places are equal, since a list becomes such a record as soon as one of its places is written.
 */

/** Of the values that are looked at, for reports about what can't be stored. */
export interface Compared {
  base_path?: string;
  warn_only?: boolean;
}

/** The value, or null for what no JSON text holds. */
function storable(value: StoredJSON, { base_path, warn_only }: Compared): StoredJSON {
  if (value === undefined) return null;
  if (typeof value !== 'function' && !(typeof value === 'number' && !Number.isFinite(value))) {
    return value;
  }
  const report = warn_only ? warn : error;
  report("The app's definition can't hold this", { path: base_path, type: typeof value });
  return null;
}

/** A copy with nothing but what the server keeps. */
export function simplify_data(given: StoredJSON, base_path = '', warn_only = false): StoredJSON {
  const value = storable(given, { base_path, warn_only });
  if (!is_record(value)) return value;
  if (Array.isArray(value)) return value.map((item) => simplify_data(item, base_path, warn_only));
  const copy = {};
  for (const key of Object.keys(value)) {
    const member = simplify_data(value[key], base_path, warn_only);
    if (member !== null) set_own(copy, key, member);
  }
  return copy;
}

export function delete_key(record: object, key: string): void {
  Reflect.deleteProperty(record, key);
}

/** Whether the server would keep the two alike. */
export function firebase_compare(a: StoredJSON, b: StoredJSON, options: Compared = {}): boolean {
  if (a === b) return true;
  return compare_simplified(storable(a, options), storable(b, options), options);
}

export function compare_simplified(a: StoredJSON, b: StoredJSON, options: Compared = {}): boolean {
  if (a === b) return true;
  if (!is_record(a) || !is_record(b)) return (a ?? null) === (b ?? null);
  const is_equal = (key: string) => firebase_compare(own(a, key), own(b, key), options);
  return (
    Object.keys(a).every(is_equal) &&
    Object.keys(b).every((key) => Object.hasOwn(a, key) || is_equal(key))
  );
}

/**
 * The value with another one at the place below it, changed in place as far as it has places. Null
 * removes. What has none, as a text, becomes a record, and so does a list.
 */
export function with_value_at(
  value: StoredJSON,
  path: readonly string[],
  entry: StoredJSON,
): StoredJSON {
  const [key, ...below] = path;
  if (key === undefined) return entry;
  const old = own(value, key) ?? null;
  const made = with_value_at(old, below, entry) ?? null;
  if (made === old) return value;
  const record = is_record(value) && !Array.isArray(value) ? value : { ...as_places(value) };
  if (made === null) delete_key(record, key);
  else set_own(record, key, made);
  return record;
}

const as_places = (value: StoredJSON) => (Array.isArray(value) ? value : {});
