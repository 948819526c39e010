/*
 * Checks sums and averages where plain binary addition would drift from the decimal result.
 */
import { expect, test } from 'vitest';
import { numeric_operations } from './numeric_operations';

const thousand = (value: number) => Array.from({ length: 1000 }, () => value);

test.each([
  ['sum', thousand(0.1), 100],
  ['sum', [...thousand(19.99), ...thousand(-19.99), 0.05], 0.05],
  ['sum', [0.1, 0.2, -0.3, null], 0],
  ['sum', [1e308, 1e308], Number.POSITIVE_INFINITY],
  ['average', thousand(0.7), 0.7],
])('the %s of a long list of prices is what people work out', (name, values, result) => {
  // toBe tells -0 from 0, so the third case needs a plain 0.
  expect(numeric_operations.get(name)?.(values)).toBe(result);
});
