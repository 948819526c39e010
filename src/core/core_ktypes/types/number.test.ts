/*
 * Checks number arithmetic, comparison, rounding and display, and then the type for number ranges.
 * Tables hold the edge cases, while properties checked with random input compare results with
 * exact integer arithmetic. The operators need the installed test lib; one test swaps in an older
 * app version and puts the default back at its end.
 */
import fc from 'fast-check';
import { beforeAll, expect, test } from 'vitest';
import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import { Locale } from '@/lib/locale';
import { install_test_lib, type OperatorCase, operate } from '../../../../test/data_types';

beforeAll(() => {
  install_test_lib();
});

const money = {
  formatting_type: 'currency',
  currency_symbol: 'dollar',
  decimal_place: 2,
  thousand_separator: 'Comma',
};

// The arithmetic rows expect binary noise to vanish: 0.3 minus 0.1 + 0.2 is exactly 0, yet 1e-20
// plus 1e-21 survives, so small results are not simply cut off. Null counts as 0 in sums and order
// but differs from 0 in equality. Results without a finite value, such as 1 / 0 or 10 to the
// 400th, are null. Halves round upwards, so 2.5 gives 3 and -2.5 gives -2.
test.each<OperatorCase>([
  ['plus', null, 5, 5],
  ['minus', '5 kg', 2, 3],
  ['minus', 20, 19.99, 0.01],
  ['minus', 0.3, 0.1 + 0.2, 0],
  ['minus', 2 ** 53, 1, 2 ** 53 - 1],
  ['plus', 1e-20, 1e-21, 1.1e-20],
  ['divide', 1, 0, null],
  ['power', 10, 400, null],
  ['power', 1.1, 2, 1.21],
  ['times', 4.35, 100, 435],
  ['times', 1 / 3, 3, 1],
  ['divide', 0.3, 0.1, 3],
  ['divide', 2, 3, 2 / 3],
  ['modulo', 5.1, 0.1, 0],
  ['modulo', -1.25, 0.5, -0.25],
  ['modulo', 2e-7, 1.5e-7, 5e-8],
  ['modulo', -7, 3, -1],
  ['modulo', 7, 0, null],
  ['equals', 0.1 + 0.2, 0.3, true],
  ['equals', 0, 1e-300, false],
  ['equals', null, null, true],
  ['not_equals', null, 0, true],
  ['greater_than', 5, null, true],
  ['greater_than', 0.1 + 0.2, 0.3, false],
  ['greater_or_equal_than', 0.3, 0.1 + 0.2, true],
  ['less_than', 1, 2, true],
  ['less_or_equal_than', 3, 2, false],
  ['round', 2.5, 0, 3],
  ['round', -2.5, 0, -2],
  ['round', 1234, -2, 1200],
  ['round', 5, 45, 5],
  ['round', 1.255, 2, 1.26],
  ['floor', null, null, 0],
  ['ceil', 1.1, null, 2],
  ['floor', 4.35 * 100, null, 435],
  ['ceil', 1.1 * 100, null, 110],
  ['to_range', 5, 2, [2, 5]],
  ['to_range', 5, null, []],
  ['max', -5, null, 0],
  ['min', -5, null, -5],
  ['is_empty', 0, null, false],
  ['format_number', -1234.5, money, '-$1,234.50'],
  ['format_number', -1234.5, { ...money, negative_parenthese: true }, '$(1,234.50)'],
  ['format_number', 1e6, { ...money, currency_symbol: 'CHF ' }, 'CHF 1,000,000.00'],
  [
    'format_number',
    -0.125,
    { formatting_type: 'percentage', negative_parenthese: true },
    '(12.5%)',
  ],
  ['format_number', 1.005, { decimal_place: 2 }, '1.01'],
  ['format_number', -0.125, { decimal_place: 2 }, '-0.12'],
  ['format_number', 1234.5, { decimal_separator: ',', thousand_separator: 'Space' }, '1 234,5'],
  ['format_number', 1.1e21, { decimal_place: 2 }, '1.1e+21'],
  ['format_number', null, money, ''],
  ['format_number', -0.001, money, '$0.00'],
  ['format_number', 0.285, { formatting_type: 'percentage', decimal_place: 0 }, '29%'],
  ['format_number', 10.5, { decimal_place: 2, decimal_separator: '' }, '10.50'],
  ['is_contained_by_list', 0.3, ['0.3', 7], true],
])('%s of %j with %j', (operator, value, given, result) => {
  expect(operate('number', operator, value, given)).toEqual(result);
});

