/*
 * Checks the border sums against plain objects that stand in for elements.
 */
import { expect, test } from 'vitest';
import { calculate_border_height, calculate_border_width } from './css_helpers';

// With four separate borders the shared width 9 is ignored: left none and right 3 give 3, top 1
// and a bottom without style give 1.
test.each([
  [{ border_style: 'solid', border_width: 2 }, 4, 4],
  [{ border_style: 'none', border_width: 2 }, 0, 0],
  [{}, 0, 0],
  [
    {
      four_border_style: true,
      border_style: 'solid',
      border_width: 9,
      border_style_left: 'none',
      border_width_left: 5,
      border_style_right: 'solid',
      border_width_right: 3,
      border_style_top: 'dotted',
      border_width_top: 1,
    },
    3,
    1,
  ],
])(
  'what the borders %o take of an element',
  (properties: Record<string, unknown>, width, height) => {
    // Being no ElementInstance, it is read through get_static_property.
    const element = {
      get_static_property: (name: string) => properties[name],
      get_style_if_exists: () => null,
    } as never;
    expect([calculate_border_width(element), calculate_border_height(element)]).toEqual([
      width,
      height,
    ]);
  },
);
