/*
 * Pins down how numbers are compared, rounded and shown once binary noise is set apart from real
 * differences, and how the next free number is searched for. Whole numbers recur throughout
 * because they may be ids and must stay exact.
 */
import { expect, test } from 'vitest';
import { dec_to_string, num_equals, round_all } from './numbers';
import { searchNextIncrementalNumber } from './search_next_incremental_number';

test.each([
  [0.1 + 0.2, 0.3, true],
  [1, 1.000000000000001, true],
  [1, 1.000000000000003, false],
  [0, 1e-300, false],
  [0, -0, true],
  ['5', 5, true],
  ['abc', undefined, true],
  ['abc', 0, false],
  [true, 1, false],
  [1234567890123456, 1234567890123457, false],
  [Number.MAX_VALUE, -Number.MAX_VALUE, false],
])('%s equals %s: %s', (a, b, equal) => {
  expect(num_equals(a, b)).toBe(equal);
  // Asked both ways round, since the order must not matter.
  expect(num_equals(b, a)).toBe(equal);
});

test('round_all rounds in place, counts what stood in records, and keeps whole numbers', () => {
  const noisy = 0.1 + 0.2;
  // An instance of a class is no plain record, so its price keeps the noise.
  const thing = new (class {
    price = noisy;
  })();
  const tree = { a: noisy, id: 9007199254740991, list: [noisy, { b: noisy }], thing, n: null };
  const counter = { count: 0 };
  round_all(tree, counter);
  expect(tree).toEqual({ a: 0.3, id: 9007199254740991, list: [0.3, { b: 0.3 }], thing, n: null });
  expect(thing.price).toBe(noisy);
  // The records hold a, id and the inner b; id counts though it is unchanged, the number directly
  // in the list does not.
  expect(counter.count).toBe(3);
});

test.each([
  [0.1 + 0.2, '0.3'],
  [100, '100'],
  [-1 / 3, '-0.333333333333333'],
  [1e21, '1e+21'],
  [1.5e-7, '1.5e-7'],
  [1234567890123456, '1234567890123456'],
  [1e15, '1e+15'],
  [0, '0'],
  [Number.NaN, 'NaN'],
])('%s is shown as %s', (number, text) => expect(dec_to_string(number)).toBe(text));

test('dec_to_string with fewer digits', () => expect(dec_to_string(123.456, 2)).toBe('1.2e+2'));

test('the next free number is found with few questions', () => {
  const asked: number[] = [];
  const isPresent = (value: number) => {
    asked.push(value);
    return value <= 10;
  };
  expect(searchNextIncrementalNumber({ isPresent, startValue: 1 })).toBe(11);
  // Steps double until 16 is free, then the gap between 8 and 16 is halved.
  expect(asked).toEqual([1, 2, 4, 8, 16, 12, 10, 11]);
  expect(searchNextIncrementalNumber({ isPresent, startValue: 0 })).toBe(11);
  expect(searchNextIncrementalNumber({ isPresent, startValue: 20 })).toBe(20);
});
