import type { QueryNode } from '@/db/db';
import { dehydrate_tree } from '@/db/hydrate';
import { get_group_by_ktype_id } from '@/db/query_utils';
import { numberify } from '@/db/search_constraint_defs';
import { compare_keys, type SortKey, sort_key } from '@/db/value_order';
import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import { create_sort_function } from '@/u/shared/compare';
import { get_or_make } from '@/u/shared/get_or_make';
import { GroupByBucketer } from './GroupByBucketer';
import { gather } from './gather';
import { numeric } from './Numeric';
import type { Aggregation, PlanKind } from './plan_kind';

interface Group {
  /** Those of the groupings that aren't continuous, in stored form. */
  buckets: AuthorValue[];
  keys: SortKey[];
  texts: string[];
  /** By continuous bucket; all under null without one. */
  members: Map<number | null, AuthorValue[]>;
}

/** One row for each group of items: what they share, and aggregates of them. */
export const GroupBy: PlanKind = {
  adds_context: { sorted_above: true },
  get_ret_ktype({ prev, groupings, aggregations }) {
    const ktype_id = this.get_plan_ret_ktype(prev as QueryNode);
    return get_group_by_ktype_id(ktype_id ?? '', groupings, aggregations);
  },
  fn(plan, from) {
    const prev = plan.prev as QueryNode;
    const ktype_id = this.get_plan_ret_ktype(prev);
    const bucketer = new GroupByBucketer(ktype_id, plan.groupings, plan.aggregations);
    const items = this.array_to_objects(prev, this.all(prev));
    const rows = rows_of(find_groups(bucketer, items), bucketer, ktype_id);
    return gather(from, () => {
      const { value } = rows.next();
      return value ? [value] : null;
    });
  },
};

function find_groups(bucketer: GroupByBucketer, items: AuthorValue[]): Group[] {
  const { continuous_group, groupings } = bucketer;
  const groups = new Map<string, Group>();
  for (const item of items) {
    const buckets = item && bucketer.get_buckets(item);
    if (!buckets) continue;
    const continuous: number | null = continuous_group ? buckets.pop() : null;
    const texts = buckets.map(text_of);
    const group = get_or_make(groups, texts.join(), () => make_group(buckets, texts));
    const members = group.members.get(continuous);
    if (members) members.push(item);
    else group.members.set(continuous, [item]);
  }
  // An empty list, too, has a row for each bucket when nothing else is grouped by.
  if (!groups.size && !groupings.length) return [make_group([], [])];
  return [...groups.values()].sort(compare_groups);
}

const text_of = (bucket: AuthorValue): string =>
  typeof bucket === 'number' ? String(bucket) : JSON.stringify(dehydrate_tree(bucket ?? null));

const make_group = (buckets: AuthorValue[], texts: string[]): Group => ({
  buckets: buckets.map((bucket) => dehydrate_tree(bucket ?? null)),
  // Things are ordered by their ids.
  keys: buckets.map((bucket) => sort_key(bucket?._id?.() ?? bucket)),
  texts,
  members: new Map(),
});

const by_text = create_sort_function((text: string | undefined) => text);

/** Texts may differ and yet be equal in a dictionary: é can be typed in two ways. */
function compare_groups(a: Group, b: Group): number {
  for (let index = 0; index < a.keys.length; index++) {
    const order =
      compare_keys(a.keys[index] as SortKey, b.keys[index] as SortKey) ||
      by_text(a.texts[index], b.texts[index]);
    if (order) return order;
  }
  return 0;
}

function* rows_of(groups: Group[], bucketer: GroupByBucketer, ktype_id: string) {
  const { aggregations, continuous_group } = bucketer;
  const end = bucketer.get_continuous_end();
  for (const { buckets, members } of groups) {
    let continuous = bucketer.get_continuous_start();
    do {
      const of_group = members.get(continuous) ?? [];
      const values = continuous_group ? [...buckets, continuous] : buckets;
      const row: Record<string, AuthorValue> = {};
      for (const [index, bucket] of values.entries()) row[`grouping${index}`] = bucket;
      for (const [index, one] of aggregations.entries()) {
        row[`agg${index}`] = aggregate(one, of_group, ktype_id);
      }
      yield row;
      if (continuous_group) continuous = bucketer.next_bucket(continuous_group, continuous);
    } while (continuous_group && (continuous as number) <= (end as number));
  }
}

function aggregate({ fn, message }: Aggregation, items: AuthorValue[], ktype_id: string) {
  if (!message) return items.length;
  const field = ktypes.get(ktype_id).get_message(message);
  return numeric(
    fn,
    items.map((item) => numberify(field.evaluate_without_cast(item))),
  );
}
