/*
 * Folds the items of its input into one value, by the fold that `op` names. The input is pulled
 * batch by batch, so a fold that can settle early leaves the rest unread. `over_each` builds such
 * a node from several inputs: one question for each, joined by a `Concat`, whose answers are the
 * items folded here.
 */
import type { QueryNode } from '@/db/db';
import { ensure_single } from '@/db/query_utils';
import type { AuthorValue } from '@/lang/contracts/values';
import { UnexpectedError } from '@/u/shared/errors';
import { batches_of } from './gather';
import type { PlanKind } from './plan_kind';

interface Fold {
  ktype_id: string;
  /**
   * Also the result for an empty list: 0 for '+', false for 'or', true for 'and'.
   */
  start: AuthorValue;
  add(total: AuthorValue, item: AuthorValue): AuthorValue;
  /** No further item can change the result. */
  is_settled?(total: AuthorValue): boolean;
}
const folds = new Map<string, Fold>([
  ['+', { ktype_id: 'number', start: 0, add: (total, item) => total + item }],
  [
    'or',
    {
      ktype_id: 'boolean',
      start: false,
      add: (total, item) => total || item,
      is_settled: (total) => total === true,
    },
  ],
  ['and', { ktype_id: 'boolean', start: true, add: (total, item) => total && item }],
]);

function fold_of({ op }: QueryNode): Fold {
  const fold = folds.get(op);
  if (fold) return fold;
  throw new UnexpectedError(`unrecognized op ${op}`);
}

/** One answer made of the answers of several lists. */
export const Reduce: PlanKind = {
  is_single: true,
  adds_context: { sorted_above: true },
  get_ret_ktype: (plan) => fold_of(plan).ktype_id,
  fn(plan, from) {
    return ensure_single(plan, from, () => {
      const { start, add, is_settled } = fold_of(plan);
      let total = start;
      for (const batch of batches_of(this, plan.prev as QueryNode)) {
        for (const item of batch) {
          total = add(total, item);
          // With false, true, false under 'or', the second item settles it and the third is not
          // added.
          if (is_settled?.(total)) return [total];
        }
      }
      return [total];
    });
  },
};

/** The question asked of each input, and the answers put together. */
export const over_each = (
  { prevs = [] }: QueryNode,
  op: string,
  ask: (input: QueryNode) => QueryNode,
): QueryNode => ({
  t: 'Reduce',
  op,
  prev: { t: 'Concat', prevs: prevs.map((input) => ask(input)) },
});
