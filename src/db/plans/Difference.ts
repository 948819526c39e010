/*
 * Drops from the first list the items whose key occurs in the second. The keys of the second are
 * collected first, then the first is filtered batch by batch, so its order and repeats stay.
 */
import type { DB, QueryNode } from '@/db/db';
import { UnexpectedError } from '@/u/shared/errors';
import { all_keys, key_of } from './combined';
import { batches_of, gather } from './gather';
import type { PlanKind } from './plan_kind';

/** The items of the first list that the second lacks. */
export const Difference: PlanKind = {
  preserves_context: { sorted_above: true },
  get_ret_ktype({ prevs = [] }) {
    return this.get_plan_ret_ktype(prevs[0] as QueryNode);
  },
  validate(query) {
    if (query.prevs?.length === 2) return;
    throw new UnexpectedError('Difference must be called with a prevs list of size 2', { query });
  },
  fn({ prevs = [] }, from) {
    return gather(from, difference(this, ...(prevs as [QueryNode, QueryNode])));
  },
};

function* difference(db: DB, list: QueryNode, removed: QueryNode) {
  // Needed before the first batch goes out: a key found later could belong to an item already
  // given.
  const keys = all_keys(db, removed);
  for (const batch of batches_of(db, list)) yield batch.filter((item) => !keys.has(key_of(item)));
}
