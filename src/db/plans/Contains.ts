/*
 * Answers with one boolean by looking for the item in the input, and when planning moves the
 * question down past inputs that cannot change the answer or that can be asked part by part.
 */
import type { QueryNode } from '@/db/db';
import { ensure_single } from '@/db/query_utils';
import { find_item } from './find_item';
import type { PlanKind } from './plan_kind';
import { over_each } from './Reduce';

/** Whether the list has an item. */
export const Contains: PlanKind = {
  is_single: true,
  adds_context: { sorted_above: true },
  get_ret_ktype: () => 'sys.bool',
  fn(plan, from) {
    return ensure_single(plan, from, () => [find_item(this, plan, type_of(plan)) >= 0]);
  },
  simplify(plan) {
    const prev = plan.prev as QueryNode;
    // The type is settled here, since the new plan carries no `value_id` to fall back on.
    const on = (input?: QueryNode): QueryNode => ({
      t: 'Contains',
      ktype_id: type_of(plan),
      item: plan.item,
      prev: input,
    });
    if (this.plan_kind(prev).preserves_items) return on(prev.prev);
    // Joined lists have the item when one of them does, an intersection only when all do, hence
    // `or` here and `and` below.
    if (prev.t === 'Concat') return over_each(prev, 'or', on);
    if (prev.t === 'Intersect') return over_each(prev, 'and', on);
    return null;
  },
};

const type_of = ({ ktype_id, value_id }: QueryNode): string => ktype_id ?? value_id;
