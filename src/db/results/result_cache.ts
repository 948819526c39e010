import are_equal from 'fast-deep-equal';
import {
  ALL_MAX,
  DONT_KNOW,
  MAX_SEARCH_CHUNK,
  range_states,
  SearchSituation,
} from '@/constants/db';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { info, error as log_error } from '@/logger';
import type { DependencyClass } from '@/u/shared/async/dependency';
import {
  ensure_ready,
  type Key,
  MakeKey,
  misses_something,
  TransientKeyList,
} from '@/u/shared/async/k_async';
import { OfflineError, UnexpectedError } from '@/u/shared/errors';
import { get_or_make } from '@/u/shared/get_or_make';
import type { DB, QueryNode } from '../db';
import type { SortScore } from '../in_memory/sorting';
import type { PlanLoadResult } from '../plans/plan_kind';
import { forget_search_paths } from '../search_path';
import type { Local } from '../things/local';
import { set_aside } from './kept_numbers';

/*
 * What is known of the results of a server plan: ranges of positions, in order and without overlap.
 * A gap between them was never asked for. Ranges that are loaded and touch become one.
 */

const { LOADING, AVAILABLE, ERROR, NOT_STARTED, DELETED, PAST_END, OFFLINE } = range_states;

export interface ResultRange {
  state: Exclude<(typeof range_states)[keyof typeof range_states], 'past_end' | 'not_started'>;
  from: number;
  /** The position after the last one. */
  to: number;
  /** The last item of the loaded range that ended at `from`. */
  from_id?: string;
  /** Turned when the range has its results, or an error. */
  loading_key?: Key;
  result_cache: ResultCacheEntry;
  /** Ids of things, else values in stored form. */
  results: AuthorValue[];
  /** Nothing follows the range. */
  at_end?: boolean;
  /** The server's version of the data that were searched; of a range that came in parts, that of the oldest. */
  search_version?: number;
  /** Of a range that came in parts: the version of the newest. */
  newest_version?: number;
  /** Things that stand before or after the range, as local edits tell. */
  before: string[];
  after: string[];
  sort_scores: Map<string, SortScore>;
  /** The scores are positions: only the server knows the order. */
  server_sorted?: boolean;
  /** Things whose part in an aggregate is not known. */
  _unknown_ids?: Record<string, true>;
  err?: unknown;
  /** Of a number that shows what the server has yet to save: the same without it. */
  without_edits?: ResultRange;
}

export interface ResultCacheEntry {
  plan: QueryNode;
  ranges: ResultRange[];
  /** Loads that were started. */
  searched_count: number;
  /** How many there were when the results were last kept on the device. */
  stored_count?: number;
  /** Changes of things have changed it since it was last kept on the device. */
  is_edited?: boolean;
  invalidated: boolean;
  /** What news of others have dropped, with what is changed here since: until the first new rows are here. */
  dropped?: ResultRange[];
  /** Something was changed here since, or the new rows are late: views show the dropped ones. */
  shows_dropped?: boolean;
  /** Something has changed, and nobody here can tell what that means for the results. */
  is_doubtful?: boolean;
  /** That of the last results which were older than things that they count. */
  doubted_version?: number;
  /** Kept on the device from an earlier run: nobody has read it yet. */
  from_storage?: boolean;
  dependency?: DependencyClass;
}

interface Gap {
  state: typeof NOT_STARTED;
  from: number;
  to: number;
}

/** Plans that differ only in what else they fetch share their results. */
export function get_cache_key(plan: QueryNode): string {
  if (!plan.extra) return JSON.stringify(plan);
  const { extra: _, ...rest } = plan;
  return JSON.stringify(rest);
}

export const init_result_cache = (db: DB, plan: QueryNode): ResultCacheEntry =>
  get_or_make(db.result_cache, get_cache_key(plan), () => ({
    plan,
    ranges: [],
    searched_count: 0,
    invalidated: false,
  }));

