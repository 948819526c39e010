import { ALL_MAX } from '@/constants/db';
import { RANDOM_SORTING } from '@/constants/special_keys';
import type { QueryNode } from '@/db/db';
import { resolve_sorts } from '@/db/db_utils';
import { random_order } from '@/db/in_memory/random_order';
import { sort_in_memory } from '@/db/query_utils';
import { key_of } from './combined';
import { type PlanKind, ret_ktype_of_prev } from './plan_kind';

/** The items in another order, worked out on the phone. */
export const Sort: PlanKind = {
  preserves_items: true,
  preserves_length: true,
  adds_context: { sorted_above: true },
  get_ret_ktype: ret_ktype_of_prev,
  canonicalize(plan) {
    plan.sorts_list = resolve_sorts(plan.sorts_list, true);
  },
  simplify: ({ prev }, { sorted_above }) => (sorted_above ? (prev as QueryNode) : null),
  fn(plan, from) {
    const prev = plan.prev as QueryNode;
    const ids = plan.then_by_id ? [...this.all(prev)].sort() : this.all(prev);
    const sorted = is_random(plan)
      ? random_order(ids, plan.random_seed, key_of)
      : this.array_to_ids(
          prev,
          sort_in_memory(
            this.array_to_objects(prev, ids, true),
            plan.sorts_list,
            this.get_plan_ret_ktype(prev),
          ),
        );
    let position = from;
    return (count = ALL_MAX) => {
      const items = sorted.slice(position, position + count);
      position += items.length;
      return items;
    };
  },
};

const is_random = ({ sorts_list }: QueryNode): boolean =>
  resolve_sorts(sorts_list, true)[0]?.sort_field === RANDOM_SORTING;

/**
 * Every part of a shuffled list that is read must come from the same order. The order belongs to the
 * query as it is written: who shuffles a shuffled list gets another one.
 */
export function remember_random_order(plan: QueryNode): void {
  if (plan.t === 'Sort' && is_random(plan)) plan.random_seed = JSON.stringify(plan);
}
