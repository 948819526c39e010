/*
 * Rebuilds each batch of the input as values under this plan rather than the input's, then turns
 * those back into ids.
 */
import type { QueryNode } from '@/db/db';
import type { PlanKind } from './plan_kind';

/** The items, read as another type. */
export const Cast: PlanKind = {
  preserves_length: true,
  preserves_context: { sorted_above: true },
  // A given `ktype_id` wins over `value_id`; with neither, the type is null.
  get_ret_ktype: ({ ktype_id, value_id }) => ktype_id ?? value_id ?? null,
  fn(plan, from) {
    const input = this.iterate(plan.prev as QueryNode, from);
    return (count) => {
      const values = this.array_to_objects(plan, input(count) ?? [], true);
      return this.array_to_ids(plan, values);
    };
  },
};
