import { range_states } from '@/constants/db';
import type { DB, QueryNode } from '@/db/db';
import {
  calculate_sort_score,
  is_less_than,
  type SortScore,
  type SortSpec,
} from '@/db/in_memory/sorting';
import { row_order, sort_row } from '@/db/in_memory/value_order';
import { add_bad_in_memory_sort, can_sort_locally } from '@/db/query_planner';
import type { ResultRange } from '@/db/results/result_cache';
import { info, warn } from '@/logger';
import type { PlanLoadResult } from './plan_kind';

/*
 * The loaded ranges of a search. Each id has a sort score, so that a thing which changes on this
 * device finds its place without a question to the server. A thing that sorts outside the range waits
 * in `before` or `after` until the neighbouring range is there.
 */

export function initialize_range(
  db: DB,
  plan: QueryNode,
  range: ResultRange,
  { at_end, results = [], raw_data = {}, search_version }: PlanLoadResult,
): void {
  const { type, sorts_list, constraints } = plan;
  Object.assign(range, { at_end, results, search_version, before: [], after: [] });
  range.sort_scores = new Map();
  let is_local = can_sort_locally(type, sorts_list, constraints);
  if (is_local) {
    for (const id of results) {
      range.sort_scores.set(id, calculate_sort_score(raw_data[id], sorts_list));
    }
    is_local = agrees_with_server(db, plan, range);
  }
  if (!is_local) {
    for (const [index, id] of results.entries()) range.sort_scores.set(id, [range.from + index]);
    range.server_sorted = true;
  }
  _adjust_range_length(db, plan, range, true);
}

/** Where the server's order is another one, it holds for the rest of the run. */
function agrees_with_server(db: DB, plan: QueryNode, range: ResultRange): boolean {
  const { type, sorts_list, constraints } = plan;
  const { results, sort_scores } = range;
  const score = (id: string) => sort_scores.get(id) as SortScore;
  const sortings = (sorts_list ?? []).map(({ descending }: SortSpec, place: number) => ({
    extract: (id: string) => score(id)[place],
    descending: !!descending,
  }));
  const rows = results.map((id) => sort_row(id, sortings));
  const order = row_order(sortings);
  const wrong = rows.findIndex((row, index) => {
    const next = rows[index + 1];
    return next && (order(row, next) || (row.item < next.item ? -1 : 1)) > 0;
  });
  if (wrong < 0) return true;
  const [first_id, second_id] = results.slice(wrong, wrong + 2);
  warn('Client-server sort mismatch', {
    type,
    sorts_list,
    db_first: score(first_id),
    db_second: score(second_id),
    first_id,
    second_id,
  });
  add_bad_in_memory_sort(JSON.stringify({ type, sorts_list, constraints }));
  for (const other of db.init_result_cache(plan).ranges) {
    if (other !== range && other.state === range_states.AVAILABLE) db.delete_range(plan, other);
  }
  db.invalidate_call_dependency(db.get_cache_key(plan));
  return false;
}

/** Tells whether the results have changed. */
export function remove_thing(db: DB, plan: QueryNode, range: ResultRange, id: string): boolean {
  if (!range.sort_scores.delete(id)) return false;
  if (!take_out(range, id)) return false;
  _adjust_range_length(db, plan, range, false);
  return true;
}

/** Takes the id out of all lists; tells whether it was a result. */
function take_out(range: ResultRange, id: string): boolean {
  let was_result = false;
  for (const list of [range.before, range.after, range.results]) {
    const index = list.indexOf(id);
    if (index < 0) continue;
    list.splice(index, 1);
    was_result ||= list === range.results;
  }
  return was_result;
}

/** A thing of the search with new data gets its place. Tells whether it could have changed. */
export function place_thing(
  db: DB,
  plan: QueryNode,
  range: ResultRange,
  id: string,
  score: SortScore,
): boolean {
  const { sort_scores, results, before, after, from, at_end } = range;
  const old_score = sort_scores.get(id);
  if (old_score && JSON.stringify(old_score) === JSON.stringify(score)) return false;
  sort_scores.set(id, score);
  if (old_score) take_out(range, id);

  const is_before = (other: string) => precedes(plan, range, id, other);
  const insert = (list: string[]) => {
    let low = 0;
    let high = list.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      if (is_before(list[middle] as string)) high = middle;
      else low = middle + 1;
    }
    list.splice(low, 0, id);
  };
  const last = results.at(-1);
  if (last === undefined) {
    if (from === 0 && at_end) results.push(id);
    else {
      if (from !== 0) insert(before);
      if (!at_end) insert(after);
    }
  } else if (is_before(results[0])) {
    if (from === 0) results.unshift(id);
    else insert(before);
  } else if (is_before(last)) insert(results);
  else if (at_end) results.push(id);
  else insert(after);
  _adjust_range_length(db, plan, range, false);
  return true;
}

