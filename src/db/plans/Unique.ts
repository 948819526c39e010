/*
 * Drops repeats while reading, and rewrites itself into a simpler node where it can. When run, it
 * filters the batches of its input and lets `gather` hold the result. `simplify` looks only at a
 * `Concat` below: it first removes inner `Unique` nodes, and where order is of no use it merges
 * filters over one common base into a single `Filter`, with `any_of` building the constraints.
 * Null means that the node stays as it is.
 */
import type { QueryNode } from '@/db/db';
import { sort_constraints } from '@/db/query_planner';
import { can_execute_in_db } from '@/db/query_utils';
import type { SearchConstraint } from '@/db/search_constraints';
import { has_no_repeats, without_repeats } from './combined';
import { batches_of, gather } from './gather';
import { type PlanKind, ret_ktype_of_prev } from './plan_kind';

/** Each item once, where it first stands. */
export const Unique: PlanKind = {
  preserves_items: true,
  sort_neutral: true,
  preserves_context: { sorted_above: true },
  get_ret_ktype: ret_ktype_of_prev,
  // How many repeats come before `from` is known only after reading from the first item on.
  fn({ prev }, from) {
    return gather(from, without_repeats(batches_of(this, prev as QueryNode)));
  },
  simplify(plan, { sorted_above }) {
    const concat = plan.prev as QueryNode;
    if (concat.t !== 'Concat') return null;
    const { prevs = [] } = concat;
    if (prevs.some((prev) => prev.t === 'Unique')) {
      const inner = prevs.map((prev) => (prev.t === 'Unique' ? (prev.prev as QueryNode) : prev));
      return { ...plan, prev: this.simplify_query({ ...concat, prevs: inner }, {}) };
    }
    if (!sorted_above) return null;
    const filters: SearchConstraint[][] = [];
    const bases = new Map<string, QueryNode>();
    for (const prev of prevs) {
      if (prev.t === 'All') return prev;
      if (prev.t !== 'Filter') return null;
      const base = prev.prev as QueryNode;
      bases.set(JSON.stringify(base), base);
      if (bases.size > 1) return null;
      filters.push(prev.constraints);
    }
    const [base] = bases.values();
    // A `Filter` would let repeats of its base through, so the base itself must have none.
    if (!base || !has_no_repeats(base)) return null;
    const constraints = any_of(filters, this.get_plan_ret_ktype(base));
    return constraints && { t: 'Filter', constraints, prev: base };
  },
};

/** One list of constraints for what passes any of the filters, if the server can apply it. */
function any_of(filters: SearchConstraint[][], ktype_id: string): SearchConstraint[] | null {
  const by_text = filters.map(
    (constraints) => new Map(constraints.map((one) => [JSON.stringify(one), one])),
  );
  const is_common = (text: string) => by_text.every((filter) => filter.has(text));
  // Filters [a, b] and [a, c] become a and (b or c); [a] and [a, b] become just a.
  const common = [...(by_text[0] ?? [])].filter(([text]) => is_common(text)).map(([, one]) => one);
  const rests = by_text.map((filter) =>
    [...filter].filter(([text]) => !is_common(text)).map(([, one]) => one),
  );
  if (!rests.flat().every((one) => can_execute_in_db(ktype_id, one))) return null;
  // What passes the common constraints alone makes the alternatives pointless.
  if (rests.every((rest) => rest.length)) {
    common.push({ constraint_type: 'or', opts: sort_constraints(rests.flatMap(alternatives)) });
  }
  return sort_constraints(common);
}

/**
 * Several constraints must hold together, so they form one 'and'; a lone 'or' hands up its options
 * instead of nesting.
 */
function alternatives(rest: SearchConstraint[]): SearchConstraint[] {
  const [only] = rest;
  if (rest.length > 1) return [{ constraint_type: 'and', opts: sort_constraints(rest) }];
  if (only?.constraint_type === 'or') return only.opts ?? [];
  return rest;
}