/** The items of a window; those that are missing are loaded, and the reader runs again. */
export function read_window(db: DB, plan: QueryNode, from: number, n: number): AuthorValue[] {
  // Its first reader has it take up what has changed since, by which ranges may shrink or go.
  if (init_result_cache(db, plan).from_storage) db.register_call_dependency(plan);
  const ranges = get_ranges(db, plan, from, from + n);
  if (ranges === PAST_END) {
    db.register_call_dependency(plan);
    return [];
  }
  const offline = ranges.findIndex(({ state }) => state === OFFLINE);
  if (offline > 0) return read_window(db, plan, from, (ranges[offline] as Gap).from - from);
  const [first] = ranges;
  if (offline === 0 || (ranges.length === 1 && first?.state === AVAILABLE)) {
    db.register_call_dependency(plan);
    if (first?.state !== AVAILABLE) return [];
    return first.results.slice(from - first.from, from - first.from + n);
  }

  const gaps: Gap[] = [];
  const keys: Key[] = [];
  for (const range of ranges) {
    if (range.state === ERROR) {
      db.register_call_dependency(plan);
      throw range.err;
    }
    if (range.state === NOT_STARTED) gaps.push(range);
    else if (range.state === LOADING && range.loading_key) keys.push(range.loading_key);
    else if (range.state !== AVAILABLE) {
      const { result_cache: _, ...shown } = range;
      throw new UnexpectedError(`Unrecognized range state: ${JSON.stringify(shown)}`);
    }
  }
  // Who misses something already runs again, and may want something else by then.
  if (gaps.length && misses_something()) return [];
  for (const gap of gaps) {
    report_large_gap(plan, gap, ranges);
    keys.push(load_range(db, plan, gap.from, gap.to - gap.from));
  }
  if (keys.every((key) => key.is_turned())) return read_window(db, plan, from, n);
  // Whoever waits for another result may never read this one, which must follow the data all the same.
  db.register_call_dependency(plan);
  ensure_ready(TransientKeyList(keys));
  return [];
}

function report_large_gap(plan: QueryNode, { from, to }: Gap, ranges: (ResultRange | Gap)[]) {
  const is_suspicious =
    to - from > MAX_SEARCH_CHUNK &&
    from > 0 &&
    from < MAX_SEARCH_CHUNK &&
    to < ALL_MAX / 10 &&
    to !== 5000;
  if (!is_suspicious) return;
  info('Loading suspiciously large range', {
    current_range: { from, to },
    plan,
    ranges: ranges.map((range) => ('results' in range ? summary(range) : range)),
  });
}

/** A range as logs show it. */
export const summary = (range: ResultRange) => ({
  state: range.state,
  from_id: range.from_id,
  from: range.from,
  to: range.to,
  at_end: range.at_end,
  results_length: range.results.length,
  before: range.before,
  after: range.after,
  search_version: range.search_version,
});

/** The ranges and gaps of a window, or the marker of a window that begins after the last item. */
export function get_ranges(
  db: DB,
  plan: QueryNode,
  from: number,
  to: number,
): (ResultRange | Gap)[] | typeof PAST_END {
  const data = { plan, from, to };
  if (to <= from) {
    throw new UnexpectedError('assertion error: to must be strictly greater than from', data);
  }
  if (from < 0) throw new UnexpectedError('assertion error: from must be at least 0', data);

  const found: (ResultRange | Gap)[] = [];
  let position = from;
  for (const range of init_result_cache(db, plan).ranges) {
    const ends_list = range.state === AVAILABLE && range.at_end;
    if (range.to <= position) {
      if (ends_list) return PAST_END;
      continue;
    }
    if (range.from > position) {
      found.push({ state: NOT_STARTED, from: position, to: Math.min(range.from, to) });
    }
    if (range.from >= to) return found;
    if (range.state === AVAILABLE && found.at(-1)?.state === AVAILABLE) {
      throw new UnexpectedError('assertion error: adjacent available ranges');
    }
    found.push(range);
    position = range.to;
    if (ends_list || position >= to) return found;
  }
  found.push({ state: NOT_STARTED, from: position, to });
  return found;
}

export function add_loading_range(
  db: DB,
  plan: QueryNode,
  from: number,
  n: number,
  loading_key: Key,
): ResultRange {
  const result_cache = init_result_cache(db, plan);
  const { ranges } = result_cache;
  const to = from + n;
  const following = ranges.findIndex((range) => range.from >= to);
  const index = following < 0 ? ranges.length : following;
  const before = ranges[index - 1];
  if (before && before.to > from) {
    const existing_ranges = ranges.map(summary);
    throw new UnexpectedError('adding overlapping range', { plan, from, n, existing_ranges });
  }
  const range: ResultRange = {
    state: LOADING,
    from_id: before?.state === AVAILABLE && before.to === from ? before.results.at(-1) : undefined,
    from,
    to,
    loading_key,
    result_cache,
    results: [],
    before: [],
    after: [],
    sort_scores: new Map(),
  };
  ranges.splice(index, 0, range);
  return range;
}

export function get_search_situation({ invalidated, searched_count }: ResultCacheEntry): string {
  if (invalidated) return SearchSituation.Invalidation;
  return searched_count ? SearchSituation.Unknown : SearchSituation.InitialSearch;
}

/** Asks the server; the key turns when the answer is recorded. */
export function load_range(db: DB, plan: QueryNode, from: number, n: number): Key {
  const kind = db.plan_kind(plan);
  if (!kind.load) throw new UnexpectedError(`no load function for ${plan.t}`);
  const key = MakeKey(null, () => JSON.stringify({ plan, from, n }));
  const entry = init_result_cache(db, plan);
  const situation = get_search_situation(entry);
  entry.invalidated = false;
  entry.searched_count++;
  const range = add_loading_range(db, plan, from, n, key);
  const request = { plan, from, n, from_id: range.from_id, situation };
  kind.load.call(db, request, (error, result) => handle_results(db, plan, range, error, result));
  return key;
}

