/*
 * Checks with worked numbers where an element stands in its container, and which margins and order
 * keep children in place in a row or a column.
 */
import { expect, test } from 'vitest';
import { calculate_flexbox, calculate_nonant } from './layout_conversion';

const margins = { left: 0, top: 0, right: 0, bottom: 0 };
const container = { container_width: 300, container_height: 200 };
const box = (il: number, it: number, iw: number, ih: number) => ({ il, it, iw, ih });
const three = { A: box(10, 10, 100, 50), B: box(150, 20, 100, 40), C: box(20, 100, 50, 50) };

// In the first case 20 pixels are free on the left and 280 on the right, so "a"; 200 above and 50
// below give "c". In the third both sides are -10, and -10 is less than -5, so "a".
test.each([
  [{ left: 20, top: 200, width: 100, height: 50 }, 'ac'],
  [{ left: 0, top: 0, width: 400, height: 300 }, 'bb'],
  [{ left: -10, top: 100, width: 420, height: 200 }, 'ac'],
])('%o stands at %s', (place, expected) => {
  const size = { container_width: 400, container_height: 300 };
  expect(calculate_nonant({ ...place, margins, ...size })).toBe(expected);
});

test('children of a row keep their places, line by line', () => {
  // A and B share a line that ends at 60. C starts at 100, beyond it, so it opens a new line with
  // a top margin of 40.
  const places = calculate_flexbox({ ...container, element_data: three, layout_type: 'row' });
  const of = (top: number, left: number, right: number, bottom: number, order: number) => ({
    margin_top: top,
    margin_left: left,
    margin_right: right,
    margin_bottom: bottom,
    order,
  });
  expect(places).toEqual({
    A: of(10, 10, 0, 0, 1),
    B: of(20, 40, 50, 0, 2),
    C: of(40, 20, 230, 50, 3),
  });
});

test('a column is one line from top to bottom', () => {
  const layout = { ...container, layout_type: 'column' };
  // B starts at 20 although A ends at 60, hence the top margin of -40.
  expect(calculate_flexbox({ ...layout, element_data: three })).toMatchObject({
    B: { margin_left: 150, margin_right: 50, margin_top: -40, margin_bottom: 0 },
    C: { margin_bottom: 50, order: 3 },
  });
  expect(calculate_flexbox({ ...layout, element_data: three, only_order: true })).toEqual({
    A: { order: 1 },
    B: { order: 2 },
    C: { order: 3 },
  });
});
