/*
 * Reads a stored property without evaluating it, by a reader chosen from the type of its record.
 * Plain values and records of other types come back unchanged, so a caller may still receive a
 * stored expression.
 */
import type { AuthorValue, StoredJSON } from '@/lang/contracts/values';
import { raw_to_child_names } from '@/lang/json/json_keys';
import { S } from '@/lang/json/shrinks';
import * as logger from '@/logger';
import { is_record } from '@/u/shared/k_object';

/** What a stored property says without evaluation; one that needs it, as it is stored. */
export function static_property(stored: StoredJSON): AuthorValue {
  const reader = is_record(stored) ? readers.get(stored[S.type]) : undefined;
  return reader ? reader(stored) : stored;
}

const readers = new Map<unknown, (stored: StoredJSON) => AuthorValue>([
  ['Empty', () => null],
  ['GeoAddress', (stored) => stored.val],
  ['TextExpression', join_parts],
]);

function join_parts(_raw: StoredJSON): string {
  const as_text = (part: unknown) => {
    if (!is_record(part)) return String(part ?? '');
    logger.verbose('stringifying object object', { _raw });
    return '[object Object]';
  };
  // Child names leave out `length`, so `{ 0: 'Hello', length: 1 }` gives "Hello"; a text without
  // entries gives an empty string.
  const entries = _raw[S.entries];
  return raw_to_child_names(entries)
    .map((name) => as_text(entries[name]))
    .join('');
}
