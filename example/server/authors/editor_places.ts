import { hash } from 'node:crypto';
import { is_record } from '../../../src/u/shared/k_object/kinds.ts';

/** Anything in a definition with short keys. */
export type Stored = unknown;
/** Short keys, from the whole definition down. */
export type Path = readonly string[];

type Places = Record<string, Stored>;

/** Keys are data: "constructor" and "__proto__" may be among them. */
const entry = (value: Stored, key: string): Stored =>
  is_record(value) && Object.hasOwn(value, key) ? value[key] : undefined;

export const value_at = (stored: Stored, path: Path): Stored => path.reduce(entry, stored) ?? null;

/**
 * The definition with another value at the place; null removes what is there. What lies on the way
 * and has no places, as a text, becomes a record, and so does a list. The old definition stays as it is.
 */
export function with_value(stored: Stored, path: Path, value: Stored): Stored {
  const [key, ...below] = path;
  if (key === undefined) return value;
  const old = entry(stored, key);
  const made = with_value(old, below, value) ?? null;
  if (made === (old ?? null)) return stored;
  if (made !== null) return { ...(is_record(stored) && stored), [key]: made };
  const { [key]: _, ...others } = stored as Places;
  return others;
}

/** How one place is answered: by its value, by its keys, or by a hash under which the value is had. */
type Piece = { data: Stored } | { keys: string[] } | { path_version_hash: string };

/** In characters. Larger places come key by key, unless that would be thousands of single words, as in an index. */
const LARGEST = 100_000;
/** Pages and mobile views: each is had by its hash. */
const WHOLE = ['%p3', 'mobile_views'];

export const hash_of = (value: Stored): string => hash('sha256', JSON.stringify(value));

export function piece_at(stored: Stored, path: Path): Piece {
  const data = value_at(stored, path);
  if (!is_record(data)) return { data };
  const can_be_split = !Array.isArray(data) && Object.values(data).some(is_record);
  const is_large = can_be_split && JSON.stringify(data).length > LARGEST;
  if (is_large) return { keys: Object.keys(data) };
  const is_whole = path.length === 2 && WHOLE.includes(path[0] as string);
  return is_whole ? { path_version_hash: hash_of(data) } : { data };
}
