/*
 * Checks dates, date ranges and intervals in an app whose zone is Paris, with expected values
 * written in UTC. Tables of cases fix single results, and two properties over generated dates
 * cover moving by days and reading back what was shown. Most of the expected numbers follow from
 * the offset of Paris, one hour ahead of UTC in winter and two in summer.
 */
import fc from 'fast-check';
import { beforeAll, expect, test } from 'vitest';
import * as ktypes from '@/lang/ktypes';
import { install_test_lib, type OperatorCase, operate } from '../../../../test/data_types';

beforeAll(() => {
  install_test_lib();
});

const at = (text: string) => new Date(text);
/**
 * This instant is 14:05 in Paris and 22:05 in Tokyo, which is why the same date gives the hours 14
 * and 22 below.
 */
const winter = at('2025-01-15T13:05:09.120Z');
const in_tokyo = { tz_type: 'static', tz_static: 'Asia/Tokyo' };

// Arithmetic keeps the local clock time. A day after 13:00 in Paris on March 29 is 13:00 on March
// 30, but the clocks went forward in between, so 12:00Z becomes 11:00Z. In change_time, 08:30Z in
// June is read as 10:30 in Paris and set on a winter day, giving 09:30Z. The Paris day of January
// 15 runs from 23:00Z on the 14th up to 23:00Z on the 15th, so 22:59Z rounds to the same day and
// 23:00Z doesn't.
test.each<OperatorCase>([
  ['equals', winter, winter.getTime(), true],
  ['equals', 'never', null, true],
  ['not_equals', winter, null, true],
  ['greater_than', winter, null, true],
  ['less_than', winter, at('2025-01-16'), true],
  ['minus', at('2025-01-01T01:00Z'), at('2025-01-01T00:00Z'), 3600000],
  ['to_range', at('2025-01-02'), at('2025-01-01'), [at('2025-01-01'), at('2025-01-02')]],
  ['to_range', winter, 'never', []],
  ['max', winter, 'never', winter],
  ['max', null, winter, winter],
  ['min', at('2025-01-02'), at('2025-01-01'), at('2025-01-01')],
  ['plus_days', at('2025-03-29T12:00Z'), 1, at('2025-03-30T11:00Z')],
  ['plus_months', at('2025-01-31T12:00Z'), 1, at('2025-02-28T12:00Z')],
  ['change_month', winter, 3, at('2025-03-15T13:05:09.120Z')],
  ['change_time', winter, at('2020-06-01T08:30:00Z'), at('2025-01-15T09:30:00Z')],
  ['extract_from_date', winter, { component_to_extract: 'hour' }, 14],
  ['extract_from_date', winter, { component_to_extract: 'hour', ...in_tokyo }, 22],
  ['rounded_down', winter, { component_to_extract: 'day' }, at('2025-01-14T23:00Z')],
  ['rounded_down', winter, { component_to_extract: 'day', ...in_tokyo }, at('2025-01-14T15:00Z')],
  ['rounded_down', null, { component_to_extract: 'day' }, null],
  [
    'equals_rounded_down',
    winter,
    { arg: at('2025-01-15T22:59Z'), component_to_extract: 'day' },
    true,
  ],
  [
    'equals_rounded_down',
    winter,
    { arg: at('2025-01-15T23:00Z'), component_to_extract: 'day' },
    false,
  ],
  ['format_date', winter, null, '1/15/25'],
  ['format_date', winter, { formatting_type: 'dddd d mmmm yyyy' }, 'mercredi 15 janvier 2025'],
  ['format_date', winter, { formatting_type: 'custom', custom_format: 'HH:MM' }, '14:05'],
  ['format_date', winter, { formatting_type: 'HH:MM', ...in_tokyo }, '22:05'],
  ['format_date', winter, { formatting_type: 'iso_date', ...in_tokyo }, '2025-01-15T13:05:09.120Z'],
  [
    'format_date',
    at('2025-01-15'),
    { formatting_type: 'custom', custom_format: 'iso_date' },
    '2025-01-15T00:00:00.000Z',
  ],
  ['format_date', 'never', null, ''],
  ['format_json_encode', winter, null, '"2025-01-15T13:05:09.120Z"'],
  ['format_json_encode', 'never', null, 'null'],
  ['is_empty', null, null, true],
])('%s of %j with %j', (operator, value, given, result) => {
  expect(operate('date', operator, value, given)).toEqual(result);
});

