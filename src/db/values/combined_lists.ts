import type { DB, QueryNode } from '@/db/db';
import { kestro_null } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import type { ListWrapper } from './ListWrapper';

/** Lists side by side, or a list value that holds them. */
export type Lists = ListWrapper | ListWrapper[];

/**
 * One node over all lists, and the database it runs on. It has at least `minimum` inputs: an empty
 * list stands for a missing one, so that the type of the items is known.
 */
export function combine(t: string, given: Lists, minimum = 1): [DB, QueryNode] {
  const lists = (Array.isArray(given) ? given : given.all()).filter((list) => list);
  const db = lists[0]?.db ?? or_throw().db_instance();
  while (lists.length < minimum) lists.push(db.static_list(item_type(given), []));
  return [db, { t, prevs: lists.map(({ query }) => query) }];
}

const item_type = (lists: Lists): string =>
  (Array.isArray(lists)
    ? lists[0]?.get_item_ktype_id()
    : ktypes.get(lists.get_item_ktype_id()).inner()?.id()) ?? kestro_null;
