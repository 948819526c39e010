import type { PlanKind } from './plan_kind';

/** The things that pass constraints, found by the server. */
export const CallSearch: PlanKind = {
  get_ret_ktype: ({ type }) => type,
  watch_search_call: ({ type, constraints }) => ({ constraints, type }),
};
