import type { Moment } from 'moment-timezone';
import moment from 'moment-timezone';
import { to_zoned_date } from './values';

/** By position. Those that an author has put into his settings come as a record. */
type Names = string[] | Record<number, string>;

/** The day and month names of the app's language, beginning with Sunday and January. */
export interface DateNames {
  dayNames: Names;
  monthNames: Names;
}

type Writer = (at: Moment, names?: DateNames | null) => string;

const library_text =
  (token: string): Writer =>
  (at) =>
    at.format(token);

/** Translators also write a space after the comma between two names. */
const name_of = (names: Names | undefined, index: number) => names?.[index]?.trim();

const has_capitals = (text: string) => text.toLowerCase() !== text.toUpperCase();

/**
 * As many letters as tell the name from the others: French June and July both begin with "jui".
 * Arabic, Hebrew, Thai and the like, which have no capitals, don't cut names.
 */
function short_name_of(names: Names | undefined, index: number): string | undefined {
  const name = name_of(names, index);
  if (!name || !has_capitals(name)) return name;
  const others = Object.values(names ?? []).filter((_, at) => at !== index);
  let length = 3;
  while (length < name.length) {
    const start = name.slice(0, length);
    if (!others.some((other) => other.trim().startsWith(start))) break;
    length++;
  }
  return name.slice(0, length);
}

/** Small m is the month, capital M the minute. */
const writers: ReadonlyMap<string, Writer> = new Map([
  ['d', library_text('D')],
  ['dd', library_text('DD')],
  ['ddd', (at, names) => short_name_of(names?.dayNames, at.day()) ?? at.format('ddd')],
  ['dddd', (at, names) => name_of(names?.dayNames, at.day()) ?? at.format('dddd')],
  ['m', library_text('M')],
  ['mm', library_text('MM')],
  ['mmm', (at, names) => short_name_of(names?.monthNames, at.month()) ?? at.format('MMM')],
  ['mmmm', (at, names) => name_of(names?.monthNames, at.month()) ?? at.format('MMMM')],
  ['yy', library_text('YY')],
  ['yyyy', library_text('YYYY')],
  ['h', library_text('h')],
  ['hh', library_text('hh')],
  ['H', library_text('H')],
  ['HH', library_text('HH')],
  ['M', library_text('m')],
  ['MM', library_text('mm')],
  ['s', library_text('s')],
  ['ss', library_text('ss')],
  ['L', library_text('SS')],
  ['t', (at) => at.format('a').slice(0, 1)],
  ['tt', library_text('a')],
  ['T', (at) => at.format('A').slice(0, 1)],
  ['TT', library_text('A')],
  ['S', (at) => at.format('Do').slice(-2)],
]);

/** An apostrophe in front of a letter shortens something: "mmm 'yy". */
const tokens = /"[^"]*"|'[^']*'(?!\w)|d{1,4}|m{1,4}|yyyy|yy|([hHMstT])\1?|[SL]/g;
const write_token = (token: string, at: Moment, names?: DateNames | null): string =>
  /^["']/.test(token) ? token.slice(1, -1) : (writers.get(token)?.(at, names) ?? token);

/**
 * Writes the date as the mask says, in the time zone; a character that is no token stands for
 * itself, and so does what stands in quotes: "d 'de' mmmm". No date gives the empty text.
 */
export function format_date(
  date: Date | number | null | undefined,
  mask?: string | null,
  names?: DateNames | null,
  timezone?: string | null,
): string {
  const at = to_zoned_date(date, timezone);
  if (!at.isValid()) return '';
  return (mask || 'm/dd/yy').replace(tokens, (token) => write_token(token, at, names));
}

/** The interval in the unit, with its fraction. */
export function format_date_interval(
  milliseconds: number,
  unit: 'days' | 'hours' | 'minutes' | 'seconds',
): number {
  return moment.duration(milliseconds).as(unit);
}

/** Writes an interval by its units from days down: "2 days, 1 hour". */
export function print_date_interval(milliseconds: number | null | undefined): string {
  if (milliseconds == null || !Number.isFinite(milliseconds)) return '';
  const size = moment.duration(Math.abs(milliseconds));
  const parts: Array<[count: number, unit: string]> = [
    [Math.floor(size.asDays()), 'day'],
    [size.hours(), 'hour'],
    [size.minutes(), 'minute'],
    [(size.seconds() * 1000 + size.milliseconds()) / 1000, 'second'],
  ];
  const text = parts
    .filter(([count]) => count !== 0)
    .map(([count, unit]) => `${count} ${unit}${count === 1 ? '' : 's'}`)
    .join(', ');
  return text ? (milliseconds < 0 ? `-${text}` : text) : '0 seconds';
}
