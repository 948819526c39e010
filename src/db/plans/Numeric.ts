import type { QueryNode } from '@/db/db';
import { ensure_single } from '@/db/query_utils';
import { UnexpectedError } from '@/u/shared/errors';
import type { PlanKind } from './plan_kind';

const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0);

/** Of the values that are present. */
const operations = new Map<string, (numbers: number[]) => number | null>([
  ['sum', sum],
  ['product', (numbers) => numbers.reduce((total, number) => total * number, 1)],
  ['average', (numbers) => (numbers.length ? sum(numbers) / numbers.length : null)],
  ['median', median],
  ['min', (numbers) => extreme(numbers, Math.min)],
  ['max', (numbers) => extreme(numbers, Math.max)],
]);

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
  const operation = operations.get(op);
  if (!operation) throw new UnexpectedError(`unrecognized op: ${op}`);
  const numbers = items.filter((item) => item !== null && item !== undefined) as number[];
  return items.length ? operation(numbers) : null;
}

function median(numbers: number[]): number | null {
  if (!numbers.length) return null;
  const sorted = [...numbers].sort((a, b) => a - b);
  const middle = sorted.length / 2;
  const above = sorted[Math.floor(middle)] as number;
  return Number.isInteger(middle) ? ((sorted[middle - 1] as number) + above) / 2 : above;
}

const extreme = (numbers: number[], choose: (a: number, b: number) => number) =>
  numbers.length ? numbers.reduce((a, b) => choose(a, b)) : null;
