/*
 * The rows of a grouped list: on the phone and on the app's server. The server runs this file in
 * plain Node: it may import nothing but its neighbours.
 */

import type { Aggregation, Grouping } from '../plans/plan_kind.ts';
import type { SearchConstraint } from '../search_constraints.ts';
import { type Buckets, make_buckets } from './buckets.ts';
import { numeric_operations } from './numeric_operations.ts';
import { compare_keys, type SortKey, sort_key } from './value_order.ts';

interface Options<Item> {
  /** The stored value that the item has in the field. */
  read: (item: Item, field: string) => unknown;
  /** Makes the error for a list that can't be grouped. */
  error: (message: string, data: object) => Error;
  /** The time zone called "browser". */
  own_timezone?: () => string | undefined;
}

const is_missing = (value: unknown) => value == null;
const is_calendar = ({ fn }: Grouping) => fn === 'day' || fn === 'month';
const has_buckets = (grouping: Grouping) => grouping.fn === 'bucket' || is_calendar(grouping);

/** Puts the items of a grouped list into their buckets. */
export class Bucketer<Item> {
  readonly all_groupings: Grouping[];
  /** The last grouping, when it has a row for each bucket up to its end, also for empty ones. */
  readonly continuous_group: Grouping | null;
  /** All others. */
  readonly groupings: Grouping[];
  readonly options: Options<Item>;
  private readonly bucket_end: number | null;
  private readonly buckets = new Map<Grouping, Buckets>();
  /** Their first buckets. */
  private readonly starts = new Map<Grouping, number>();

  constructor(groupings: Grouping[], options: Options<Item>) {
    this.all_groupings = groupings;
    this.options = options;
    const last_grouping = groupings.at(-1);
    if (!last_grouping) {
      throw options.error('A list can not be grouped without groupings', { groupings });
    }
    for (const grouping of groupings.filter(has_buckets)) {
      const buckets = this.usable_buckets(grouping);
      this.buckets.set(grouping, buckets);
      this.starts.set(grouping, buckets.bucket_of(grouping.start as number));
    }
    const is_continuous = !is_missing(last_grouping.end) && has_buckets(last_grouping);
    this.continuous_group = is_continuous ? last_grouping : null;
    this.groupings = is_continuous ? groupings.slice(0, -1) : groupings;
    this.bucket_end = is_continuous
      ? (this.get_bucket_from_data(last_grouping, last_grouping.end) as number)
      : null;
  }

  /** A grouping that would never come to its end is refused before it begins. */
  private usable_buckets(grouping: Grouping): Buckets {
    const { fn, message, start, interval, timezone_string } = grouping;
    const smallest = is_calendar(grouping) ? 1 : Number.MIN_VALUE;
    if (!Number.isFinite(start) || !Number.isFinite(interval) || Number(interval) < smallest) {
      const problem = `A list can not be grouped by ${fn} of ${message}`;
      throw this.options.error(problem, { grouping });
    }
    return make_buckets({
      fn: fn as string,
      start: start as number,
      interval: interval as number,
      timezone_string:
        timezone_string === 'browser' ? this.options.own_timezone?.() : timezone_string,
    });
  }

  get_bucket_data({ message }: Grouping, item: Item): unknown {
    return this.options.read(item, message);
  }
  get_bucket(grouping: Grouping, item: Item): unknown {
    return this.get_bucket_from_data(grouping, this.get_bucket_data(grouping, item));
  }
  get_bucket_from_data(grouping: Grouping, data: unknown): unknown {
    const { fn, start } = grouping;
    if (!fn || fn === 'exact') return data;
    const buckets = this.buckets.get(grouping);
    if (!buckets) throw this.options.error(`unrecognized fn ${fn}`, { grouping });
    if (is_missing(data)) return null;
    const bucket = buckets.bucket_of(data as number);
    if (is_calendar(grouping) && bucket < (this.get_start(grouping) as number)) {
      throw this.options.error('assertion error: got data < start', { data, start, grouping });
    }
    return bucket;
  }
  next_bucket(grouping: Grouping, data: number): number {
    const buckets = this.buckets.get(grouping);
    if (buckets) return buckets.next_bucket(data);
    const problem = 'cannot call next_bucket on an exact match';
    throw this.options.error(problem, { grouping, data });
  }
  /** The first bucket; null for exact values. */
  get_start(grouping: Grouping): number | null {
    return this.starts.get(grouping) ?? null;
  }
  get_continuous_start(): number | null {
    return this.continuous_group && this.get_start(this.continuous_group);
  }
  get_continuous_end(): number | null {
    return this.bucket_end;
  }

  /** The item's bucket for each grouping, or null when it lies outside of the grouped range. */
  get_buckets(item: Item): unknown[] | null {
    const buckets: unknown[] = [];
    for (const grouping of this.all_groupings) {
      const data = this.get_bucket_data(grouping, item);
      const start = this.get_start(grouping);
      if (start !== null && (is_missing(data) || (data as number) < start)) return null;
      const bucket = this.get_bucket_from_data(grouping, data);
      const is_continuous = grouping === this.continuous_group;
      if (is_continuous && (bucket as number) > (this.bucket_end as number)) return null;
      buckets.push(bucket ?? null);
    }
    return buckets;
  }
  is_in_range(item: Item): boolean {
    return !!this.get_buckets(item);
  }

