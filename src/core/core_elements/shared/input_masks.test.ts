/*
 * Checks the input masks both ways for an American English locale: typed text to a value and its
 * validity, then a value to the text shown. Each case installs the test library first, because the
 * masks ask it for separators and the default time zone whenever they are called.
 */
import '@/mobile/prelude';
import { expect, test } from 'vitest';
import { Locale } from '@/lib/locale';
import { install_test_lib } from '../../../../test/data_types';
import { masks } from './input_masks';

const lib = { locale: () => new Locale({ posix_code: 'en_us' }) };

type Format = keyof typeof masks;
/**
 * The offset has to agree with the zone that the test library reports on that day, since parse_val
 * falls back on it when no timezone is given.
 */
const midnight = (day: string) => new Date(`${day}T00:00:00+01:00`);
const no_date = new Date(Number.NaN);

// Value and validity are judged apart: "1,000" reads as the integer 1000 yet isn't valid, because
// 1000 written back is "1000".
test.each<[Format, string, unknown, boolean]>([
  ['us_phone', '5551234', '5551234', true],
  ['int_number', '12', 12, true],
  ['int_number', '-5', -5, true],
  ['int_number', '0', 0, true],
  ['int_number', '12.7', 12, false],
  ['int_number', '012', 12, false],
  ['int_number', '1,000', 1000, false],
  ['int_number', 'twelve', null, false],
  ['float_number', '1,000.5', 1000.5, true],
  ['currency', '$1,200.50', 1200.5, true],
  ['currency', '-$ 5', -5, true],
  ['currency', 'R$ 1.200,50', 1200.5, true],
  ['currency', '1,200.50 €', 1200.5, true],
  ['percentage', '25', 0.25, true],
  ['percentage', 'much', null, true],
  ['date', '', null, false],
  ['date', '3/15/2024', midnight('2024-03-15'), true],
  ['date_2', '15.03.2024 ', midnight('2024-03-15'), true],
  ['date_2', '١٥.٠٣.٢٠٢٤', midnight('2024-03-15'), true],
  ['date', '３／１５／２０２４', midnight('2024-03-15'), true],
  ['date_2', '2024-03-15', midnight('2024-03-15'), true],
  ['date', '3/15', no_date, false],
  // Not a day of the year 24.
  ['date', '3/15/24', no_date, true],
  ['date', '2/30/2024', no_date, false],
])('as %s the typed text "%s" gives %s', (format, text, value, is_valid) => {
  install_test_lib(lib);
  expect(masks[format].parse_val(text)).toEqual(value);
  expect(masks[format].is_valid_text(text)).toBe(is_valid);
});

test.each<[Format, unknown, string]>([
  ['us_phone', null, ''],
  ['us_phone', 5551234, '5551234'],
  ['float_number', 1234.5, '1,234.5'],
  ['currency', null, ''],
  ['percentage', 0.07, '7'],
  ['date', midnight('2024-03-15'), '03/15/2024'],
  ['date_2', midnight('2024-03-15'), '15.03.2024'],
  ['date', null, ''],
])('as %s the value %s shows as "%s"', (format, value, text) => {
  install_test_lib(lib);
  expect(masks[format].format_val(value)).toBe(text);
});

test('a day begins in the time zone that is given', () => {
  install_test_lib(lib);
  const timezone = 'Pacific/Auckland';
  const day = masks.date.parse_val('01/02/2024', { timezone });
  // Auckland is 13 hours ahead in January, so this is 11:00 UTC on January 1; shown in a zone near
  // UTC, the day would slip to 01/01/2024.
  expect(day).toEqual(new Date('2024-01-02T00:00:00+13:00'));
  expect(masks.date.format_val(day, { timezone })).toBe('01/02/2024');
});
