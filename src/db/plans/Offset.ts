/*
 * Starts its input `skip` items later instead of dropping items.
 */
import type { QueryNode } from '@/db/db';
import { type PlanKind, ret_ktype_of_prev } from './plan_kind';

/** All items but the first ones. */
export const Offset: PlanKind = {
  get_ret_ktype: ret_ktype_of_prev,
  fn({ prev, offset }, from) {
    // A missing or negative offset skips nothing.
    const skip = Math.max(0, Math.floor(offset) || 0);
    const input = this.iterate(prev as QueryNode, from + skip);
    return (count) => input(count) ?? [];
  },
};
