/*
 * Passes the input on until `max` items are out, with `left` holding between calls how many may
 * still come.
 */
import type { QueryNode } from '@/db/db';
import { type PlanKind, ret_ktype_of_prev } from './plan_kind';

/** The first items, `max` at most. */
export const Cap: PlanKind = {
  get_ret_ktype: ret_ktype_of_prev,
  fn({ prev, max }, from) {
    const input = this.iterate(prev as QueryNode, from);
    // The input skips `from` items itself, so they count as used: a `max` of 5 from 2 leaves 3.
    let left = Math.floor(max) - from;
    return (count) => {
      if (!(left >= 1)) return [];
      const items = input(count === undefined ? undefined : Math.min(count, left)) ?? [];
      const kept = items.slice(0, left);
      left -= kept.length;
      return kept;
    };
  },
};
