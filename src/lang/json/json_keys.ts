import { INVISIBLE_KEYS, OBJECT_MARKER } from '@/constants/app_json';
import { is_record } from '@/u/shared/k_object';

const escapes = new Map([
  ['.', '^{p1}'],
  ['^', '^{c1}'],
]);

/** Frees a key from the characters that separate the keys of a path. */
export function escape_app_json_key(key: string): string {
  return key.replace(/[.^]/g, (character) => escapes.get(character) as string);
}

export function unescape_app_json_key(key: string): string {
  return key.replace(/\^\{([pc])1\}/g, (_, letter) => (letter === 'p' ? '.' : '^'));
}

/** The members of a record as stored, without those that only mark it. */
export function visible_entries<T>(record: Record<string, T>): Array<[name: string, member: T]> {
  return Object.entries(record).filter(([name]) => !INVISIBLE_KEYS.has(name));
}

/** The stored properties by name. One may be called "length", which marks a list elsewhere. */
export function property_entries<T>(properties: Record<string, T>): Array<[name: string, T]> {
  return Object.entries(properties).filter(([name]) => name !== OBJECT_MARKER);
}

/** Names of the places in a stored value, in order. */
export function raw_to_child_names(value: unknown): string[] {
  if (!is_record(value)) return [];
  if (Array.isArray(value)) return Array.from(value, (_, index) => String(index));
  const stored = Object.keys(value);
  // Most lists have no gaps. Evaluation asks for the parts of a text whenever it writes it.
  const is_dense = stored.every((key, at) => key === String(at) && value[key] !== undefined);
  if (is_dense) return stored;
  const is_place = (key: string) => value[key] !== undefined && !INVISIBLE_KEYS.has(key);
  // Nodes keep these lists, and `filter` gives one with room to grow.
  const keys = stored.every(is_place) ? stored : stored.filter(is_place);
  const length = list_length(keys);
  return length ? Array.from({ length }, (_, index) => String(index)) : keys.sort();
}

/**
 * Lists are stored as records with positions for keys, removed items left out: these count as
 * places too. Nothing for a record that is no list, or one that has too many gaps.
 */
function list_length(keys: string[]): number | undefined {
  let last = -1;
  for (const key of keys) {
    const position = Number(key);
    if (!Number.isInteger(position) || String(position) !== key) return undefined;
    last = Math.max(last, position);
  }
  return last < 100 * keys.length ? last + 1 : undefined;
}