export function handle_results(
  db: DB,
  plan: QueryNode,
  range: ResultRange,
  error: unknown,
  result?: PlanLoadResult,
): void {
  const { state, loading_key } = range;
  if (state !== LOADING) {
    if (!error) {
      const message = 'assertion error: handle_results called on a non-loading range';
      throw new UnexpectedError(message, { plan, range_state: state });
    }
    log_error('Got an error for a non-loading range, throwing error', { plan, state });
    throw error;
  }
  try {
    if (error) record_failure(db, plan, range, error);
    else record_results(db, plan, range, result as PlanLoadResult);
  } catch (failure) {
    record_failure(db, plan, range, failure);
  }
  // Keys turn only after the range is recorded: a listener may read it at once.
  range.loading_key = undefined;
  loading_key?.turn();
}

function record_failure(db: DB, plan: QueryNode, range: ResultRange, error: unknown): void {
  if (error instanceof OfflineError) {
    range.state = OFFLINE;
    or_throw().location.once_online(() => invalidate_plan(db, get_cache_key(plan)));
    return;
  }
  range.state = ERROR;
  range.err = error;
  db.schedule_discard_errors(plan);
}

function record_results(db: DB, plan: QueryNode, range: ResultRange, result: PlanLoadResult): void {
  db.plan_kind(plan).initialize_range?.call(db, plan, range, result);
  if (range.state === LOADING) range.state = AVAILABLE;
  forget_dropped(db, get_cache_key(plan));
  show_edits(db, plan, range, () => DONT_KNOW);
  if ((range.search_version ?? db.newest_version) < db.newest_version) show_news(db, plan, range);
  merge_neighbours(db, plan);
}

/** Things have changed while the results were on their way: nobody has told these of it. */
function show_news(db: DB, plan: QueryNode, range: ResultRange): void {
  const { is_summary, watch_search_call } = db.plan_kind(plan);
  if (!is_summary) {
    show_saved(db, plan, range);
    return;
  }
  const { result_cache: entry, search_version = 0 } = range;
  // A server that always answers by old data would be asked without end.
  if (entry.doubted_version === search_version) return;
  const has_news = [...db._locals.values()].some(
    ({ type, version = 0 }) => type === plan.type && version > search_version,
  );
  const search = has_news && watch_search_call?.(plan);
  if (!search) return;
  entry.doubted_version = search_version;
  entry.is_doubtful = true;
  db.notify_maybe_invalid(search, true);
}

/** What the server has not saved yet shows in results that it sent. */
function show_edits(
  db: DB,
  plan: QueryNode,
  range: ResultRange,
  known_before: (local: Local) => AuthorValue,
): void {
  const { local_change } = db.plan_kind(plan);
  for (const id of db.local_changes) {
    if (range.state !== AVAILABLE) return;
    const local = db._local(id);
    const { raw = null, type = '' } = local;
    local_change?.call(db, plan, range, id, type, known_before(local), raw);
  }
}

/** Results that were kept on the device take up what has changed since. */
export function bring_up_to_date(db: DB, plan: QueryNode, range: ResultRange): void {
  if (db.plan_kind(plan).is_summary) {
    set_aside(range);
    show_edits(db, plan, range, ({ saved_raw = DONT_KNOW }) => saved_raw);
    return;
  }
  show_saved(db, plan, range);
  show_edits(db, plan, range, () => DONT_KNOW);
}

/** A list may have been on its way when the connection went: things that were saved since are newer. */
function show_saved(db: DB, plan: QueryNode, range: ResultRange): void {
  const { local_change } = db.plan_kind(plan);
  const { search_version } = range;
  if (!local_change || search_version === undefined) return;
  // Of what is gone the type may not be known.
  for (const [id, { raw = null, type = plan.type, version = 0 }] of db._locals) {
    if (range.state !== AVAILABLE) return;
    if (type !== plan.type || version <= search_version) continue;
    local_change.call(db, plan, range, id, type, DONT_KNOW, raw);
  }
}

