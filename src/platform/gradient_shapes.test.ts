/*
 * Checks the geometry of both kinds of gradient against boxes whose results can be worked out by
 * hand. The radial cases cover circles, ellipses stretched either way and one without a radius.
 */
import { expect, test } from 'vitest';
import { linear_gradient, radial_gradient } from './gradient_shapes';

// Without a width, the length is 0.707 × 100 = 70.7, so y starts at 50 + 0.707 × 70.7 / 2 = 75, or
// 0.75 of the height.
test.each([
  ['from the bottom', 0, [100, 50], [0.5, 1], [0.5, 0]],
  ['from the left', Math.PI / 2, [100, 50], [0, 0.5], [1, 0.5]],
  ['from the top', Math.PI, [100, 50], [0.5, 0], [0.5, 1]],
  ['at 45 degrees', Math.PI / 4, [100, 100], [0, 1], [1, 0]],
  ['in a box without a width', Math.PI / 4, [0, 100], [0, 0.75], [0, 0.25]],
])('a linear gradient %s', (_, angle, [width = 0, height = 0], start, end) => {
  const found = linear_gradient(angle, width, height);
  // Sines and cosines leave tiny remainders. A negative one would round to -0, which `toEqual`
  // tells from 0.
  const parts = [...found.start, ...found.end].map((part) => Math.abs(part).toFixed(3));
  expect(parts.map(Number)).toEqual([...start, ...end]);
});

const centre = { cx: 50, cy: 50 };
test.each([
  [
    { ...centre, size: 'closest-side', shape: 'ellipse' },
    { x: 50, y: 50, radius: 50, transform: 'scale(2, 1)' },
  ],
  [
    { ...centre, size: 'closest-side', shape: 'circle' },
    { x: 100, y: 50, radius: 50 },
  ],
  [
    { ...centre, size: 'farthest-corner', shape: 'circle' },
    { x: 100, y: 50, radius: Math.hypot(100, 50) },
  ],
  [
    { cx: 0, cy: 50, size: 'closest-side', shape: 'ellipse' },
    { x: 0, y: 50, radius: 0 },
  ],
  [
    { cx: 10, cy: 50, size: 'closest-side', shape: 'ellipse' },
    { x: 20, y: 20, radius: 20, transform: 'scale(1, 2.5)' },
  ],
])('a radial gradient %j in a box of 200 by 100', (gradient, expected) => {
  expect(radial_gradient(gradient, 200, 100)).toEqual(expected);
});
