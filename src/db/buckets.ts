/*
 * Into which bucket a grouped value falls: on the phone and on the app's server. The server runs this
 * file in plain Node: it may import packages alone.
 */
import moment from 'moment-timezone';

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

const DAY = 24 * 60 * 60 * 1000;

interface LocalDay {
  begins: number;
  /** Days or months since 1970. */
  count: number;
}

function calendar_buckets(
  unit: 'day' | 'month',
  start: number,
  interval: number,
  time_zone: string | null | undefined,
): Buckets {
  const zone = time_zone ? moment.tz.zone(time_zone) : null;
  const in_zone = (time: number | [number, number, number]) =>
    zone ? moment.tz(time as number, zone.name) : moment(time);
  const count_of = (day: moment.Moment) =>
    unit === 'month'
      ? (day.year() - 1970) * 12 + day.month()
      : Math.round(Date.UTC(day.year(), day.month(), day.date()) / DAY);

  // Looking a date up in a time zone is slow, so it is done once a day and not once a value.
  const days = new Map<number, LocalDay[]>();
  /** The days that clocks of the zone show during a day of universal time, the last one first. */
  function local_days(utc_day: number): LocalDay[] {
    const known = days.get(utc_day);
    if (known) return known;
    const found: LocalDay[] = [];
    let day = in_zone(utc_day * DAY).startOf('day');
    while (day.valueOf() < (utc_day + 1) * DAY) {
      found.unshift({ begins: day.valueOf(), count: count_of(day) });
      day = day.clone().add(1, 'day').startOf('day');
    }
    days.set(utc_day, found);
    return found;
  }
  const find_count = (time: number) =>
    local_days(Math.floor(time / DAY)).find(({ begins }) => begins <= time)?.count ?? Number.NaN;

  const bounds = new Map<number, number>();
  function bound(count: number): number {
    let time = bounds.get(count);
    if (time === undefined) {
      const date = unit === 'month' ? new Date(Date.UTC(1970, count, 1)) : new Date(count * DAY);
      const fields = [date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate()] as const;
      // Where clocks skip midnight the day begins later.
      time = in_zone([...fields])
        .startOf('day')
        .valueOf();
      bounds.set(count, time);
    }
    return time;
  }

  const step = Math.max(1, Math.floor(interval));
  const first = find_count(start);
  return {
    bucket_of: (value) => bound(first + Math.floor((find_count(value) - first) / step) * step),
    next_bucket: (bucket) => bound(find_count(bucket) + step),
  };
}
