/*
 * Checks reading, writing and calculating dates, and the text of intervals. The lib set up here
 * names New York as the current time zone, and the expected instants rest on it wherever a text or
 * a call gives no zone: midnight there is 05:00 UTC in January. The tests share that lib and the
 * `settings` record behind it, so a changed setting has to be put back.
 */
import { beforeAll, describe, expect, test, vi } from 'vitest';
import { set_global_lib } from '@/lib';
import { lib_of } from '../../../test/lib';
import {
  date_math,
  format_date,
  format_date_interval,
  mk_date,
  print_date_interval,
  timestamp,
  to_zoned_date,
} from './dates';

// Clocks went forward on 10 March and back on 3 November 2013, both at two in the morning.
const new_york = 'America/New_York';
const settings: Record<string, boolean> = { adv_timezone_overridden: false };
// Runs after the tables below are built, so they hold texts that depend on the zone, and mk_date
// reads these only inside the tests.
beforeAll(() =>
  set_global_lib(
    lib_of({
      current_timezone: () => new_york,
      app: () => ({ get_public_setting: (name) => settings[name] }),
    }),
  ),
);

/**
 * An invalid Date would make toISOString throw, so mk_date has to give a real date or null here.
 */
const iso = (date: Date | null) => date?.toISOString() ?? null;

describe('mk_date', () => {
  // Bare digits are milliseconds, even as text. An offset in the text wins over the zone: 14:05 at
  // +0130 is 12:35 UTC, and noon EST is 17:00 UTC. Two-digit years fall in either century: 13 is
  // 2013, 65 is 1965.
  test.each([
    [0, '1970-01-01T00:00:00.000Z'],
    ['0', '1970-01-01T00:00:00.000Z'],
    ['-1', '1969-12-31T23:59:59.999Z'],
    ['2013-01-15T14:05:09.123Z', '2013-01-15T14:05:09.123Z'],
    ['2013-01-15T14:05:09+0130', '2013-01-15T12:35:09.000Z'],
    ['20130115T140509Z', '2013-01-15T14:05:09.000Z'],
    ['2013-01-15', '2013-01-15T05:00:00.000Z'],
    ['1/15/2013', '2013-01-15T05:00:00.000Z'],
    ['1/15/13', '2013-01-15T05:00:00.000Z'],
    ['1/15/65 ', '1965-01-15T05:00:00.000Z'],
    ['15.01.2013', '2013-01-15T05:00:00.000Z'],
    ['15 January, 2013', '2013-01-15T05:00:00.000Z'],
    ['Tuesday, January 15th, 2013', '2013-01-15T05:00:00.000Z'],
    ['15-Jan-2013', '2013-01-15T05:00:00.000Z'],
    ['Jan 15, 2013 12:05 am', '2013-01-15T05:05:00.000Z'],
    ['1/15/2013 2:05PM', '2013-01-15T19:05:00.000Z'],
    ['1/15/2013, 2:05:09\u202fPM', '2013-01-15T19:05:09.000Z'],
    ['Jan  15, 2013 5 pm', '2013-01-15T22:00:00.000Z'],
    ['Tue, 15 Jan 2013 14:05:09 GMT', '2013-01-15T14:05:09.000Z'],
    ['Tue, 03 Nov 2026 12:00:00 EST', '2026-11-03T17:00:00.000Z'],
    ['Tue, 15 Jan 13 14:05:09 GMT', '2013-01-15T14:05:09.000Z'],
    ['Tue Jan 15 2013 14:05:09 GMT-0500 (Eastern Standard Time)', '2013-01-15T19:05:09.000Z'],
  ])('reads %j', (value, expected) => expect(iso(mk_date(value))).toBe(expected));

  // Impossible dates are refused and not rolled over: 30 February doesn't become 2 March. Nor does
  // `1.0` pass as milliseconds, as '0' does.
  test.each([
    [new Date(Number.NaN)],
    [Number.NaN],
    [null],
    [undefined],
    [true],
    [{}],
    [''],
    ['abc'],
    ['1.0'],
    ['13/01/2013'],
    ['2013-02-30'],
    ['Jan 15, 2013 14:05 pm'],
    ['Jan 15, 2013 5 apples'],
    ['555-12-3456'],
  ])('finds no date in %j', (value) => expect(mk_date(value)).toBeNull());

  test('reads a text without an offset in the given zone, and every text it has written', () => {
    expect(iso(mk_date('2013-01-15 10:00', 'Europe/Paris'))).toBe('2013-01-15T09:00:00.000Z');
    const date = new Date('2013-01-15T14:05:09.123Z');
    // String(date) writes whole seconds, so the 123 milliseconds are lost.
    expect(mk_date(String(date))).toEqual(new Date('2013-01-15T14:05:09Z'));
    expect(mk_date(date)).toBe(date);
  });
});

