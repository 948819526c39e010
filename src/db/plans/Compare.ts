/*
 * Takes the first item of its input as a number and tests it against `n` with the operator that
 * `op` names, giving a single boolean.
 */
import type { QueryNode } from '@/db/db';
import { ensure_single } from '@/db/query_utils';
import { UnexpectedError } from '@/u/shared/errors';
import type { PlanKind } from './plan_kind';

const operations = new Map<string, (value: number, n: number) => boolean>([
  ['>', (value, n) => value > n],
  ['<', (value, n) => value < n],
  ['>=', (value, n) => value >= n],
  ['<=', (value, n) => value <= n],
  ['===', (value, n) => value === n],
  ['!==', (value, n) => value !== n],
]);

/** How a count compares with a number. */
export const Compare: PlanKind = {
  is_single: true,
  get_ret_ktype: () => 'sys.bool',
  fn(plan, from) {
    return ensure_single(plan, from, () => {
      // An operator outside the map throws before the input is read.
      const compare = operations.get(plan.op);
      if (!compare) throw new UnexpectedError('unrecognized op', { plan });
      // One item is enough, since the input is a count: 7 with `>` and an `n` of 5 gives [true].
      return [compare(this.iterate(plan.prev as QueryNode)(1)?.[0], plan.n)];
    });
  },
};
