/*
 * Converts between the ids that plans hand around and the values that code works with, by the item
 * type of the plan. Both directions ask `item_type` first, which also reports odd types. Things
 * are looked up in the database by id; other items are converted from their stored form.
 */
import type { AuthorValue } from '@/lang/contracts/values';
import { kestro_null } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { error } from '@/logger';
import { UnexpectedError } from '@/u/shared/errors';
import type { DB, QueryNode } from '../db';
import * as utils from '../db_utils';

/** With `precache` the things begin to load. */
export function array_to_objects(
  db: DB,
  plan: QueryNode,
  ids: AuthorValue[],
  precache = false,
): AuthorValue[] {
  const ktype_id = item_type(db, plan, ids, 'array_to_objects');
  if (!ktypes.get(ktype_id).custom_type()) {
    return ids.map((item) => utils._static_get(item, db, ktype_id));
  }
  // A null id stays null in its place, so results line up with `ids`.
  const things = ids.map((id) => (id == null ? null : db.get(id)));
  if (precache) for (const thing of things) thing?.precache?.();
  return things;
}

export const array_to_ids = (db: DB, plan: QueryNode, values: AuthorValue[]): AuthorValue[] =>
  utils.array_to_ids(item_type(db, plan, values, 'array_to_ids'), values);

function item_type(db: DB, plan: QueryNode, items: unknown[], asked_by: string): string {
  const ktype_id: AuthorValue = db.get_plan_ret_ktype(plan);
  // An empty list may have the null type without a report.
  if (ktype_id === kestro_null && items.length) {
    error(`null ktype_id in ${asked_by}`, { plan, ktype_id, array_length: items.length });
  }
  if (typeof ktype_id === 'string') return ktype_id;
  if (!ktype_id.get_message) throw new UnexpectedError('Got object ktype_id', { plan });
  error('Got value instead of value id', { plan });
  return ktype_id;
}
