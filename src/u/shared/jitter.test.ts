/*
 * Checks random results by sampling: they must stay within the bounds and also come near both
 * ends.
 */
import { expect, test } from 'vitest';
import { jitter, jitterFloat } from './jitter';

// A fraction of 2 is cut to 1, so 10 moves between 0 and 20.
test.each([
  { value: 10, fraction: undefined, direction: undefined, low: 9, high: 11 },
  { value: 10, fraction: 2, direction: undefined, low: 0, high: 20 },
  { value: 10, fraction: 0.1, direction: 1, low: 10, high: 11 },
  { value: 10, fraction: 0.1, direction: -1, low: 9, high: 10 },
])('$value moved by up to $fraction, direction $direction', (given) => {
  const moved = Array.from({ length: 200 }, () =>
    jitterFloat(given.value, given.fraction, given.direction),
  );
  const span = given.high - given.low;
  expect(Math.min(...moved)).toBeGreaterThanOrEqual(given.low);
  // That 200 even draws all miss one quarter has a chance of 0.75^200, about 1e-25.
  expect(Math.min(...moved)).toBeLessThan(given.low + span / 4);
  expect(Math.max(...moved)).toBeLessThanOrEqual(given.high);
  expect(Math.max(...moved)).toBeGreaterThan(given.high - span / 4);
  expect(Number.isInteger(jitter(1000.5))).toBe(true);
});
