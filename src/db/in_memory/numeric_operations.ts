/*
 * Sums and the like, over the stored values of a list: on the phone and on the app's server. The
 * server runs this file in plain Node: it may import nothing.
 */
import type { ListFigure } from '../../constants/db.ts';

export type NumericOperation = (values: readonly unknown[]) => number | null;

/** Missing values don't count. */
const over_numbers =
  (operation: (numbers: number[]) => number | null): NumericOperation =>
  (values) =>
    values.length ? operation(values.filter((value) => value != null).map(Number)) : null;

/** Nothing comes of no numbers; a sum or a product does begin somewhere. */
const over_some = (operation: (numbers: number[]) => number) =>
  over_numbers((numbers) => (numbers.length ? operation(numbers) : null));

/** Digits that a number holds for certain. */
const DIGITS = 15;

/**
 * The sum as people write it: 20 less 19.99 is 0.01, and a thousand times 0.1 is 100. What binary
 * fractions add to that, and what additions lose, is left out.
 */
export function decimal_sum(numbers: readonly number[]): number {
  let sum = 0;
  let lost = 0;
  let size = 0;
  for (const number of numbers) {
    const next = sum + number;
    const is_larger = Math.abs(sum) >= Math.abs(number);
    lost += is_larger ? sum - next + number : number - next + sum;
    sum = next;
    size += Math.abs(number);
  }
  const exact = sum + lost;
  if (!Number.isFinite(exact)) return sum;
  if (Number.isInteger(exact)) return exact;
  const decimals = DIGITS - Math.floor(Math.log10(size)) - 1;
  // There is no 0 below 0.
  return decimals > 0 && decimals <= 100 ? Number(exact.toFixed(decimals)) + 0 : exact;
}

/** What a product is on paper: 4.35 times 100 is 435. Digits that don't end are all kept. */
export function as_on_paper(number: number): number {
  if (Number.isInteger(number)) return number;
  const digits = number.toPrecision(DIGITS);
  return /\d0(?:e|$)/.test(digits) ? Number(digits) : number;
}

const between = (low: number, value: number, high: number) => Math.min(Math.max(value, low), high);

/**
 * As on paper: 1.005 gives 1.01. Halves go up, also below zero. Negative decimals round to tens and
 * hundreds.
 */
export function round(value: number, decimals: number): number {
  const factor = 10 ** Math.trunc(between(-30, decimals, 30));
  return as_on_paper(Math.round(as_on_paper(between(-1e30, value, 1e30) * factor)) / factor);
}

/** 0.3 holds 0.1 three times. Where no short number is the answer, nothing is left out: three thirds are one. */
export function quotient(number: number, divisor: number): number {
  const exact = number / divisor;
  const short = as_on_paper(exact);
  return as_on_paper(short * divisor) === number ? short : exact;
}

/** By name. Each gives null for an empty list. */
export const numeric_operations: ReadonlyMap<string, NumericOperation> = new Map(
  Object.entries({
    sum: over_numbers(decimal_sum),
    product: over_numbers((numbers) => as_on_paper(numbers.reduce((a, b) => a * b, 1))),
    average: over_some((numbers) => quotient(decimal_sum(numbers), numbers.length)),
    median: over_some(median),
    min: over_some((numbers) => numbers.reduce((a, b) => Math.min(a, b))),
    max: over_some((numbers) => numbers.reduce((a, b) => Math.max(a, b))),
  } satisfies Record<ListFigure, NumericOperation>),
);

function median(numbers: number[]): number {
  numbers.sort((a, b) => a - b);
  const middle = Math.floor(numbers.length / 2);
  const upper = numbers[middle] as number;
  return numbers.length % 2 ? upper : decimal_sum([upper, numbers[middle - 1] as number]) / 2;
}
