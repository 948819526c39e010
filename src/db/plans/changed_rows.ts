import { buckets_of, compare_buckets, group_rows, type Row } from '@/db/in_memory/grouping';
import { numeric_operations } from '@/db/in_memory/numeric_operations';
import { AGGREGATE_LOCAL_CHANGE } from '@/db/query_utils';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GroupByBucketer } from './GroupByBucketer';
import type { Aggregation } from './plan_kind';

/*
 * The rows of a grouped list after one thing has changed. What nobody here can tell, such as what an
 * average becomes, stays as it was until the server has worked it out again.
 */

/** The thing's data before and after; nothing where it was, or is, not in the list. */
export interface Change {
  was?: AuthorValue;
  now?: AuthorValue;
}

export interface ChangedRows {
  rows: Row[];
  /** The server would give the same rows. */
  is_exact: boolean;
}

/** Without `at_end`, more rows follow that aren't loaded. */
export function change_rows(
  old_rows: readonly Row[],
  at_end: boolean,
  bucketer: GroupByBucketer,
  { was, now }: Change,
): ChangedRows {
  const rows = [...old_rows];
  const before = was && bucketer.get_buckets(was);
  const after = now && bucketer.get_buckets(now);
  if (before && after && !compare_buckets(before, after)) {
    return { rows, is_exact: change_row(rows, at_end, bucketer, before, { was, now }) };
  }
  const has_left = !before || change_row(rows, at_end, bucketer, before, { was });
  const has_come = !after || change_row(rows, at_end, bucketer, after, { now });
  return { rows, is_exact: has_left && has_come };
}

/** Changes the list in place. Tells whether the server would have done the same. */
function change_row(
  rows: Row[],
  at_end: boolean,
  bucketer: GroupByBucketer,
  buckets: unknown[],
  change: Change,
): boolean {
  const { aggregations } = bucketer;
  const at = place_of(rows, buckets);
  const row = rows[at];
  if (!row && !at_end) return !bucketer.continuous_group;
  if (!row || compare_buckets(buckets_of(row, buckets.length), buckets)) {
    return !!change.now && add_group(rows, bucketer, change.now);
  }
  const figures = aggregations.map((aggregation, index) =>
    changed_figure(aggregation, row[`agg${index}`] as number | null, change),
  );
  const is_known = figures.every((figure) => figure !== undefined);
  const next: Row = { ...row };
  for (const [index, figure] of figures.entries()) {
    if (figure !== undefined) next[`agg${index}`] = figure;
  }
  rows[at] = next;
  return change.now ? is_known : remove_if_empty(rows, at, bucketer) && is_known;
}

/** Where the row with the buckets stands, or would stand. */
function place_of(rows: readonly Row[], buckets: unknown[]): number {
  let [low, high] = [0, rows.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    const order = compare_buckets(buckets_of(rows[middle] as Row, buckets.length), buckets);
    if (order < 0) low = middle + 1;
    else high = middle;
  }
  return low;
}

/** Of a list with a row for each bucket up to its end, a group has several. */
function add_group(rows: Row[], bucketer: GroupByBucketer, first: AuthorValue): boolean {
  const added = [...group_rows([first], bucketer, bucketer.aggregations)];
  const { length } = bucketer.all_groupings;
  rows.splice(place_of(rows, buckets_of(added[0] as Row, length)), 0, ...added);
  return true;
}

/** Undefined where only the server can tell. */
function changed_figure(
  { fn, message }: Aggregation,
  current: number | null,
  { was, now }: Change,
): number | null | undefined {
  if (!message) return Number(current) + Number(!!now) - Number(!!was);
  const old_value: number | null = was?.[message] ?? null;
  const new_value: number | null = now?.[message] ?? null;
  const operation = numeric_operations.get(fn);
  if (fn === 'min' || fn === 'max') {
    // Who was the first leaves the place to somebody that only the server knows, or to himself.
    const is_replaced = old_value !== current || operation?.([old_value, new_value]) === new_value;
    return is_replaced ? operation?.([current, new_value]) : undefined;
  }
  const rule = AGGREGATE_LOCAL_CHANGE.get(fn);
  if (!rule || (fn === 'product' && old_value === 0)) {
    return old_value === new_value ? current : undefined;
  }
  return rule(!!was, !!now, old_value, new_value, current ?? (fn === 'product' ? 1 : 0));
}

/** A group without things has no row, unless the list has one for each bucket. */
function remove_if_empty(rows: Row[], at: number, bucketer: GroupByBucketer): boolean {
  const { aggregations, groupings } = bucketer;
  const count = aggregations.findIndex(({ message }) => !message);
  const sums = aggregations.flatMap(({ fn }, index) => (fn === 'sum' ? index : []));
  // Without a count, nothing left to sum up mostly means that nobody is left.
  const of_size = count < 0 ? sums : [count];
  const is_empty = (row: Row) => !!of_size.length && of_size.every((index) => !row[`agg${index}`]);
  const row = rows[at] as Row;
  if (!is_empty(row)) return count >= 0;
  for (const [index, { message }] of aggregations.entries()) if (message) row[`agg${index}`] = null;
  const group = buckets_of(row, groupings.length);
  const is_in_group = (one: Row) => !compare_buckets(buckets_of(one, groupings.length), group);
  const start = rows.findIndex(is_in_group);
  const of_group = rows.filter(is_in_group);
  if (groupings.length && of_group.every(is_empty)) rows.splice(start, of_group.length);
  return count >= 0;
}