  /** Orders items by their buckets, from the grouping `level` on. */
  build_grouping_sorter(level = 0): (a: Item, b: Item) => number {
    const groupings = this.all_groupings.slice(level);
    const buckets = (item: Item) => groupings.map((grouping) => this.get_bucket(grouping, item));
    return (a, b) => compare_buckets(buckets(a), buckets(b));
  }

  /** Keeps a search of the server to the grouped range. */
  get_grouping_constraints(): SearchConstraint[] {
    return this.all_groupings.flatMap((grouping) => {
      const value = this.get_start(grouping);
      if (value === null) return [];
      const key = grouping.message;
      const from_start: SearchConstraint = {
        constraint_type: 'or',
        opts: [
          { key, constraint_type: 'greater than', value },
          { key, constraint_type: 'equals', value },
        ],
      };
      if (grouping !== this.continuous_group) return [from_start];
      const end = this.next_bucket(grouping, this.bucket_end as number);
      return [from_start, { key, constraint_type: 'less than', value: end }];
    });
  }
}

/** Buckets that stand together, ready to be compared. */
interface Place {
  keys: SortKey[];
  texts: string[];
}

const place_of = (buckets: unknown[]): Place => ({
  keys: buckets.map(sort_key),
  texts: buckets.map(text_of),
});
const text_of = (bucket: unknown): string =>
  typeof bucket === 'number' ? String(bucket) : JSON.stringify(bucket ?? null);

/** Texts may differ and yet be equal in a dictionary: é can be typed in two ways. */
function compare_places(a: Place, b: Place): number {
  for (let index = 0; index < a.texts.length; index++) {
    const [text, other] = [a.texts[index] as string, b.texts[index] as string];
    if (text === other) continue;
    const order = compare_keys(a.keys[index] as SortKey, b.keys[index] as SortKey);
    return order || (text > other ? 1 : -1);
  }
  return 0;
}
/** 0 for those of one group. */
export const compare_buckets = (a: unknown[], b: unknown[]): number =>
  compare_places(place_of(a), place_of(b));

/** "grouping0" and so on hold the buckets, "agg0" and so on the aggregates. */
export type Row = Record<string, unknown>;

/** Those of the first groupings. */
export const buckets_of = (row: Row, count: number): unknown[] =>
  Array.from({ length: count }, (_, index) => row[`grouping${index}`]);

/** What follows the row with these buckets, whether it is still there or not; all without one. */
export function rows_after(rows: Iterable<Row>, last?: unknown[] | null): Row[] {
  if (!last) return [...rows];
  return [...rows].filter((row) => compare_buckets(buckets_of(row, last.length), last) > 0);
}

interface Group<Item> extends Place {
  /** Those of the groupings that aren't continuous. */
  buckets: unknown[];
  /** By continuous bucket; all under null without one. */
  members: Map<number | null, Item[]>;
}

/** More rows than that no list shows; groups of a tiny width would have billions. */
const MOST_ROWS = 100_000;

/** In the order of their buckets. */
export function* group_rows<Item>(
  items: Iterable<Item>,
  bucketer: Bucketer<Item>,
  aggregations: Aggregation[],
): Generator<Row> {
  const { continuous_group, options } = bucketer;
  const end = bucketer.get_continuous_end();
  let count = 0;
  // Names that are put together anew for each row take most of its time.
  const bucket_names = bucketer.all_groupings.map((_, index) => `grouping${index}`);
  const aggregate_names = aggregations.map((_, index) => `agg${index}`);
  for (const { buckets, members } of find_groups(items, bucketer)) {
    let continuous = bucketer.get_continuous_start();
    do {
      const of_group = members.get(continuous) ?? [];
      const values = continuous_group ? [...buckets, continuous] : buckets;
      const row: Row = {};
      for (const [index, name] of bucket_names.entries()) row[name] = values[index];
      for (const [index, name] of aggregate_names.entries()) {
        row[name] = aggregate(aggregations[index] as Aggregation, of_group, bucketer);
      }
      if (++count > MOST_ROWS) {
        throw options.error(`The list has more than ${MOST_ROWS} groups`, {});
      }
      yield row;
      if (continuous_group) continuous = bucketer.next_bucket(continuous_group, Number(continuous));
    } while (continuous_group && Number(continuous) <= Number(end));
  }
}

function find_groups<Item>(items: Iterable<Item>, bucketer: Bucketer<Item>): Group<Item>[] {
  const { continuous_group, groupings } = bucketer;
  const groups = new Map<string, Group<Item>>();
  for (const item of items) {
    const buckets = bucketer.get_buckets(item);
    if (!buckets) continue;
    const continuous = continuous_group ? (buckets.pop() as number) : null;
    const key = buckets.map(text_of).join();
    let group = groups.get(key);
    if (!group) {
      group = { buckets, members: new Map(), ...place_of(buckets) };
      groups.set(key, group);
    }
    const members = group.members.get(continuous);
    if (members) members.push(item);
    else group.members.set(continuous, [item]);
  }
  // An empty list, too, has a row for each bucket when nothing else is grouped by.
  if (!groups.size && !groupings.length) {
    return [{ buckets: [], members: new Map(), ...place_of([]) }];
  }
  return [...groups.values()].sort(compare_places);
}

function aggregate<Item>(
  { fn, message }: Aggregation,
  items: Item[],
  { options }: Bucketer<Item>,
): number | null {
  if (!message) return items.length;
  const operation = numeric_operations.get(fn);
  if (!operation) throw options.error(`unrecognized op: ${fn}`, {});
  return operation(items.map((item) => options.read(item, message)));
}
