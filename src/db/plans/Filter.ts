/*
 * Tests items batch by batch and passes on those that meet every constraint, in the order of the
 * input. Planning first melts stacked filters into one and moves a filter into the parts of a
 * Concat or Intersect. When run, the constraints are split: those that the data of a thing decides
 * go through `ask_things`, and the others are tested on values, which are built just for the items
 * still standing.
 */
import { ADVANCED_SEARCH_CONSTRAINT } from '@/constants/special_keys';
import type { DB, QueryNode } from '@/db/db';
import { sort_constraints } from '@/db/query_planner';
import { can_execute_in_db, local_constrain, pass_filter } from '@/db/query_utils';
import type { SearchConstraint } from '@/db/search_constraints';
import { with_plain_literals } from '@/lang/expression_utils';
import * as ktypes from '@/lang/ktypes';
import { UnexpectedError } from '@/u/shared/errors';
import { incremental_map } from '@/u/shared/incremental';
import { batches_of, gather } from './gather';
import { type PlanKind, ret_ktype_of_prev } from './plan_kind';

/** The items that pass constraints, tested on the phone. */
export const Filter: PlanKind = {
  sort_neutral: true,
  preserves_context: { sorted_above: true },
  get_ret_ktype: ret_ktype_of_prev,
  validate(query) {
    if (Array.isArray(query.constraints)) return;
    throw new UnexpectedError('Filter must have constraints array', { query });
  },
  canonicalize({ constraints }) {
    // The result is not used, so this relies on the plan's own array being sorted in place.
    sort_constraints(constraints);
  },
  simplify(plan) {
    const prev = plan.prev as QueryNode;
    if (prev.t === 'Filter') {
      // Both filters must hold, so [a] over [b] becomes one filter with [a, b].
      const constraints = [...plan.constraints, ...prev.constraints];
      return { ...plan, constraints, prev: prev.prev };
    }
    if (prev.t !== 'Concat' && prev.t !== 'Intersect') return null;
    // Each part is simplified again, as it may be a Filter itself and can then merge with this
    // one. The copies share one constraints array, so changing it in place would reach them all.
    const filtered = (input: QueryNode) => this.simplify_query({ ...plan, prev: input }, {});
    return { t: prev.t, prevs: (prev.prevs ?? []).map(filtered) };
  },
  fn(plan, from) {
    return gather(from, passing_items(this, plan.prev as QueryNode, plan.constraints));
  },
};

function* passing_items(db: DB, plan: QueryNode, given: SearchConstraint[]) {
  const ktype_id = db.get_plan_ret_ktype(plan);
  const is_of_things = !!ktypes.get(ktype_id).custom_type();
  const constraints = given.map((constraint) =>
    constraint.key === ADVANCED_SEARCH_CONSTRAINT
      ? { ...constraint, value: with_plain_literals(constraint.value) }
      : constraint,
  );
  // When the items are not things, this stays empty and every constraint is tested on values.
  const on_data = constraints.filter((one) => is_of_things && rests_on_data(ktype_id, one));
  const others = constraints.filter((one) => !on_data.includes(one));
  // The name holds the type and the whole constraint, so that different tests do not share a name
  // in `ask_things`.
  const tests = on_data.map((constraint) => ({
    name: `${ktype_id} ${JSON.stringify(constraint)}`,
    constraint,
  }));
  for (const batch of batches_of(db, plan)) {
    let items = batch;
    // Each test sees only what the one before let through. The answers line up with `items` by
    // index, so `items` may be replaced only once they are all in.
    for (const { name, constraint } of tests) {
      const passes = db.ask_things(name, items, (thing, recall) =>
        local_constrain(thing, constraint, ktype_id, recall),
      );
      items = items.filter((_, index) => passes[index]);
    }
    if (others.length) {
      const values = db.array_to_objects(plan, items, true);
      const passes = incremental_map(10, values, (value) => pass_filter(value, others, ktype_id));
      items = items.filter((_, index) => passes[index]);
    }
    // Can be empty, when nothing in the batch passes.
    yield items;
  }
}

/** Whether the fields of a thing alone decide if it passes. */
const rests_on_data = (ktype_id: string, constraint: SearchConstraint): boolean =>
  constraint.key === ADVANCED_SEARCH_CONSTRAINT ||
  (can_execute_in_db(ktype_id, constraint) &&
    (!Array.isArray(constraint.opts) ||
      constraint.opts.every((one) => rests_on_data(ktype_id, one))));
