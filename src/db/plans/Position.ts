import { ensure_single } from '@/db/query_utils';
import { find_item } from './find_item';
import type { PlanKind } from './plan_kind';

/** Where the list has an item, counted from 0; -1 when it has none. */
export const Position: PlanKind = {
  is_single: true,
  get_ret_ktype: () => 'number',
  fn(plan, from) {
    return ensure_single(plan, from, () => [find_item(this, plan, plan.ktype_id, true)]);
  },
};