describe('format_date', () => {
  const date = new Date('2013-01-15T13:05:09.123Z');

  // The instant is 14:05:09.123 in Paris, and `L` writes two digits of the fraction. In the last
  // mask the quotes around `de` go, while the apostrophes of `'yy` and `o'clock` stay, because a
  // letter follows the one that would close the quotation.
  test.each([
    ['mmm d, yyyy h:MM tt', 'Jan 15, 2013 2:05 pm'],
    ['m/dd/yy', '1/15/13'],
    ['', '1/15/13'],
    ['dddd, d mmmm, yyyy', 'Tuesday, 15 January, 2013'],
    [
      'ddd, m/dd/yy, mmmm (mmm) dS, yyyy, h:MM tt, HH:MM:ss.L',
      'Tue, 1/15/13, January (Jan) 15th, 2013, 2:05 pm, 14:05:09.12',
    ],
    ['hh H M s t T TT mm', '02 14 5 9 p P PM 01'],
    [`d 'de' mmmm "Uhr" 'yy o'clock`, "15 de January Uhr '13 o'clock"],
  ])('%s', (mask, text) => expect(format_date(date, mask, null, 'Europe/Paris')).toBe(text));

  test("writes the names of the app's language", () => {
    const names = {
      dayNames: 'dimanche, lundi, mardi, mercredi, jeudi, vendredi, samedi'.split(','),
      monthNames: 'janvier,février'.split(','),
    };
    expect(format_date(date, 'dddd (ddd) d mmmm (mmm)', names)).toBe(
      'mardi (mar) 15 janvier (jan)',
    );
    // The list ends with February, so March falls back to the library's English name.
    expect(format_date(new Date('2013-03-15'), 'mmmm', names, 'UTC')).toBe('March');
    const written_by_author = { dayNames: { ...names.dayNames }, monthNames: {} };
    expect(format_date(date, 'ddd', written_by_author)).toBe('mar');
  });

  // A short name grows from three letters until no other name begins with it: "jui" fits both June
  // and July, so they become "juin" and "juil". "Tháng hai" begins another name and stays whole;
  // that other one needs its tenth character, a space. Arabic has no capitals and isn't cut.
  test.each([
    ['janvier,juin,juillet', 'jan juin juil'],
    ['Tháng một, Tháng hai, Tháng hai mươi', 'Tháng m Tháng hai Tháng hai '],
    ['x,x,y', 'x x y'],
    ['يناير,فبراير,مارس', 'يناير فبراير مارس'],
  ])('short names are told apart: %s', (months, shown) => {
    const names = { dayNames: [], monthNames: months.split(',') };
    // The middle of the month keeps a zone difference from moving the date into another month.
    const write = (month: number) => format_date(new Date(2013, month, 15), 'mmm', names);
    expect([0, 1, 2].map(write).join(' ')).toBe(shown);
  });

  test('no date gives no text; a zone that nobody knows gives the time of the device', () => {
    expect(format_date(null, 'yyyy')).toBe('');
    expect(format_date(date, 'H:MM', null, 'Mars/Olympus')).toBe('8:05');
  });
});

test('to_zoned_date sees the instant in the zone, and no date as invalid', () => {
  const date = new Date('2013-01-15T02:00:00Z');
  // 02:00 UTC on the 15th is still 21:00 on the 14th in New York, so the day begins on the 14th.
  expect(to_zoned_date(date).startOf('day').toISOString()).toBe('2013-01-14T05:00:00.000Z');
  expect(to_zoned_date(undefined, 'UTC').isValid()).toBe(false);
});

