import type { DB, QueryNode } from '@/db/db';
import { sort_constraints } from '@/db/query_planner';
import type { SearchConstraint } from '@/db/search_constraints';
import {
  all_keys,
  has_no_repeats,
  key_of,
  merge_nested,
  of_several_inputs,
  without_repeats,
} from './combined';
import { batches_of, gather } from './gather';
import type { PlanKind } from './plan_kind';

/**
 * The items that every list has, each once. They stand as in the last list: the order must not hang
 * on how much of the lists is loaded, else rows on the screen would change places.
 */
export const Intersect: PlanKind = {
  ...of_several_inputs,
  fn({ prevs = [] }, from) {
    return gather(from, without_repeats(shared_items(this, prevs)));
  },
  simplify(plan, { sorted_above }) {
    return merge_nested(plan) ?? (sorted_above ? as_one_filter(plan) : null);
  },
};

function* shared_items(db: DB, lists: QueryNode[]) {
  const last = lists.at(-1);
  if (!last) return;
  const others = lists.slice(0, -1).map((list) => all_keys(db, list));
  for (const batch of batches_of(db, last)) {
    yield batch.filter((item) => others.every((keys) => keys.has(key_of(item))));
  }
}

/** What passes several filters passes their constraints together. */
function as_one_filter({ prevs = [] }: QueryNode): QueryNode | null {
  const constraints = new Map<string, SearchConstraint>();
  const bases = new Map<string, QueryNode>();
  for (const prev of prevs) {
    if (prev.t !== 'Filter' && prev.t !== 'All') return null;
    const base = prev.t === 'All' ? prev : (prev.prev as QueryNode);
    bases.set(JSON.stringify(base), base);
    for (const constraint of prev.constraints ?? []) {
      constraints.set(JSON.stringify(constraint), constraint);
    }
  }
  const [base] = bases.values();
  if (!base || bases.size > 1 || !has_no_repeats(base)) return null;
  if (!constraints.size) return base;
  return { t: 'Filter', constraints: sort_constraints([...constraints.values()]), prev: base };
}
