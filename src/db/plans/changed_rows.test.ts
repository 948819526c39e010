/*
 * Checks `change_rows` against grouping everything again from scratch. The first test makes random
 * changes to a small set of jobs and compares the rows wherever `change_rows` calls them exact;
 * the second pins down one inexact case by hand. Both use a real `GroupByBucketer`, with `read`
 * taking fields straight from plain records.
 */
import { expect, test } from 'vitest';
import type { AuthorValue } from '@/lang/contracts/values';
import { make_dice } from '../../../test/dice';
import { group_rows, type Row } from '../in_memory/grouping';
import { type Change, change_rows } from './changed_rows';
import { GroupByBucketer } from './GroupByBucketer';
import type { Aggregation, Grouping } from './plan_kind';

const count: Aggregation = { fn: 'count' };
const figure = (fn: string): Aggregation => ({ fn, message: 'hours' });
const by_worker: Grouping = { message: 'worker' };
const by_price: Grouping = { message: 'price', fn: 'bucket', start: 10, interval: 10 };
const read = (item: AuthorValue, field: string) => item[field] ?? null;

// `exact` is the least share of rounds that must be exact; with 1, each round must be.
test.each<[string, Grouping[], Aggregation[], exact: number]>([
  ['a count for each value', [by_worker], [count], 1],
  ['sums beside a count', [by_worker], [figure('sum'), count], 1],
  ['buckets', [by_price], [count, figure('sum')], 1],
  ['buckets up to an end', [{ ...by_price, end: 40 }], [count, figure('sum')], 1],
  ['two groupings', [by_worker, { ...by_price, end: 30 }], [count, figure('sum')], 1],
  ['the least and the most', [by_worker], [count, figure('min'), figure('max')], 0.3],
  ['an average', [by_worker], [count, figure('average')], 0.1],
  ['a sum alone', [by_worker], [figure('sum')], 0.3],
])('rows follow each change as if they were made anew: %s', (_, groupings, aggregations, exact) => {
  const dice = make_dice(7);
  const bucketer = new GroupByBucketer('custom.job', groupings, aggregations, read);
  const jobs = new Map<number, AuthorValue>();
  const all_rows = (): Row[] => [...group_rows(jobs.values(), bucketer, aggregations)];
  let rows = all_rows();
  let exact_ones = 0;
  const rounds = 400;
  for (let round = 0; round < rounds; round++) {
    // Few ids, so rounds hit the same job again: it is added, replaced or removed, or was absent
    // already.
    const id = dice.below(12);
    const change: Change = { was: jobs.get(id) };
    if (dice.below(3)) {
      change.now = {
        worker: dice.one_of(['Ann', 'ann', 'Bob', 'Éva', null]),
        price: dice.one_of([null, 5, 12, 19.99, 25, 30, 41]),
        hours: dice.one_of([null, 0, 1.1, 2.2, 7]),
      };
      jobs.set(id, change.now);
    } else jobs.delete(id);
    const changed = change_rows(rows, true, bucketer, change);
    // The next round starts from the true rows, so an inexact answer does not carry over.
    rows = all_rows();
    if (!changed.is_exact) continue;
    exact_ones++;
    expect(changed.rows).toEqual(rows);
  }
  // Without this, calling every change inexact would pass.
  expect(exact_ones / rounds).toBeGreaterThanOrEqual(exact);
});

// The count goes from 2 to 3 and the sum from 6 to 15; the average stays 3, though 15 / 3 is 5.
test('what only the server can tell stays as it was, and the rest follows', () => {
  const aggregations = [count, figure('average'), figure('sum')];
  const bucketer = new GroupByBucketer('custom.job', [by_worker], aggregations, read);
  const rows = [{ grouping0: 'Ann', agg0: 2, agg1: 3, agg2: 6 }];
  expect(change_rows(rows, true, bucketer, { now: { worker: 'Ann', hours: 9 } })).toEqual({
    rows: [{ grouping0: 'Ann', agg0: 3, agg1: 3, agg2: 15 }],
    is_exact: false,
  });
});
