/*
 * Loads rows of groups from the server and keeps them current when things change here. The server
 * finds its place by the last row it is told of, not by a number, so a window that starts later
 * first needs the rows before it. `load_rows` then asks in batches until the window is full or the
 * list ends. `local_change` works an edit into the loaded rows through `show_change`, and gives
 * DONT_KNOW where the server has to be asked. Ranges that meet are joined by `merge_ranges`, which
 * relies on `merge_from` following directly on `merge_into`.
 */
import { DONT_KNOW, MAX_GROUPING_CALL } from '@/constants/db';
import type { DB, QueryNode } from '@/db/db';
import type { Row } from '@/db/in_memory/grouping';
import { sort_constraints } from '@/db/query_planner';
import { get_group_by_ktype_id } from '@/db/query_utils';
import { note_groups } from '@/db/results/new_groups';
import type { ResultRange } from '@/db/results/result_cache';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { run_once } from '@/u/shared/async/autorun';
import { UnexpectedError } from '@/u/shared/errors';
import { own } from '@/u/shared/k_object';
import { type Change, change_rows } from './changed_rows';
import { GroupByBucketer } from './GroupByBucketer';
import type { Aggregation, Grouping, PlanKind, PlanLoadResult } from './plan_kind';
import { when_saved } from './server_reply';
import { judge_change } from './summed_search';

interface GroupByReply {
  groups: Row[];
  at_end?: boolean;
  search_version?: number;
}

/** Rows for groups of the things that pass constraints, worked out by the server. */
export const CallGroupBy: PlanKind = {
  is_summary: true,
  get_ret_ktype: ({ type, groupings, aggregations }) =>
    get_group_by_ktype_id(type, groupings, aggregations),
  watch_search_call({ type, constraints, groupings, aggregations }) {
    const bucketer = new GroupByBucketer(type, groupings, aggregations);
    const all = [...constraints, ...bucketer.get_grouping_constraints()];
    return { constraints: sort_constraints(all), type, is_group_by: true };
  },

  load({ plan, from, n }, callback) {
    if (from === 0) {
      load_rows(this, plan, { from, n, last: null }, callback);
      return;
    }
    // The rows before may be on their way.
    const read = (): Row[] => this.execute_call_get_children(plan, 0, from);
    // For a window from 20, rows 0 to 19 are read and `rows[19]` is where the server goes on. If
    // there is no such row, the list ended earlier and the window is empty.
    run_once(RANGE_BEFORE_SECONDS, read, (error, rows = []) => {
      const last = rows[from - 1];
      if (error) callback(error);
      else if (last) load_rows(this, plan, { from, n, last }, callback);
      else callback(null, { at_end: true, results: [] });
    });
  },

  initialize_range(plan, range, { at_end, results = [], search_version }) {
    Object.assign(range, { at_end, results, search_version });
    note_groups(this, plan);
    const { constraints } = CallGroupBy.watch_search_call?.(plan) ?? {};
    const count = plan.aggregations.findIndex(({ fn }: Aggregation) => fn === 'count');
    // Only rows that run from the first to the last group, with a count among their aggregations,
    // add up to the length of the search. With a sum and then a count, `count` is 1, and rows
    // whose `agg1` is 3 and 4 give a length of 7.
    if (range.from || !at_end || count < 0 || !constraints) return;
    // A short list is asked for again soon after others have changed it.
    const length = results.reduce((sum, row) => sum + Number(row[`agg${count}`]), 0);
    this.query_planner().update(plan.type, constraints, null, { length });
  },

  local_change(plan, range, id, ktype_id, old_data, new_data) {
    const fields = [...plan.aggregations, ...plan.groupings].map(
      ({ message }: Aggregation | Grouping) => message,
    );
    const change = { id, ktype_id, old_data, new_data };
    const places = judge_change(this, plan, range, change, fields);
    if (!places || places === DONT_KNOW) return places;
    // A side on which the thing is not in the search is passed as undefined, whatever its data
    // were.
    const was = places.was ? old_data : undefined;
    const now = places.now ? new_data : undefined;
    return show_change(plan, range, { was, now }) || DONT_KNOW;
  },

  merge_ranges(_plan, merge_into: ResultRange, merge_from: ResultRange) {
    const { without_edits } = merge_into;
    if (without_edits || merge_from.without_edits) {
      // The copy has to be made before `merge_into` itself grows below, or it would take in the
      // edited rows too. A range without such a copy stands for itself.
      merge_into.without_edits = { ...(without_edits ?? merge_into) };
      append(merge_into.without_edits, merge_from.without_edits ?? merge_from);
    }
    append(merge_into, merge_from);
  },
};

