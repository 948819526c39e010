/*
 * Into which bucket a grouped value falls: on the phone and on the app's server. The server runs this
 * file in plain Node: it may import nothing but packages and others of that kind.
 */
import moment from 'moment-timezone';
import { DAY_MS, MINUTE_MS } from '../../constants/time.ts';

/** How a number or a date is put into a bucket, which is known by its lower bound. */
export interface Bucketing {
  /** "bucket", "day" or "month". */
  fn: string;
  /** In a range that holds it buckets begin: with it, or with the start of its day or month. */
  start: number;
  /** The width of a bucket: a number, or a count of days or months. */
  interval: number;
  /** The name of a time zone; the device's own when absent. */
  timezone_string?: string | null;
}

export interface Buckets {
  /** Values below `start` have buckets too. */
  bucket_of(value: number): number;
  next_bucket(bucket: number): number;
}

export function make_buckets({ fn, start, interval, timezone_string }: Bucketing): Buckets {
  if (fn === 'bucket') return number_buckets(start, interval);
  return calendar_buckets(fn === 'month' ? 'month' : 'day', start, interval, timezone_string);
}

/** Rounded, so that a bucket reached by adding intervals is the very same number. */
function number_buckets(start: number, interval: number): Buckets {
  const places = Math.min(100, Math.max(0, Math.trunc(5 - Math.log10(interval))));
  const rounded = (bound: number) => Number(bound.toFixed(places));
  const bound = (index: number) => rounded(start + index * interval);
  return {
    bucket_of(value) {
      const index = Math.floor((value - start) / interval);
      // Division may miss a value on a boundary by a hair: 0.3 / 0.1 is less than 3.
      return bound(index + 1) <= value ? bound(index + 1) : bound(index);
    },
    next_bucket: (bucket) => rounded(bucket + interval),
  };
}

/** In minutes behind universal time: at an instant, and when clocks of the zone show a time. */
type Zone = Pick<moment.MomentZone, 'utcOffset' | 'parse'>;

const zone_of_device: Zone = {
  utcOffset: (time) => new Date(time).getTimezoneOffset(),
  parse(clock) {
    const shown = new Date(clock);
    return new Date(
      shown.getUTCFullYear(),
      shown.getUTCMonth(),
      shown.getUTCDate(),
    ).getTimezoneOffset();
  },
};

/** Days and months are counted from the start of 1970. */
const calendar = {
  day: {
    count: (clock: number) => Math.floor(clock / DAY_MS),
    begins: (count: number) => count * DAY_MS,
  },
  month: {
    count(clock: number) {
      const shown = new Date(clock);
      return (shown.getUTCFullYear() - 1970) * 12 + shown.getUTCMonth();
    },
    begins: (count: number) => Date.UTC(1970, count, 1),
  },
};

/** Dates are read by the zone's offsets alone: making a date of the library for each is slow. */
function calendar_buckets(
  unit: 'day' | 'month',
  start: number,
  interval: number,
  timezone: string | null | undefined,
): Buckets {
  const zone: Zone = (timezone && moment.tz.zone(timezone)) || zone_of_device;
  const { count, begins } = calendar[unit];
  const count_at = (time: number) => count(time - zone.utcOffset(time) * MINUTE_MS);
  // Where clocks skip midnight, the day begins later.
  const bound = (of: number) => begins(of) + zone.parse(begins(of)) * MINUTE_MS;

  const step = Math.max(1, Math.floor(interval));
  const first = count_at(start);
  return {
    bucket_of: (value) => bound(first + Math.floor((count_at(value) - first) / step) * step),
    next_bucket: (bucket) => bound(count_at(bucket) + step),
  };
}
