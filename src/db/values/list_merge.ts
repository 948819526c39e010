import client_config from '@/client_config';
import { _is_geographic_object } from '@/db/db_utils';
import type { AuthorValue } from '@/lang/contracts/values';
import { error } from '@/logger';
import { is_record } from '@/u/shared/k_object';

/** The most items of a list field. */
export const list_limit = (): number => client_config.MAX_LIST_LENGTH || Number.POSITIVE_INFINITY;

export const is_address = (item: AuthorValue): boolean =>
  is_record(item) && !Array.isArray(item) && _is_geographic_object(item);

/** Says what is wrong where something is no list. */
export function push_list_input_is_valid(
  _node: unknown,
  present: AuthorValue,
  added: AuthorValue,
): boolean {
  if (!Array.isArray(present)) {
    error('path is not array', { original_value: JSON.stringify(present) });
  } else if (!Array.isArray(added)) {
    error('value is not an array', { new_value: JSON.stringify(added) });
  } else return true;
  return false;
}

/** Stored items are added, each once, until the list is full. */
export function merge_into_single_list(
  present: AuthorValue[],
  added: AuthorValue[],
): { list: AuthorValue[]; is_full: boolean } {
  const list = [...present];
  const held = new Set(list.map(identity));
  const limit = list_limit();
  for (const item of added) {
    const own = identity(item);
    if (held.has(own)) continue;
    if (list.length >= limit) return { list, is_full: true };
    held.add(own);
    list.push(item);
  }
  return { list, is_full: false };
}

/** Equal for items that count as the same. A record that is no address is like no other. */
function identity(item: AuthorValue): unknown {
  if (Array.isArray(item)) return `list ${JSON.stringify(item)}`;
  if (is_address(item)) return `place ${item.lat} ${item.lng}`;
  return typeof item === 'string' ? `text ${item}` : item;
}
