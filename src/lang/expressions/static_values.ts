import { MAX_EXPRESSION_DEPTH } from '@/constants/lang';
import type { AuthorValue, StoredJSON } from '@/lang/contracts/values';
import { raw_to_child_names, visible_entries } from '@/lang/json/json_keys';
import { expand, S } from '@/lang/json/shrinks';

/** Whether a stored expression has the same value wherever and whenever it is evaluated. */
export function is_static(stored: StoredJSON): boolean {
  return is_static_below(stored, 0);
}

function is_static_below(stored: StoredJSON, depth: number): boolean {
  if (!stored || typeof stored !== 'object') return true;
  // What is nested too deep counts as dynamic, so that evaluation reports it.
  if (depth >= MAX_EXPRESSION_DEPTH) return false;
  const are_static = (parts: StoredJSON) =>
    Object.values(parts).every((part) => is_static_below(part, depth + 1));
  switch (stored[S.type]) {
    case undefined:
    case null:
      return are_static(stored);
    case 'Empty':
    case 'GeoAddress':
      return true;
    case 'TextExpression': {
      const entries: StoredJSON = stored[S.entries] ?? {};
      return Object.values(entries).every(shows_as_stored) && are_static(entries);
    }
    default:
      return false;
  }
}

/** In a text. Values of other types show as their type and the app's language have it. */
const shows_as_stored = (entry: StoredJSON): boolean =>
  entry === null ||
  ['string', 'number'].includes(typeof entry) ||
  ['Empty', 'TextExpression'].includes(entry[S.type]);

/** The static value of a stored expression; null for what has to be evaluated. */
export function get_static(stored: StoredJSON): AuthorValue {
  if (stored == null) return null;
  if (typeof stored !== 'object') return stored;
  switch (stored[S.type]) {
    case undefined:
    case null:
      return get_static_object_literal(stored);
    case 'TextExpression':
      return get_static_text_expression(stored);
    case 'GeoAddress':
      return stored.val;
    default:
      return null;
  }
}

/** The static entries joined; the others add nothing. */
export function get_static_text_expression(stored: StoredJSON): string {
  const entries = stored[S.entries];
  return raw_to_child_names(entries)
    .map((name) => get_static(entries[name]))
    .join('');
}

export function get_static_object_literal(stored: StoredJSON): Record<string, AuthorValue> {
  return Object.fromEntries(
    visible_entries(stored).map(([key, value]) => [expand(key), get_static(value)]),
  );
}
