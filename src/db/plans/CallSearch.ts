import { DONT_KNOW, MAX_SEARCH_CHUNK, range_states, SearchSituation } from '@/constants/db';
import { HYDRATE_STRING } from '@/constants/hydration';
import { UNIQUE_ID } from '@/constants/special_keys';
import type { DB, QueryNode } from '@/db/db';
import { calculate_sort_score } from '@/db/in_memory/sorting';
import { can_execute_in_memory, can_sort_locally } from '@/db/query_planner';
import { can_use_cursor_pagination, local_constrain } from '@/db/query_utils';
import { version_without_any } from '@/db/results/new_groups';
import { summary } from '@/db/results/result_cache';
import type { SearchConstraint } from '@/db/search_constraints';
import { LatestVersionSource } from '@/db/things/local';
import type { ThingAnswer } from '@/db/things/thing_cache';
import { StaticObject } from '@/db/values/StaticObject';
import type { AuthorValue } from '@/lang/contracts/values';
import { info, log } from '@/logger';
import { NotReadyError } from '@/u/shared/errors';
import { plan_aggregate } from './CallAggregate';
import type { PlanKind, PlanLoadRequest, PlanLoadResult } from './plan_kind';
import {
  initialize_range,
  MOST_MORE,
  merge_ranges,
  place_thing,
  remove_thing,
} from './search_ranges';
import { read_reply } from './server_reply';

interface SearchReply {
  hits: { hits: Array<Required<Omit<ThingAnswer, 'found'>>> };
  at_end?: boolean;
  search_version?: number;
  /** Things that the found ones refer to. */
  extras?: Array<ThingAnswer | null>;
}

/** The things that pass constraints, found by the server. */
export const CallSearch: PlanKind = {
  get_ret_ktype: ({ type }) => type,
  watch_search_call: ({ type, constraints }) => ({ constraints, type }),

  load({ plan, from, n, from_id, situation }, callback) {
    const { type, constraints, sorts_list, extra, columns } = plan;
    const planner = this.query_planner();
    planner.update(type, constraints, sorts_list, { loading_to: from + n }, true);
    const known = from === 0 && made_here_alone(this, plan);
    if (known) {
      planner.update(type, constraints, sorts_list, { from, loaded: 0 });
      callback(null, known);
      return;
    }
    const taken_out = planner.get_stats(type, constraints, sorts_list)?.local_change_buffer ?? 0;
    // Who has just ticked off a long list would ask for its beginning without end.
    const buffer = taken_out < MOST_MORE ? taken_out : Math.max(taken_out, this.local_changes.size);
    const count = n + buffer;
    const goes_on = from_id !== undefined && can_use_cursor_pagination(plan);
    const body = {
      appname: this.appname,
      app_version: this.app_version,
      temp_db: this.cur_temp_db(),
      type,
      constraints: goes_on ? [...constraints, after(from_id, plan)] : [...constraints],
      sorts_list,
      from: goes_on ? 0 : from,
      search_path: this.build_search_path(plan, from + count),
      extra,
      columns,
      situation,
    };
    const is_repeated = report_odd_search(this, body, { plan, from, n: count, situation }, buffer);

    const read = (reply: SearchReply) => {
      const { hits } = reply.hits;
      const { at_end, search_version } = reply;
      keep_things(this, plan, reply);
      const loaded = from + hits.length;
      if (at_end) planner.update(type, constraints, null, { length: loaded });
      planner.update(type, constraints, sorts_list, { from, loaded });
      if (is_repeated) info('repeated query, results', { body, n: count, reply });
      return {
        at_end,
        search_version,
        results: hits.map(({ _id }) => _id),
        raw_data: Object.fromEntries(hits.map(({ _id, _source }) => [_id, _source])),
      };
    };
    this.elasticsearch('search', { ...body, n: count }, read_reply(callback, read));
  },

  initialize_range(plan, range, result) {
    initialize_range(this, plan, range, result);
  },

  local_change(plan, range, id, ktype_id, _old_data, new_data) {
    const { type, constraints, sorts_list } = plan;
    if (ktype_id !== type) return false;
    const is_in = new_data ? passes(this, plan, id, new_data) : false;
    if (is_in === DONT_KNOW) return DONT_KNOW;
    if (!is_in) return remove_thing(this, plan, range, id);
    if (!can_sort_locally(type, sorts_list, constraints)) return DONT_KNOW;
    return place_thing(this, plan, range, id, calculate_sort_score(new_data, sorts_list));
  },

  merge_ranges(plan, merge_into, merge_from) {
    merge_ranges(this, plan, merge_into, merge_from);
  },
};