/** Ranges are places in a list, and others may have changed it between two answers. */
function merge_neighbours(db: DB, plan: QueryNode): void {
  const kind = db.plan_kind(plan);
  const cache_key = get_cache_key(plan);
  const entry = init_result_cache(db, plan);
  const kept: ResultRange[] = [];
  for (const range of [...entry.ranges]) {
    const last = kept.at(-1);
    if (last?.state !== AVAILABLE || range.state !== AVAILABLE) {
      kept.push(range);
      continue;
    }
    const is_older = (range.search_version ?? Number.POSITIVE_INFINITY) < newest_of(last);
    if (last.at_end && (is_older || !range.results.length)) {
      // Nothing stands behind the end. What waits there to be placed belongs further up.
      range.state = DELETED;
      if (range.results.length) db.invalidate_call_dependency(cache_key);
    } else if (last.to !== range.from) {
      // Others have added rows behind what was the end.
      if (last.at_end) db.invalidate_call_dependency(cache_key);
      last.at_end = undefined;
      kept.push(range);
    } else if (is_older) {
      // What a new row has pushed over the border is in neither: the older range is loaded again.
      range.state = DELETED;
      db.invalidate_call_dependency(cache_key);
    } else {
      const { to } = range;
      const is_torn = has_moved_between(last, range);
      kind.merge_ranges?.call(db, plan, last, range);
      last.newest_version = newest_of(range);
      if (last.to >= to && !is_torn) continue;
      // Some rows stand in both, so the earlier range lacks others: all is loaded again, as one.
      invalidate_plan(db, cache_key);
      return;
    }
  }
  entry.ranges = kept.filter(({ state }) => state !== DELETED);
}

/** A row stands in both, at different places: their borders say nothing about what lies between. */
const has_moved_between = (first: ResultRange, second: ResultRange): boolean =>
  [...second.sort_scores].some(([id, score]) => {
    const before = first.sort_scores.get(id);
    return before && !are_equal(before, score);
  });

const newest_of = ({ search_version = -1, newest_version = search_version }: ResultRange): number =>
  newest_version;

/** Whoever reads the plan loads it again. What is on its way is lost when it comes. */
export function invalidate_plan(db: DB, cache_key: string): void {
  const entry = db.result_cache.get(cache_key);
  if (!entry) return;
  const there = entry.ranges.filter(({ state }) => state === AVAILABLE);
  if (there.length) {
    entry.dropped = there;
    entry.shows_dropped = false;
  }
  entry.invalidated = true;
  entry.is_doubtful = false;
  entry.ranges = [];
  db.invalidate_call_dependency(cache_key);
}

/** With the first new rows views of other parts let go of the old ones, too: else a row would stand there twice. */
export function forget_dropped(db: DB, cache_key: string): void {
  const entry = db.result_cache.get(cache_key);
  if (!entry?.dropped) return;
  const { shows_dropped } = entry;
  entry.dropped = undefined;
  entry.shows_dropped = false;
  if (shows_dropped) db.invalidate_call_dependency(cache_key);
}

/** The new rows are late: whoever has opened a view meanwhile sees the old ones. */
export function show_dropped(db: DB, cache_key: string): void {
  const entry = db.result_cache.get(cache_key);
  if (!entry?.dropped || entry.shows_dropped) return;
  entry.shows_dropped = true;
  db.invalidate_call_dependency(cache_key);
}

/** For views alone, while new rows are on their way: what somebody has done shows at once. */
export function read_dropped(
  db: DB,
  plan: QueryNode,
  from = 0,
  n = ALL_MAX,
): AuthorValue[] | undefined {
  const { dropped = [], shows_dropped } = init_result_cache(db, plan);
  if (!shows_dropped) return undefined;
  const range = dropped.find(
    ({ state, from: first, to, at_end }) =>
      state === AVAILABLE && first <= from && (from < to || at_end),
  );
  return range?.results.slice(from - range.from, from - range.from + n);
}

/** Nobody reads the plan any more: whoever asks for it again is the first one. */
export function forget_plan(db: DB, cache_key: string): void {
  const entry = db.result_cache.get(cache_key);
  if (!entry) return;
  invalidate_plan(db, cache_key);
  db.result_cache.delete(cache_key);
  forget_search_paths(db, cache_key);
  const { type, constraints } = entry.plan;
  if (constraints) db.query_planner().forget(type, constraints);
}

/** For whoever goes by what he reads next: elements may show doubtful results for a while. */
export function drop_doubtful_results(db: DB): void {
  for (const [cache_key, { is_doubtful, ranges }] of db.result_cache) {
    const is_loading = ranges.some(({ state }) => state === LOADING);
    if (is_doubtful && !is_loading) invalidate_plan(db, cache_key);
  }
}

/** That of the oldest results. */
export function get_plan_version(db: DB, cache_key: string): number | null {
  const ranges = db.result_cache.get(cache_key)?.ranges ?? [];
  const versions = ranges.flatMap(({ search_version }) => search_version ?? []);
  return versions.length ? Math.min(...versions) : null;
}

export function delete_range(db: DB, plan: QueryNode, range: ResultRange): void {
  const entry = init_result_cache(db, plan);
  entry.ranges = entry.ranges.filter((one) => one !== range);
  range.state = DELETED;
}
