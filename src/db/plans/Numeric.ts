import type { QueryNode } from '@/db/db';
import { numeric_operations } from '@/db/in_memory/numeric_operations';
import { ensure_single } from '@/db/query_utils';
import { UnexpectedError } from '@/u/shared/errors';
import type { PlanKind } from './plan_kind';

/** One number for a whole list: its sum, its average. An empty list has none. */
export const Numeric: PlanKind = {
  is_single: true,
  adds_context: { sorted_above: true },
  get_ret_ktype: () => 'number',
  fn(plan, from) {
    return ensure_single(plan, from, () => [numeric(plan.op, this.all(plan.prev as QueryNode))]);
  },
};

export function numeric(op: string, items: unknown[]): number | null {
  const operation = numeric_operations.get(op);
  if (!operation) throw new UnexpectedError(`unrecognized op: ${op}`);
  return operation(items);
}