describe('date_math', () => {
  const at = (text: string) => mk_date(text) as Date;

  // Hours are elapsed time and days are calendar time: over the night of 10 March, 24 hours turn
  // 12:00 into 13:00, while one day keeps 12:00. A day that the new month lacks becomes its last
  // one, as 31 January plus a month gives 28 February. Months count from 1.
  test.each<[keyof typeof date_math, string, string, number]>([
    ['plus_hours', '2013-03-09 12:00', '2013-03-10 13:00', 24],
    ['plus_days', '2013-03-09 12:00', '2013-03-10 12:00', 1],
    ['plus_days', '2013-11-02 12:00', '2013-11-03 12:00', 1],
    ['plus_days', '2013-01-09 12:00', '2013-01-08 00:00', -1.5],
    ['plus_months', '2013-01-31 12:00', '2013-02-28 12:00', 1],
    ['plus_years', '2012-02-29 12:00', '2013-02-28 12:00', 1],
    ['plus_minutes', '2013-01-09 12:00', '2013-01-09 12:01:30', 1.5],
    ['change_hours', '2013-03-10 12:00', '2013-03-10 01:00', 1],
    ['change_minutes', '2013-03-10 12:34', '2013-03-10 12:00', 0],
    ['change_date', '2013-03-31 12:00', '2013-03-01 12:00', 1],
    ['change_month', '2013-03-31 12:00', '2013-02-28 12:00', 2],
    ['change_years', '2012-02-29 12:00', '2013-02-28 12:00', 2013],
  ])('%s: %s becomes %s', (operator, from, to, argument) => {
    expect(date_math[operator](at(from), argument)).toEqual(at(to));
  });

  test('change_time takes the time of day as the clock shows it', () => {
    // New York is four hours behind UTC in July and five in January, so copying the UTC time would
    // be an hour off.
    expect(date_math.change_time(at('2013-07-01 08:00'), at('2013-01-15 14:05:09'))).toEqual(
      at('2013-07-01 14:05:09'),
    );
  });

  test('an operator without an argument gives a copy; without a date, nothing', () => {
    const date = at('2013-01-15');
    expect(date_math.change_hours(date, null)).toEqual(date);
    expect(date_math.plus_days(date, null)).not.toBe(date);
    expect(date_math.plus_days(null, 1)).toBeNull();
    expect(date_math.extract_from_date(null)).toBeNull();
  });

  test('extract_from_date reads the component in the zone that the operator chooses', () => {
    const date = new Date('2013-01-01T02:30:00Z');
    const extract = (component_to_extract: string, fields = {}) =>
      date_math.extract_from_date(date, null, { component_to_extract, ...fields });
    const shown = ['minute', 'hour', 'day', 'date', 'week', 'month', 'year', 'UNIX'];
    // In New York it is 21:30 on Monday, 31 December 2012. That day already belongs to week 1,
    // though the year is still 2012; `UNIX` gives milliseconds.
    expect(shown.map((name) => extract(name))).toEqual([30, 21, 1, 31, 1, 12, 2012, +date]);
    const paris = { tz_type: 'static', tz_static: 'Europe/Paris', tz_dynamic: 'Asia/Tokyo' };
    expect(extract('hour', paris)).toBe(3);
    expect(extract('hour', { ...paris, tz_type: 'dynamic' })).toBe(11);
    expect(extract('hour', { ...paris, tz_type: 'browser' })).toBe(21);
    // With this setting on, the fields ending in `_overridden` win: Tokyo's 11 replaces the 3 of
    // Paris.
    settings.adv_timezone_overridden = true;
    const tokyo = { tz_type_overridden: 'static', tz_static_overridden: 'Asia/Tokyo' };
    expect(extract('hour', { ...paris, ...tokyo })).toBe(11);
    settings.adv_timezone_overridden = false;
  });
});

test('intervals', () => {
  expect(format_date_interval(129600000, 'days')).toBe(1.5);
  expect(format_date_interval(-90000, 'minutes')).toBe(-1.5);
  // Days are the largest unit, so 291 of them don't turn into months. 90061001 is a day, an hour,
  // a minute and 1001 milliseconds.
  const texts = [25200000000, 90061001, 31952, -3600000, 0, null].map(print_date_interval);
  expect(texts).toEqual([
    '291 days, 16 hours',
    '1 day, 1 hour, 1 minute, 1.001 seconds',
    '31.952 seconds',
    '-1 hour',
    '0 seconds',
    '',
  ]);
});

test('what is saved on a device whose clock is wrong has the date of its server', () => {
  const difference = (server_time_offset: number) => {
    vi.stubGlobal('server_time_offset', server_time_offset);
    // Rounding to seconds hides the moment that passes between the two clock readings. An offset
    // of 900 would still round to 1, so the expected 0 shows that so small a difference is
    // ignored.
    return Math.round((timestamp() - Date.now()) / 1000);
  };
  expect([86_400_000, -7_200_000, 900, 0].map(difference)).toEqual([86_400, -7200, 0, 0]);
  vi.unstubAllGlobals();
});
