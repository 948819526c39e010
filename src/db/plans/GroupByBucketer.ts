import { BUCKET_GROUPINGS, CALENDAR_GROUPINGS } from '@/constants/db';
import { type Buckets, make_buckets } from '@/db/buckets';
import { numberify } from '@/db/search_constraint_defs';
import type { SearchConstraint } from '@/db/search_constraints';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import Lib from '@/lib';
import { UnexpectedError } from '@/u/shared/errors';
import type { Aggregation, Grouping } from './plan_kind';

const is_missing = (value: unknown) => value === null || value === undefined;

/** Puts the items of a grouped list into their buckets. */
export class GroupByBucketer {
  readonly aggregations: Aggregation[];
  readonly all_groupings: Grouping[];
  /** The last grouping, when it has a row for each bucket up to its end, also for empty ones. */
  readonly continuous_group: Grouping | null;
  /** All others. */
  readonly groupings: Grouping[];
  private readonly bucket_end: number | null;
  private readonly prev_value: KtypeObject;
  private readonly buckets = new Map<Grouping, Buckets>();
  /** Their first buckets. */
  private readonly starts = new Map<Grouping, number>();

  constructor(prev_ktype_id: string, groupings: Grouping[], aggregations: Aggregation[]) {
    const last_grouping = groupings.at(-1);
    if (!last_grouping) throw new UnexpectedError('A list can not be grouped without groupings');
    this.prev_value = ktypes.get(prev_ktype_id);
    this.all_groupings = groupings;
    this.aggregations = aggregations;
    for (const grouping of groupings) {
      if (!is_bucket_kind(grouping)) continue;
      const buckets = usable_buckets(grouping);
      this.buckets.set(grouping, buckets);
      this.starts.set(grouping, buckets.bucket_of(grouping.start as number));
    }
    const is_continuous = !is_missing(last_grouping.end) && is_bucket_kind(last_grouping);
    this.continuous_group = is_continuous ? last_grouping : null;
    this.groupings = is_continuous ? groupings.slice(0, -1) : groupings;
    this.bucket_end = is_continuous
      ? this.get_bucket_from_data(last_grouping, last_grouping.end)
      : null;
  }

  get_bucket_data(grouping: Grouping, item: AuthorValue): AuthorValue {
    const message = this.prev_value.get_message(grouping.message);
    return numberify(message.evaluate_without_cast(item));
  }
  get_bucket(grouping: Grouping, item: AuthorValue): AuthorValue {
    return this.get_bucket_from_data(grouping, this.get_bucket_data(grouping, item));
  }
  get_bucket_from_data(grouping: Grouping, data: AuthorValue): AuthorValue {
    const { fn, start } = grouping;
    if (!fn || fn === 'exact') return data;
    const buckets = this.buckets.get(grouping);
    if (!buckets) throw new UnexpectedError(`unrecognized fn ${fn}`);
    if (is_missing(data)) return null;
    const bucket = buckets.bucket_of(data);
    if (CALENDAR_GROUPINGS.includes(fn) && bucket < (this.get_start(grouping) as number)) {
      throw new UnexpectedError('assertion error: got data < start', { data, start, grouping });
    }
    return bucket;
  }
  next_bucket(grouping: Grouping, data: AuthorValue): AuthorValue {
    const buckets = this.buckets.get(grouping);
    if (buckets) return buckets.next_bucket(data);
    throw new UnexpectedError('cannot call next_bucket on an exact match', { grouping, data });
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
  get_buckets(item: AuthorValue): AuthorValue[] | null {
    const buckets: AuthorValue[] = [];
    for (const grouping of this.all_groupings) {
      const data = this.get_bucket_data(grouping, item);
      const start = this.get_start(grouping);
      if (start !== null && (is_missing(data) || data < start)) return null;
      const bucket = this.get_bucket_from_data(grouping, data);
      if (grouping === this.continuous_group && bucket > (this.bucket_end as number)) return null;
      buckets.push(bucket);
    }
    return buckets;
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
      const end = this.next_bucket(grouping, this.bucket_end);
      return [from_start, { key, constraint_type: 'less than', value: end }];
    });
  }
}

const is_bucket_kind = ({ fn }: Grouping) => !!fn && BUCKET_GROUPINGS.includes(fn);

/** A grouping that would never come to its end is refused before it begins. */
function usable_buckets(grouping: Grouping): Buckets {
  const { fn, start, interval, timezone_string } = grouping;
  const smallest = CALENDAR_GROUPINGS.includes(fn as string) ? 1 : Number.MIN_VALUE;
  if (!Number.isFinite(start) || !Number.isFinite(interval) || Number(interval) < smallest) {
    throw new UnexpectedError(`A list can not be grouped by ${fn} of ${grouping.message}`, {
      grouping,
    });
  }
  return make_buckets({
    fn: fn as string,
    start: start as number,
    interval: interval as number,
    timezone_string: timezone_string === 'browser' ? Lib()?.current_timezone() : timezone_string,
  });
}
