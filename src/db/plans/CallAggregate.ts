/*
 * Gets one number from the server for the things that pass a plan's constraints, and keeps it
 * current as things change here. `load` builds the request and `when_saved` decides when it goes
 * out; the reply becomes a range that is at its end and has a single result. After that
 * `local_change` moves the number by the rule for its function, or gives DONT_KNOW where the
 * change alone doesn't tell the new number. An exact count also reaches the query planner as the
 * length of the search.
 */
import { DONT_KNOW } from '@/constants/db';
import type { QueryNode } from '@/db/db';
import {
  AGGREGATE_LOCAL_CHANGE,
  type AggregateOptions,
  aggregate_started_key,
} from '@/db/query_utils';
import { UnexpectedError } from '@/u/shared/errors';
import { own } from '@/u/shared/k_object';
import type { PlanKind } from './plan_kind';
import { read_reply, when_saved } from './server_reply';
import { judge_change } from './summed_search';

interface AggregateReply {
  fns: Array<number | null>;
  search_version?: number;
}

/** Its members keep their order: the JSON text is a key. */
export const plan_aggregate = (
  { type, constraints }: QueryNode,
  agg_fn: string,
  field?: string,
  options?: AggregateOptions,
): QueryNode => ({ t: 'CallAggregate', type, constraints, agg_fn, field, options });

/** One number for all things that pass constraints, worked out by the server. */
export const CallAggregate: PlanKind = {
  is_summary: true,
  get_ret_ktype: () => null,
  watch_search_call: ({ type, constraints }) => ({ constraints, type }),

  load({ plan, from, n }, callback) {
    if (from !== 0 || n !== 1) {
      throw new UnexpectedError('CallAggregate weird params', { plan, from, n });
    }
    const { type, constraints, agg_fn, field, options } = plan;
    const planner = this.query_planner();
    const started = aggregate_started_key(agg_fn, field, options);
    // Noted before the request goes out, so the planner has it also while the reply is on its way.
    planner.update(type, constraints, null, { [started]: true });
    const body = {
      appname: this.appname,
      app_version: this.app_version,
      temp_db: this.cur_temp_db(),
      type,
      constraints,
      aggregate: { fns: [{ n: agg_fn, field, options }] },
      search_path: this.build_search_path(plan, agg_fn),
    };
    const read = ({ fns: [value = null], search_version }: AggregateReply) => {
      const is_exact = !options?.should_approx && !options?.cacheable;
      // A count that may be approximate or cached must not pass for the length of the list.
      if (agg_fn === 'count' && is_exact && value !== null) {
        planner.update(type, constraints, null, { length: value });
      }
      return { value, search_version };
    };
    when_saved(this, type, () => this.elasticsearch('aggregate', body, read_reply(callback, read)));
  },

  initialize_range(_plan, range, { value, search_version }) {
    Object.assign(range, { search_version, at_end: true, results: [value] });
  },

  local_change(plan, range, id, ktype_id, old_data, new_data) {
    const { agg_fn, field } = plan;
    const change = { id, ktype_id, old_data, new_data };
    const places = judge_change(this, plan, range, change, [field]);
    if (!places || places === DONT_KNOW) return places;
    const { was, now } = places;
    // Null where the thing was not counted before, and for a plan without a field, such as a plain
    // count.
    const old_value = was && field ? own<number | null>(old_data, field) : null;
    const new_value = now && field ? own<number | null>(new_data, field) : null;
    const rule = AGGREGATE_LOCAL_CHANGE.get(agg_fn);
    // Nothing tells what a product was before it was multiplied by 0.
    if (!rule || (agg_fn === 'product' && old_value === 0)) return DONT_KNOW;
    // Used where the range holds null: multiplying by 1 or adding to 0 leaves the other value as
    // it is.
    const of_no_things = agg_fn === 'product' ? 1 : 0;
    range.results = [rule(was, now, old_value, new_value, range.results[0] ?? of_no_things)];
    return true;
  },

  merge_ranges(plan, merge_into, merge_from) {
    throw new UnexpectedError('Merge CallAggregate', { plan, merge_into, merge_from });
  },
};
