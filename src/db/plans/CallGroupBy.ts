import { get_group_by_ktype_id } from '@/db/query_utils';
import type { PlanKind } from './plan_kind';

/** Rows for groups of the things that pass constraints, worked out by the server. */
export const CallGroupBy: PlanKind = {
  get_ret_ktype: ({ type, groupings, aggregations }) =>
    get_group_by_ktype_id(type, groupings, aggregations),
};
