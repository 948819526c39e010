/*
 * Checks how a drawn group and the room on both sides of it change with the width of the page.
 */
import { expect, test } from 'vitest';
import { fit_across } from './fit_across';

/**
 * The room on the right follows as 1000 - 100 - 300 = 600, so 700 is free beside the group and 100
 * can be taken from it.
 */
const drawn = { width: 300, least: 200, most: undefined, left: 100, page_width: 1000 };

test.each([
  ['a narrower page takes from the group', {}, 900, { width: 200, left: 100, right: 600 }],
  ['and then from what lies beside it', {}, 800, { width: 200, left: 600 / 7, right: 3600 / 7 }],
  ['but no more than there is', {}, 100, { width: 200, left: 0, right: 0 }],
  ['a wider page gives to it', {}, 1100, { width: 400, left: 100, right: 600 }],
  ['up to its limit', { most: 350 }, 1100, { width: 350, left: 100, right: 600 }],
  ['one that keeps its width moves', { least: 300 }, 1070, { width: 300, left: 110, right: 660 }],
])('%s', (_name, more, available, fitted) => {
  const { width, left, right } = fit_across({ ...drawn, ...more }, available);
  // Compared with a tolerance, since shares such as 600 / 7 are not exact in floating point.
  expect(width).toBeCloseTo(fitted.width);
  expect(left).toBeCloseTo(fitted.left);
  expect(right).toBeCloseTo(fitted.right);
});
