import { ADVANCED_SEARCH_CONSTRAINT } from '@/constants/special_keys';
import type { DB, QueryNode } from '@/db/db';
import { sort_constraints } from '@/db/query_planner';
import { pass_filter } from '@/db/query_utils';
import type { SearchConstraint } from '@/db/search_constraints';
import { with_plain_literals } from '@/lang/expression_utils';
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
    sort_constraints(constraints);
  },
  simplify(plan) {
    const prev = plan.prev as QueryNode;
    if (prev.t === 'Filter') {
      const constraints = [...plan.constraints, ...prev.constraints];
      return { ...plan, constraints, prev: prev.prev };
    }
    if (prev.t !== 'Concat' && prev.t !== 'Intersect') return null;
    const filtered = (input: QueryNode) => this.simplify_query({ ...plan, prev: input }, {});
    return { t: prev.t, prevs: (prev.prevs ?? []).map(filtered) };
  },
  fn(plan, from) {
    return gather(from, passing_items(this, plan.prev as QueryNode, plan.constraints));
  },
};

function* passing_items(db: DB, plan: QueryNode, given: SearchConstraint[]) {
  const ktype_id = db.get_plan_ret_ktype(plan);
  const constraints = given.map((constraint) =>
    constraint.key === ADVANCED_SEARCH_CONSTRAINT
      ? { ...constraint, value: with_plain_literals(constraint.value) }
      : constraint,
  );
  for (const batch of batches_of(db, plan)) {
    const values = db.array_to_objects(plan, batch, true);
    const passes = incremental_map(10, values, (value) =>
      pass_filter(value, constraints, ktype_id),
    );
    yield batch.filter((_, index) => passes[index]);
  }
}
