/*
 * Reads the whole input, puts its items into groups and gives one row per group. Things are
 * handled as positions in a list of ids, with their fields fetched through `ask_things`; other
 * values are turned into objects first. Either way `group_rows` works through a bucketer that
 * knows how to read a field, and `gather` gives out the rows from `from` on.
 */
import type { DB, QueryNode } from '@/db/db';
import { group_rows } from '@/db/in_memory/grouping';
import { get_group_by_ktype_id } from '@/db/query_utils';
import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import { get_or_make } from '@/u/shared/get_or_make';
import { GroupByBucketer, reader_of } from './GroupByBucketer';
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
    const ktype_id = this.get_plan_ret_ktype(input);
    // Even the last item can change the first group, so the input is read in full.
    const ids = this.all(input);
    // For values that are not things `read` is undefined, and the bucketer's default reader steps
    // in.
    const [items, read] = ktypes.get(ktype_id).custom_type()
      ? things_by_position(this, ktype_id, ids.filter(Boolean))
      : [this.array_to_objects(input, ids).filter(Boolean)];
    const bucketer = new GroupByBucketer(ktype_id, groupings, aggregations, read);
    return gather(from, one_by_one(group_rows(items, bucketer, aggregations)));
  },
};

/** Each thing stands for itself by its position: its fields are known, or asked for all at once. */
function things_by_position(db: DB, ktype_id: string, ids: string[]) {
  // One column of answers per field, in the order of `ids`. Keeping it means that a field is asked
  // for once and not again for each thing.
  const fields = new Map<string, AuthorValue[]>();
  const read_field = reader_of(ktype_id);
  const read = (position: number, field: string) =>
    get_or_make(fields, field, () =>
      db.ask_things(`${ktype_id} ${field}`, ids, (thing) => read_field(thing, field)),
    )[position];
  // The iterator can be walked just once. Its positions hold only for this same `ids` array, the
  // one `ask_things` was given.
  return [ids.keys(), read] as const;
}

function* one_by_one<Row>(rows: Iterable<Row>) {
  for (const row of rows) yield [row];
}
