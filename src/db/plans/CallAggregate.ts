import type { PlanKind } from './plan_kind';

/** One number for all things that pass constraints, worked out by the server. */
export const CallAggregate: PlanKind = {
  get_ret_ktype: () => null,
  watch_search_call: ({ type, constraints }) => ({ constraints, type }),
};