function append(range: ResultRange, next: ResultRange): void {
  // A new array, not a push: a shallow copy of the range may still hold the old one.
  range.results = [...range.results, ...next.results];
  range.to = next.to;
  range.at_end = next.at_end;
  range.search_version = older(range.search_version, next.search_version);
}

/** Tells whether the range is what the server would give now. */
function show_change(
  { type, groupings, aggregations }: QueryNode,
  range: ResultRange,
  change: Change,
): boolean {
  const { results, from, to, at_end, result_cache } = range;
  const own_fields = (data: AuthorValue, field: string) => own(data, field);
  const bucketer = new GroupByBucketer(type, groupings, aggregations, own_fields);
  const { rows, is_exact } = change_rows(results, !!at_end, bucketer, change);
  // Before the end of the list a new group must not make the window longer: with 10 places and 11
  // rows the last row drops out. At the end there is nothing behind it, so all rows stay.
  const shown = at_end ? rows : rows.slice(0, to - from);
  if (shown.length !== results.length) {
    // The rows after these would have other places.
    if (from || result_cache.ranges.length > 1) return false;
    // A window that isn't at the end shrinks to the rows it still has, so that the places after
    // them count as not loaded.
    range.to = at_end ? Math.max(to, shown.length) : shown.length;
  }
  range.results = shown;
  return is_exact;
}

const RANGE_BEFORE_SECONDS = 120;

/**
 * Joined rows are only as fresh as their oldest part: versions 7 and 9 give 7. A missing version
 * gives way to the other.
 */
const older = (a?: number, b?: number): number | undefined =>
  a === undefined || b === undefined ? (a ?? b) : Math.min(a, b);

interface Wanted {
  from: number;
  n: number;
  last: Row | null;
}

/** The server goes on behind the last row that it is told of, some rows at a time. */
function load_rows(
  db: DB,
  plan: QueryNode,
  { from, n, last }: Wanted,
  callback: (error: unknown, result?: PlanLoadResult) => void,
): void {
  // The zone is filled in on a copy at the time of asking; the plan, which names the list, keeps
  // 'browser'.
  const groupings: Grouping[] = plan.groupings.map((grouping: Grouping) =>
    grouping.timezone_string === 'browser'
      ? { ...grouping, timezone_string: or_throw().current_timezone() }
      : grouping,
  );
  const buckets = (row: Row) => groupings.map((_, index) => row[`grouping${index}`]);
  const body = {
    appname: db.appname,
    app_version: db.app_version,
    temp_db: db.cur_temp_db(),
    type: plan.type,
    constraints: plan.constraints,
    groupings,
    aggregations: plan.aggregations,
    search_path: db.build_search_path(plan, from + n),
  };
  const results: Row[] = [];
  let search_version: number | undefined;

  // Each round asks for what is still missing, up to the limit: 25 rows with a limit of 10 would
  // take rounds of 10, 10 and 5. `results` and `search_version` gather over all rounds. A round
  // that brings no rows and no end is an error, since the next one would ask the same again.
  const ask = (last_row: Row | null) => {
    const batch = {
      ...body,
      last: last_row && buckets(last_row),
      n: Math.min(n - results.length, MAX_GROUPING_CALL),
    };
    db.elasticsearch('group_by', batch, (error, reply?: GroupByReply) => {
      if (error) {
        callback(error);
        return;
      }
      const { groups = [], at_end, search_version: version } = reply ?? {};
      results.push(...groups);
      search_version = older(search_version, version);
      const results_length = results.length;
      if (results_length > n) {
        callback(new UnexpectedError('should never go above n', { results_length, n, plan }));
      } else if (at_end || results_length === n) {
        callback(null, { at_end, results, search_version });
      } else if (groups.length) {
        ask(groups.at(-1) as Row);
      } else {
        callback(new UnexpectedError('A reply has neither groups nor an end', { plan, reply }));
      }
    });
  };
  when_saved(db, plan.type, () => ask(last));
}