test('an unknown zone of the author leaves the device its own', () => {
  const given = { formatting_type: 'HH', tz_type: 'dynamic', tz_dynamic: 'Nowhere/Land' };
  expect(operate('date', 'format_date', winter, given)).toBe('14');
});

test('moved by some days and back, a date is the same unless the clocks changed', () => {
  // Whole minutes, from 1970 over about 40 years, because the comparison below reads the clock
  // only to the minute.
  const minutes = fc.integer({ min: 0, max: 60 * 24 * 365 * 40 });
  const days = fc.integer({ min: -4000, max: 4000 });
  const hour = (date: Date) => operate('date', 'format_date', date, { formatting_type: 'H:MM' });
  fc.assert(
    fc.property(minutes, days, (minute, count) => {
      const date = new Date(minute * 60000);
      const moved = operate('date', 'plus_days', date, count);
      // Drops the cases where the first move already changed the clock time, as when it lands in
      // the hour skipped in spring; going back from there can't restore the original hour.
      fc.pre(hour(moved) === hour(date));
      const back = operate('date', 'plus_days', moved, -count);
      expect(hour(back)).toBe(hour(date));
      // An hour that occurs twice comes back as either of the two.
      expect([0, 60 * 60000]).toContain(Math.abs(date.getTime() - back.getTime()));
    }),
  );
});

test('a date is shown to the minute and read back', () => {
  const minutes = fc.integer({ min: 0, max: 60 * 24 * 365 * 60 });
  const date_type = ktypes.get('date');
  fc.assert(
    fc.property(minutes, (minute) => {
      const shown = date_type.runmode_display(new Date(minute * 60000));
      // Compares the shown texts and not the instants, since an hour that occurs twice in autumn
      // has one text for two instants.
      expect(date_type.runmode_display(date_type.from_human(shown))).toBe(shown);
    }),
  );
});

test('ranges of dates', () => {
  const type = ktypes.get('date_range');
  const [early, late] = [at('2025-01-01'), at('2025-01-02')];
  expect(type.cast([late, early])).toEqual([early, late]);
  // One end that isn't a date empties the whole range instead of leaving it half open.
  expect(type.cast([late, 'never'])).toEqual([]);
  expect(type.equals([early, late], [late, early])).toBe(true);
  // Midnight UTC is 1:00 am in Paris, and the ends are put in order before they are shown.
  expect(type.debugging_display([late, early])).toBe(
    '(Jan 1, 2025 1:00 am -> Jan 2, 2025 1:00 am)',
  );
  expect(type.JS_to_kestro(type.get_JS_object([]))).toEqual([]);
  // A range needs both ends. The message says "object" because that is the typeof of an array.
  expect(() => type.JS_to_kestro([late])).toThrow('Expected a date range, but got a object');
  expect(operate('date_range', 'range_contains_point', [early, late], early)).toBe(true);
  const next = [late, at('2025-01-03')];
  // The two ranges share just the instant where one ends and the next begins, and that doesn't
  // count as an overlap.
  expect(operate('date_range', 'range_overlaps', [early, late], next)).toBe(false);
});

// Intervals are milliseconds and the results keep their fraction and sign: 36 hours are 1.5 days,
// -90000 is -1.5 minutes. Null stays null and doesn't become 0.
test.each<OperatorCase>([
  ['to_days', 36 * 3600000, null, 1.5],
  ['to_minutes', -90000, null, -1.5],
  ['to_hours', null, null, null],
])('interval: %s of %j', (operator, value, given, result) => {
  expect(operate('dateinterval', operator, value, given)).toEqual(result);
});
