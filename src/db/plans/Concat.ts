/*
 * Streams the batches of each list in turn, starting on a list only once the one before it has run
 * out.
 */
import type { DB, QueryNode } from '@/db/db';
import { merge_nested, of_several_inputs } from './combined';
import { batches_of, gather } from './gather';
import type { PlanKind } from './plan_kind';

/** Lists one after another. */
export const Concat: PlanKind = {
  ...of_several_inputs,
  simplify: merge_nested,
  // Repeats stay, and without `prevs` there are no items.
  fn({ prevs = [] }, from) {
    return gather(from, one_after_another(this, prevs));
  },
};

function* one_after_another(db: DB, lists: QueryNode[]) {
  for (const list of lists) yield* batches_of(db, list);
}
