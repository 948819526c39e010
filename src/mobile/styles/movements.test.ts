/*
 * Samples each curve of `createEasing` at five even times and compares the values, rounded to
 * hundredths.
 */
import { expect, test } from 'vitest';
import { createEasing } from './movements';

// The cubic-bezier row matches no case of the switch, so it gets the linear default.
test.each([
  ['ease', [0, 0.09, 0.32, 0.62, 1]],
  ['ease-in', [0, 0.09, 0.32, 0.62, 1]],
  ['ease-out', [0, 0.38, 0.68, 0.91, 1]],
  ['ease-in-out', [0, 0.16, 0.5, 0.84, 1]],
  ['step-start', [0, 1, 1, 1, 1]],
  ['step-end', [0, 0, 0, 0, 1]],
  ['cubic-bezier(0, 0, 1, 1)', [0, 0.25, 0.5, 0.75, 1]],
])('%s goes by %j', (name, expected) => {
  const easing = createEasing(name);
  const way = [0, 0.25, 0.5, 0.75, 1].map((time) => Math.round(easing(time) * 100) / 100);
  expect(way).toEqual(expected);
});
