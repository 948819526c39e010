/*
 * Sums and the like, over the stored values of a list: on the phone and on the app's server. The
 * server runs this file in plain Node: it may import nothing.
 */
import type { ListFigure } from '../constants/db.ts';

export type NumericOperation = (values: readonly unknown[]) => number | null;

/** Missing values don't count. */
const over_numbers =
  (operation: (numbers: number[]) => number | null): NumericOperation =>
  (values) =>
    values.length ? operation(values.filter((value) => value != null).map(Number)) : null;

/** Nothing comes of no numbers; a sum or a product does begin somewhere. */
const over_some = (operation: (numbers: number[]) => number) =>
  over_numbers((numbers) => (numbers.length ? operation(numbers) : null));

const add = (a: number, b: number) => a + b;

/** By name. Each gives null for an empty list. */
export const numeric_operations: ReadonlyMap<string, NumericOperation> = new Map(
  Object.entries({
    sum: over_numbers((numbers) => numbers.reduce(add, 0)),
    product: over_numbers((numbers) => numbers.reduce((a, b) => a * b, 1)),
    average: over_some((numbers) => numbers.reduce(add) / numbers.length),
    median: over_some(median),
    min: over_some((numbers) => numbers.reduce((a, b) => Math.min(a, b))),
    max: over_some((numbers) => numbers.reduce((a, b) => Math.max(a, b))),
  } satisfies Record<ListFigure, NumericOperation>),
);

function median(numbers: number[]): number {
  numbers.sort((a, b) => a - b);
  const middle = Math.floor(numbers.length / 2);
  const upper = numbers[middle] as number;
  return numbers.length % 2 ? upper : (upper + (numbers[middle - 1] as number)) / 2;
}
