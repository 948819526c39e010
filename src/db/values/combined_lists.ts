import type { DB, QueryNode } from '@/db/db';
import { kestro_null } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import type { ListWrapper } from './ListWrapper';

/**
 * One node over all lists of a list, and the database it runs on. Without any list it is over an
 * empty one, so that the type of its items is known.
 */
export function combine(t: string, list_of_lists: ListWrapper): [DB, QueryNode] {
  const lists: ListWrapper[] = list_of_lists.all().filter((list) => list);
  const db = lists[0]?.db ?? or_throw().db_instance();
  if (!lists.length) {
    const item_type = ktypes.get(list_of_lists.get_item_ktype_id()).inner()?.id();
    lists.push(db.static_list(item_type ?? kestro_null, []));
  }
  return [db, { t, prevs: lists.map(({ query }) => query) }];
}
