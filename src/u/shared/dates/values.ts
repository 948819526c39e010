import moment from 'moment-timezone';
import Lib from '@/lib';
import { read_date_text } from './read_text';

/** The date library, with its zones. */
export const require_date_library = () => moment;

/** In milliseconds. Clocks that differ by less may both be right: news from the server are on their way. */
const MOST_INACCURATE = 60_000;

/** The current time in milliseconds: the server's, where the clock of the device is wrong. */
export function timestamp(): number {
  const { server_time_offset = 0 } = globalThis;
  return Date.now() + (Math.abs(server_time_offset) > MOST_INACCURATE ? server_time_offset : 0);
}

/**
 * Reads a date, a number of milliseconds or a text. A text without an offset of its own is read in
 * the time zone. Null for whatever holds no date.
 */
export function mk_date(value: unknown, timezone?: string | null): Date | null {
  if (value instanceof Date) return valid_date(value);
  if (typeof value === 'number') return valid_date(new Date(value));
  if (typeof value !== 'string') return null;
  if (String(Number(value)) === value) return valid_date(new Date(Number(value)));
  const read = read_date_text(value);
  // Old mails and feeds name American zones, and years by two digits.
  if (!read) return valid_date(moment.utc(value, moment.RFC_2822).toDate());
  if (read.offset === undefined) return valid_date(in_zone(read.fields, timezone).toDate());
  return valid_date(moment.utc(read.fields).subtract(read.offset, 'minutes').toDate());
}

/** The same instant, seen in the time zone: the device's when none is given. */
export function to_zoned_date(
  date: Date | number | null | undefined,
  timezone?: string | null,
): moment.Moment {
  return in_zone(date ?? Number.NaN, timezone);
}

export function valid_date(date: Date): Date | null {
  return Number.isNaN(date.getTime()) ? null : date;
}

/**
 * Takes an instant, or the fields that a clock in the zone shows. The result speaks English: plugin
 * code may have set another language for all dates.
 */
export function in_zone(input: Date | number | number[], timezone?: string | null): moment.Moment {
  const zone = moment.tz.zone(timezone ?? '') ?? moment.tz.zone(Lib()?.current_timezone() ?? '');
  return (zone ? moment.tz(input, zone.name) : moment(input)).locale('en');
}
