import type { Moment } from 'moment-timezone';
import type { EvalContext } from '@/lang/contracts/context';
import type { AuthorValue } from '@/lang/contracts/values';
import Lib from '@/lib';
import { to_num } from '@/u/shared/k_string/numbers';
import { in_zone, mk_date, valid_date } from './values';

type DateOperator<Result> = (
  date: AuthorValue,
  argument?: AuthorValue,
  properties?: Record<string, AuthorValue>,
  raw?: AuthorValue,
  context?: EvalContext,
) => Result;

/** Works on the date as the device's calendar and clock show it. Without a number it stays. */
function move(by: (at: Moment, amount: number) => Moment): DateOperator<Date | null> {
  return (value, argument) => {
    const date = mk_date(value);
    if (!date) return null;
    const amount = to_num(argument);
    return amount === null ? new Date(date) : valid_date(by(in_zone(date), amount).toDate());
  };
}

const set = (unit: 'second' | 'minute' | 'hour' | 'date' | 'year') =>
  move((at, amount) => at.set(unit, Math.trunc(amount)));

const change_time: DateOperator<Date | null> = (value, argument) => {
  const date = mk_date(value);
  const time = mk_date(argument);
  if (!date || !time) return date && new Date(date);
  const day = in_zone(date).toArray().slice(0, 3);
  return in_zone([...day, ...in_zone(time).toArray().slice(3)]).toDate();
};

const components: ReadonlyMap<string, (at: Moment) => number> = new Map([
  ['minute', (at) => at.minute()],
  ['hour', (at) => at.hour()],
  ['day', (at) => at.day()],
  ['date', (at) => at.date()],
  ['week', (at) => at.week()],
  ['month', (at) => at.month() + 1],
  ['year', (at) => at.year()],
  ['UNIX', (at) => at.valueOf()],
]);

/**
 * In the zone that the operator's own fields choose: `tz_static`, `tz_dynamic` or the device's. An
 * app that overrides time zones has a second set of these fields.
 */
const extract_from_date: DateOperator<number | null> = (value, _argument, properties) => {
  const date = mk_date(value);
  if (!date) return null;
  const overridden = Lib()?.app().get_public_setting('adv_timezone_overridden');
  const suffix = overridden ? '_overridden' : '';
  const choice = properties?.[`tz_type${suffix}`];
  const at = in_zone(date, properties?.[`tz_${choice}${suffix}`]);
  return components.get(properties?.component_to_extract)?.(at) ?? null;
};

/**
 * The date operators of expressions. Seconds, minutes and hours are lengths of time. Days, months
 * and years keep the time of day through a change of the clocks, and end on the last day of a
 * month that is too short.
 */
export const date_math = {
  plus_seconds: move((at, amount) => at.add(amount, 'seconds')),
  plus_minutes: move((at, amount) => at.add(amount, 'minutes')),
  plus_hours: move((at, amount) => at.add(amount, 'hours')),
  plus_days: move((at, amount) =>
    at.add(Math.trunc(amount), 'days').add((amount % 1) * 24, 'hours'),
  ),
  plus_months: move((at, amount) => at.add(amount, 'months')),
  plus_years: move((at, amount) => at.add(amount, 'years')),
  change_seconds: set('second'),
  change_minutes: set('minute'),
  change_hours: set('hour'),
  change_time,
  change_date: set('date'),
  change_month: move((at, amount) => at.month(Math.trunc(amount) - 1)),
  change_years: set('year'),
  extract_from_date,
};
