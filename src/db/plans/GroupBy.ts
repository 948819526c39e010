import type { QueryNode } from '@/db/db';
import { group_rows } from '@/db/grouping';
import { get_group_by_ktype_id } from '@/db/query_utils';
import { GroupByBucketer } from './GroupByBucketer';
import { gather } from './gather';
import type { PlanKind } from './plan_kind';

/** One row for each group of items: what they share, and aggregates of them. */
export const GroupBy: PlanKind = {
  adds_context: { sorted_above: true },
  get_ret_ktype({ prev, groupings, aggregations }) {
    const ktype_id = this.get_plan_ret_ktype(prev as QueryNode);
    return get_group_by_ktype_id(ktype_id, groupings, aggregations);
  },
  fn({ prev, groupings, aggregations }, from) {
    const input = prev as QueryNode;
    const bucketer = new GroupByBucketer(this.get_plan_ret_ktype(input), groupings, aggregations);
    const items = this.array_to_objects(input, this.all(input)).filter(Boolean);
    return gather(from, one_by_one(group_rows(items, bucketer, aggregations)));
  },
};

function* one_by_one<Row>(rows: Iterable<Row>) {
  for (const row of rows) yield [row];
}
