/*
 * Counts the input by reading it in batches, and when planning tries to pass the counting on to
 * simpler inputs.
 */
import { ALL_MAX, MAX_SEARCH_CHUNK } from '@/constants/db';
import type { QueryNode } from '@/db/db';
import { ensure_single } from '@/db/query_utils';
import type { PlanKind } from './plan_kind';
import { over_each } from './Reduce';

/** How many items the list has. From `bound` on, counting may stop. */
export const Length: PlanKind = {
  is_single: true,
  adds_context: { sorted_above: true },
  get_ret_ktype: () => 'number',
  fn(plan, from) {
    return ensure_single(plan, from, () => {
      // A bound of 0 is taken like none at all.
      const bound = plan.bound || ALL_MAX;
      const input = this.iterate(plan.prev as QueryNode);
      let count = 0;
      while (count < bound) {
        // The result can pass the bound: with a bound of 5, batches of 3 and 4 give 7. An empty
        // batch does not end the loop, only a missing one does.
        const batch = input(Math.min(bound, MAX_SEARCH_CHUNK));
        if (!batch) break;
        count += batch.length;
      }
      return [count];
    });
  },
  simplify({ prev, bound, options }) {
    const input = prev as QueryNode;
    if (this.plan_kind(input).preserves_length)
      return { t: 'Length', prev: input.prev, bound, options };
    if (input.t !== 'Concat') return null;
    // The parts get no bound, so each is counted up to ALL_MAX before adding.
    return over_each(input, '+', (part) => ({ t: 'Length', prev: part, options }));
  },
};
