/*
 * Walks the input batch by batch, compares each value with the rehydrated `item` by the type's own
 * `equals`, and stops at the first match.
 */
import type { DB, QueryNode } from '@/db/db';
import { rehydrate_tree } from '@/db/hydrate';
import * as ktypes from '@/lang/ktypes';
import { batches_of } from './gather';

/** The position of the node's `item` in its input, or -1. */
export function find_item(db: DB, plan: QueryNode, ktype_id: string, precache?: boolean): number {
  const prev = plan.prev as QueryNode;
  const type = ktypes.get(ktype_id);
  const sought = rehydrate_tree(db, plan.item, ktype_id);
  let position = 0;
  for (const batch of batches_of(db, prev)) {
    const values = db.array_to_objects(prev, batch, precache);
    const index = values.findIndex((value) => type.equals(value, sought));
    if (index >= 0) return position + index;
    // Counts the batches already passed: index 3 after a batch of 10 is position 13.
    position += batch.length;
  }
  return -1;
}
