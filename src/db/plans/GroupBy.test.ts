/*
 * Checks grouping at two levels: whole plans run on an in-memory database, and a bucketer asked
 * directly for buckets, constraints and errors. For the first, `group` stores sales as things,
 * runs a GroupBy plan over their ids and gives the rows as plain arrays, groupings before
 * aggregates. The bucketer tests store nothing, but they need the thing type and the world that
 * are set up once at the start.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { ALL_MAX } from '@/constants/db';
import { add_thing_types, MemoryDB } from '../../../test/memory_db';
import { open_world } from '../../../test/world';
import { GroupByBucketer } from './GroupByBucketer';
import type { Aggregation, Grouping } from './plan_kind';

const SALE = 'custom.sale';
const PARIS = 'Europe/Paris';
let db: MemoryDB;

beforeAll(() => {
  add_thing_types({ sale: { city: 'text', price: 'number', day: 'date' } });
  // `db` is read at each call, so the world opened once still finds the database that every test
  // makes anew.
  open_world({ lib: { db_instance: () => db, current_timezone: () => PARIS } });
});
beforeEach(() => {
  db = new MemoryDB();
});

type Sale = [city: string | null, price: number | null, day?: number];
const count: Aggregation = { fn: 'count' };

function group(sales: Sale[], groupings: Grouping[], aggregations = [count]): unknown[][] {
  const things = sales.map(([city, price, day]) => ({ city, price, day }));
  db.add(SALE, Object.fromEntries(things.entries()));
  // The ids are positions as text, matching the keys that `fromEntries` makes of the indexes.
  const prev = { t: 'Static', ktype_id: SALE, data: things.map((_, id) => String(id)) };
  const plan = { t: 'GroupBy', groupings, aggregations, metadata: {}, prev };
  // Rows are compared by place, so the expected values depend on the order of the fields in a row.
  return db.execute_get_children(plan, 0, ALL_MAX).map((row) => Object.values(row));
}

const by_price = (more: Partial<Grouping>): Grouping => ({
  message: 'price',
  fn: 'bucket',
  start: 0,
  interval: 10,
  ...more,
});

test('each value has one row, however it is typed', () => {
  const sales: Sale[] = [
    ['Orléans', 5],
    ['Orle\u0301ans', 1],
    ['Orléans', 7],
    ['Caen', null],
    ['Caen', 4],
  ];
  // Caen counts 2 sales but sums to 4, as a null price adds nothing to the sum.
  expect(group(sales, [{ message: 'city' }], [count, { fn: 'sum', message: 'price' }])).toEqual([
    ['Caen', 2, 4],
    ['Orle\u0301ans', 1, 1],
    ['Orléans', 2, 12],
  ]);
  // Grouped by plain value, null is a group of its own and stands last.
  expect(group(sales, [{ message: 'price' }]).at(-1)).toEqual([null, 1]);
});

test('numbers fall into buckets; with an end every bucket has its row', () => {
  const sales: Sale[] = [
    ['Caen', 25],
    ['Caen', 5],
    ['Rome', 30],
    ['Rome', null],
    ['Rome', 40],
  ];
  // Without an end, only buckets with items appear: 25 falls into 20, nothing falls into 10, and
  // the null price gets no row.
  expect(group(sales, [by_price({})])).toEqual([
    [0, 1],
    [20, 1],
    [30, 1],
    [40, 1],
  ]);
  // The end names the last bucket, which still takes in 30, while the sale at 40 is left out.
  const to_30 = by_price({ end: 30 });
  expect(group(sales, [to_30])).toEqual([
    [0, 1],
    [10, 0],
    [20, 1],
    [30, 1],
  ]);
  expect(group([], [to_30])).toEqual([
    [0, 0],
    [10, 0],
    [20, 0],
    [30, 0],
  ]);
  // The full range is repeated for each city: Rome has three empty rows, though 30 is its only
  // price in range.
  expect(group(sales, [{ message: 'city' }, to_30])).toEqual([
    ['Caen', 0, 1],
    ['Caen', 10, 0],
    ['Caen', 20, 1],
    ['Caen', 30, 0],
    ['Rome', 0, 0],
    ['Rome', 10, 0],
    ['Rome', 20, 0],
    ['Rome', 30, 1],
  ]);
});

const bucketer = (...groupings: Grouping[]) => new GroupByBucketer(SALE, groupings, [count]);
const at = (text: string) => new Date(text).getTime();

// Buckets are counted from the start: 760 is 755 past 5, which holds three whole steps of 250, so
// 5 + 750 = 755. With steps of 0.1, a plain 0.3 / 0.1 gives 2.9999999999999996 and would round
// down to the bucket 0.2. Calendar steps begin at the start of their unit: three months from
// mid-February lead to 1 May, and two-day steps from 27 March to the 29th and 31st, at local
// midnight although the clocks change in between.
test.each<[Partial<Grouping>, unknown, unknown]>([
  [{}, 25, 20],
  [{}, 30, 30],
  [{}, null, null],
  [{ interval: 0.1 }, 0.35, 0.3],
  [{ interval: 0.1 }, 0.3, 0.3],
  [{ interval: 0.01 }, 19.99, 19.99],
  [{ start: 5, interval: 250 }, 760, 755],
  [
    { fn: 'month', interval: 3, start: at('2026-02-14T12:00+01:00'), timezone_string: PARIS },
    at('2026-05-10T12:00+02:00'),
    at('2026-05-01T00:00+02:00'),
  ],
  [
    { fn: 'day', interval: 2, start: at('2026-03-27T12:00+01:00'), timezone_string: 'browser' },
    at('2026-03-31T23:59+02:00'),
    at('2026-03-31T00:00+02:00'),
  ],
  [
    // Here clocks skip midnight in spring.
    {
      fn: 'day',
      interval: 1,
      start: at('2026-04-20T12:00+02:00'),
      timezone_string: 'Africa/Cairo',
    },
    at('2026-04-24T12:00+03:00'),
    at('2026-04-24T01:00+03:00'),
  ],
])('by %j %j falls into %j', (grouping, value, bucket) => {
  const whole = by_price(grouping);
  expect(bucketer(whole).get_bucket_from_data(whole, value)).toBe(bucket);
});

test('the bucket after the last one is found by its name in a calendar too', () => {
  const days = by_price({
    fn: 'day',
    interval: 1,
    start: at('2026-03-28T00:00+01:00'),
    timezone_string: PARIS,
  });
  // 29 March has 23 hours in Paris, so the next midnight is 22:00 UTC; adding 24 hours would land
  // on 23:00.
  const next = bucketer(days).next_bucket(days, at('2026-03-29T00:00+01:00'));
  expect(new Date(next).toISOString()).toBe('2026-03-29T22:00:00.000Z');
  // In floating point 0.2 + 0.1 is 0.30000000000000004, which would not match the bucket named
  // 0.3.
  const tenths = by_price({ interval: 0.1 });
  expect(bucketer(tenths).next_bucket(tenths, 0.2)).toBe(0.3);
});

test('a search of the server is kept to the grouped range', () => {
  const key = 'price';
  // The last bucket starts at 30 and is 10 wide, so the limit is 40, itself excluded. The start is
  // included, which takes two constraints joined by `or`.
  expect(bucketer(by_price({ end: 30 })).get_grouping_constraints()).toEqual([
    {
      constraint_type: 'or',
      opts: [
        { key, constraint_type: 'greater than', value: 0 },
        { key, constraint_type: 'equals', value: 0 },
      ],
    },
    { key, constraint_type: 'less than', value: 40 },
  ]);
});

// The constructor itself refuses these, before an item is read: no groupings, a missing start, a
// step of zero, half a day as a step, and an end before the start.
test.each<[Grouping[], string]>([
  [[], 'without groupings'],
  [[by_price({ start: null })], 'can not be grouped by bucket of price'],
  [[by_price({ interval: 0 })], 'can not be grouped by bucket of price'],
  [[by_price({ fn: 'day', interval: 0.5 })], 'can not be grouped by day of price'],
  [
    [by_price({ fn: 'day', interval: 1, start: at('2026-01-02'), end: at('2025-12-31') })],
    'got data < start',
  ],
])('%j can not group', (groupings, message) => {
  expect(() => bucketer(...groupings)).toThrow(message);
});

test('a list of billions of groups ends in an error, and not in a wait', () => {
  // 30 / 1e-9 makes 30 billion buckets, and with an end each would need its row, even for this
  // single sale.
  expect(() => group([['Caen', 5]], [by_price({ interval: 1e-9, end: 30 })])).toThrow('more than');
});