function precedes({ sorts_list }: QueryNode, range: ResultRange, a: string, b: string): boolean {
  const { sort_scores, server_sorted } = range;
  const [score_a = [], score_b = []] = [sort_scores.get(a), sort_scores.get(b)];
  return is_less_than(sorts_list, a, score_a, b, score_b, server_sorted);
}

/** So many more than wanted a load asks for, unless more things have been changed here. */
export const MOST_MORE = 100;

/** Fits the end of the range to its results. What is missing is asked for beyond the next ranges. */
export function _adjust_range_length(
  db: DB,
  plan: QueryNode,
  range: ResultRange,
  initial: boolean,
): void {
  const { from, to, results, result_cache } = range;
  const is_last = !result_cache.ranges.some((one) => one.from === to && one !== range);
  const shrink_amount = to - from - results.length;
  // What is known to be complete stays so: without a connection the rest can't be asked for, and with
  // one it would be asked for without end while edits made here take out all that comes.
  if (shrink_amount < 0 && range.at_end && is_last) range.to = from + results.length;
  else if (shrink_amount < 0) range.at_end = undefined;
  if (shrink_amount <= 0 || range.at_end) return;
  if (!initial) {
    const { type, constraints, sorts_list } = plan;
    const planner = db.query_planner();
    const { local_change_buffer = 0 } = planner.get_stats(type, constraints, sorts_list) ?? {};
    const wanted = shrink_amount + local_change_buffer;
    if (wanted > MOST_MORE) {
      const { result_cache: _, ...shown } = range;
      const data = { range: shown, initial, plan, local_change_buffer, shrink_amount };
      info('suspiciously requiring 100 more than requested', data);
    }
    const statistics = { local_change_buffer: Math.min(MOST_MORE, wanted) };
    planner.update(type, constraints, sorts_list, statistics);
  }
  range.to = from + results.length;
  if (!results.length) db.delete_range(plan, range);
}

/** Joins a range to the one before it, and with them the things that waited between them. */
export function merge_ranges(
  db: DB,
  plan: QueryNode,
  merge_into: ResultRange,
  merge_from: ResultRange,
): void {
  const { sort_scores, results, after } = merge_into;
  const are_apart = [...merge_from.sort_scores.keys()].every((id) => !sort_scores.has(id));
  for (const [id, score] of merge_from.sort_scores) {
    if (!sort_scores.has(id)) sort_scores.set(id, score);
  }
  const is_before = (a: string, b: string) => precedes(plan, merge_into, a, b);
  const [last, next] = [results.at(-1), merge_from.results[0]];
  // Most often one follows the other. To compare all of a long list takes longer than to load more of it.
  const is_in_order =
    are_apart &&
    !after.length &&
    !merge_from.before.length &&
    last &&
    next &&
    is_before(last, next);
  if (is_in_order) merge_into.results = [...results, ...merge_from.results];
  else {
    merge_into.results = get_merged_array(
      [results, after, merge_from.before, merge_from.results],
      results[0],
      merge_from.results.at(-1),
      is_before,
    );
    // Who reads the later range alone waits for nothing, and his rows may have moved.
    db.invalidate_call_dependency(db.get_cache_key(plan));
  }
  merge_into.after = merge_from.after;
  merge_into.at_end = merge_from.at_end;
  merge_into.to = merge_from.to;
  const versions = [merge_into, merge_from].flatMap(({ search_version }) => search_version ?? []);
  merge_into.search_version = versions.length ? Math.min(...versions) : undefined;
  _adjust_range_length(db, plan, merge_into, false);
}

/** Sorted lists as one, each id once, from the lowest to the highest that is given. */
function get_merged_array(
  lists: string[][],
  lowest: string | undefined,
  highest: string | undefined,
  precedes: (a: string, b: string) => boolean,
): string[] {
  const merged: string[] = [];
  const seen = new Set<string>();
  for (const list of lists) {
    let position = 0;
    const first = list.findIndex((id) => lowest === undefined || !precedes(id, lowest));
    for (const id of first < 0 ? [] : list.slice(first)) {
      if (highest !== undefined && id !== highest && !precedes(id, highest)) break;
      if (seen.has(id)) continue;
      seen.add(id);
      while (position < merged.length && precedes(merged[position] as string, id)) position++;
      merged.splice(position++, 0, id);
    }
  }
  return merged;
}