/** Whether the search wants what refers to a thing that the server doesn't know yet: all of it was made here. */
export const refers_to_new = (db: DB, { constraints }: QueryNode): boolean =>
  constraints.some(({ constraint_type, value }: SearchConstraint) => {
    if (constraint_type !== 'equals' || typeof value !== 'string') return false;
    if (!value.startsWith(HYDRATE_STRING)) return false;
    const local = db._locals.get(value.slice(HYDRATE_STRING.length));
    // With its first version others may refer to it, also before its data have come back.
    return !!local?.just_created && local.latest_version === undefined;
  });

/**
 * Nothing of the search can be on the server. Or that was asked how many things the search has, and all
 * of them were made or changed here: the first one of an empty list shows at once, also without a
 * connection.
 */
function made_here_alone(db: DB, plan: QueryNode): PlanLoadResult | undefined {
  if (refers_to_new(db, plan)) return { at_end: true, search_version: db.newest_version };
  const search_version = version_without_any(db, plan);
  if (search_version !== undefined) return { at_end: true, search_version };
  const counted = db.result_cache.get(db.get_cache_key(plan_aggregate(plan, 'count')));
  const [count] = counted?.ranges ?? [];
  // What an earlier run has left doesn't count what was made since.
  if (counted?.from_storage || count?.state !== range_states.AVAILABLE) return undefined;
  if (count._unknown_ids) return undefined;
  const made_here = [...db.local_changes].filter((id) => {
    const data = db._locals.get(id)?.raw;
    return data && db._get_type(id) === plan.type && passes(db, plan, id, data) === true;
  });
  if (count.results[0] !== made_here.length) return undefined;
  return { at_end: true, search_version: count.search_version };
}

const after = (value: string, { sorts_list }: QueryNode) => ({
  key: UNIQUE_ID,
  constraint_type: sorts_list[0]?.descending ? 'less than' : 'greater than',
  value,
});

function keep_things(
  db: DB,
  { columns, type }: QueryNode,
  { hits: { hits }, extras }: SearchReply,
): void {
  const oldest = columns ? 0 : oldest_results(db, type);
  for (const { _id, _source, _type, _version } of hits) {
    if (!columns) {
      // Results from before it have to take it up: news of what is held here don't reach them.
      if (_version > oldest) db._local(_id).latest_version_source = LatestVersionSource.EXTERNAL;
      db._set_data(_id, _source, _type, _version);
    } else {
      // Some fields alone make no thing: its readers would take the others for empty.
      const local = db._locals.get(_id);
      if (local?.raw && (local.version ?? -1) < _version) local.raw = { ...local.raw, ..._source };
    }
  }
  if (columns) return;
  for (const entry of extras ?? []) {
    if (entry?._id) db._handle_get_response(entry._id, null, entry);
  }
}

/** The version of the oldest lists, numbers and groups of the type. */
function oldest_results(db: DB, type: string): number {
  let oldest = Number.POSITIVE_INFINITY;
  for (const { plan, ranges, from_storage } of db.result_cache.values()) {
    if (from_storage || plan.type !== type) continue;
    for (const { search_version = oldest } of ranges) oldest = Math.min(oldest, search_version);
  }
  return oldest;
}

function passes(
  db: DB,
  { type, constraints }: QueryNode,
  id: string,
  data: AuthorValue,
): boolean | typeof DONT_KNOW {
  const thing = new StaticObject(data, db, type, true, id);
  for (const constraint of constraints) {
    try {
      if (local_constrain(thing, constraint, type)) continue;
      return can_execute_in_memory(constraint) ? false : DONT_KNOW;
    } catch (error) {
      // Whoever edits the thing has nothing to do with this search.
      if (!(error instanceof NotReadyError)) log(error);
      return DONT_KNOW;
    }
  }
  return true;
}

let search_load_count = 0;
/** How often a long search was sent, by its body. */
const repeated_search_inputs = new Map<string, number>();

/** True for a long search that was sent before: what it finds now is worth a look. */
function report_odd_search(
  db: DB,
  body: object,
  { plan, from, n, situation }: PlanLoadRequest,
  local_change_buffer: number,
): boolean {
  const ranges = () => db.init_result_cache(plan).ranges.map(summary);
  if (++search_load_count === 500) {
    const data = { body, n, plan, local_change_buffer, ranges: ranges() };
    info('sampling suspiciously high search count in single session', data);
  }
  if (n <= MAX_SEARCH_CHUNK || situation === SearchSituation.Invalidation) return false;
  const stringified_input = JSON.stringify(body);
  const sent = repeated_search_inputs.get(stringified_input) ?? 0;
  repeated_search_inputs.set(stringified_input, sent + 1);
  if (sent !== 1 && sent !== 2) return false;
  const data = { stringified_input, from, n, local_change_buffer, ranges: ranges() };
  info('Repeated search query that returns the same data', data);
  return true;
}