test('prices, quantities and rates make what people work out on paper', () => {
  // A decimal is a whole number of digits plus a count of places from 0 to 4, which keeps the
  // expected results computable in integers.
  const decimal = fc.tuple(fc.integer({ min: -(10 ** 6), max: 10 ** 6 }), fc.nat(4));
  // Parsing '1255e-3' gives the same number as writing 1.255, with no arithmetic in between that
  // could add noise.
  const number = (digits: number, places: number) => Number(`${digits}e-${places}`) + 0;
  fc.assert(
    fc.property(decimal, decimal, ([a, a_places], [b, b_places]) => {
      const [price, rate] = [number(a, a_places), number(b, b_places)];
      // The integer product stays within 10 ** 12, where doubles are exact. For 1.25 times 0.4 it
      // is 125 * 4 = 500 with 2 + 1 places, so 0.5.
      const total = number(a * b, a_places + b_places);
      // Adding 0 turns negative zero into 0, which `toBe` would otherwise tell apart.
      expect(operate('number', 'times', price, rate) + 0).toBe(total);
      if (b) expect(operate('number', 'divide', total, rate) + 0).toBe(price);
      // Rounds to cents with halves going up. For 1.255, `a` is 1255 with 3 places: 1255 / 10 +
      // 0.5 = 126, so 1.26. For -1.255 it is -125.5 + 0.5 = -125, so -1.25.
      const cents = Math.floor(a / 10 ** (a_places - 2) + 0.5);
      // With two places or fewer there is nothing to round.
      if (a_places <= 2) return;
      const charged = number(cents, 2);
      expect(operate('number', 'round', price, 2) + 0).toBe(charged);
      const shown = operate('number', 'format_number', price, { decimal_place: 2 });
      expect(shown).toBe(charged.toFixed(2));
    }),
  );
});

test('an app of an older version keeps its rounding', () => {
  install_test_lib({ kestro_version: () => 27 });
  const write = (value: number) => operate('number', 'format_number', value, { decimal_place: 2 });
  // The older rounding works on the stored binary value: 1.005 lies slightly below its decimal
  // form and gives '1.00', where the table above expects '1.01'. Exact halves move away from zero,
  // so -0.125 gives '-0.13' instead of '-0.12'.
  expect([1.045, 1.005, 0.125, -0.125].map(write)).toEqual(['1.04', '1.00', '0.13', '-0.13']);
  // 102 characters are the '1', the separator and 100 decimals, so a request for 150 is capped.
  expect(operate('number', 'format_number', 1, { decimal_place: 150 })).toHaveLength(102);
  // The tests below share the installed lib and expect the default version again.
  install_test_lib();
});

// The decimal comma comes from the locale of the test lib. Very large and very small numbers
// switch to exponent form.
test.each([
  [1e15, '1e+15'],
  [0.1 + 0.2, '0,3'],
  [1e-7, '1e-7'],
  [null, ''],
  [true, '1'],
])('%j is shown as %j', (value, text) => {
  expect(ktypes.get('number').runmode_display(value)).toBe(text);
});

test('a number of up to fifteen digits reads back as it was shown', () => {
  const locale = new Locale({ posix_code: 'fr_fr' });
  // Fifteen significant digits are what a double reliably keeps through decimal text and back,
  // hence the bound of 10 ** 14. Nonzero values stay at 1e-6 or above in size, clear of the
  // exponent form that 1e-7 takes in the table above.
  const number = fc
    .tuple(fc.integer({ min: -(10 ** 14), max: 10 ** 14 }), fc.integer({ min: 0, max: 6 }))
    .map(([digits, places]) => Number(`${digits}e-${places}`))
    .filter((value) => value === 0 || Math.abs(value) >= 1e-6);
  fc.assert(
    fc.property(number, (value) => {
      expect(locale.parse_float(ktypes.get('number').runmode_display(value))).toBe(value);
    }),
  );
});

test('plain values of plugin code', () => {
  // A number at the start of the text is enough; text without one is refused.
  expect(ktypes.get('number').JS_to_kestro('12abc')).toBe(12);
  expect(() => ktypes.get('number').JS_to_kestro('abc')).toThrow(
    'Expected a number, but got a string',
  );
});

// The ends are put in order, and a single unreadable end empties the whole range.
test.each<[string, AuthorValue, AuthorValue]>([
  ['cast', [30, 1], [1, 30]],
  ['cast', [1, 'x'], []],
  ['cast', null, []],
  ['export_to_string', [], '[]'],
  ['JS_to_kestro', [2, 1], [1, 2]],
  ['JS_to_kestro', null, []],
  ['JS_to_kestro', [], []],
])('number range: %s of %j', (member, value, result) => {
  // The cast allows members to be called by the names in the table. A name that does not exist
  // yields undefined, which matches no expected result.
  const type = ktypes.get('number_range') as unknown as Record<
    string,
    (value: AuthorValue) => unknown
  >;
  expect(type[member]?.(value)).toEqual(result);
});

// Both ends belong to the range: [1, 30] contains 30 and overlaps [30, 31], and [1, 3] is not
// greater than 1. An empty range contains nothing, not even another empty range.
test.each<OperatorCase>([
  ['equals', [1, 30], [30, 1], true],
  ['start', [30, 1], null, 1],
  ['range_contains_point', [1, 30], 30, true],
  ['range_contains', [1, 30], [5, 31], false],
  ['range_overlaps', [1, 30], [30, 31], true],
  ['range_less_than', [1, 3], [4, 5], true],
  ['range_greater_than_point', [1, 3], 1, false],
  ['is_empty', [1, 'x'], null, true],
  ['range_contains', [], [], false],
])('number range: %s of %j with %j', (operator, value, given, result) => {
  expect(operate('number_range', operator, value, given)).toEqual(result);
});
