/*
 * Checks that the sort_fn of a container layout puts children in the expected order, using
 * instances from an opened view, since a comparison may need more than the child's own properties.
 */
import { expect, test, vi } from 'vitest';
import { open_view } from '../../test/world';

vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import { LAYOUT_PROPERTIES } from './layout_css';

const button = (app_bar_button_type: string, order: number) => ({ app_bar_button_type, order });
const cell = (cell_main_axis_id: string) => ({ cell_main_axis_id });

// In the row, b with an object as its order and c with none stand between -1 and 1. In the table,
// cells follow the axis_index of the axis they name, and the one naming an absent axis comes last.
test.each<[string, Record<string, object>, string]>([
  ['column', { a: { order: 2 }, b: { order: 1 }, c: { order: 1 } }, 'b c a'],
  ['row', { a: { order: 1 }, b: { order: { type: 'Later' } }, c: {}, d: { order: -1 } }, 'd b c a'],
  ['fixed', { a: { zindex: 3, order: 1 }, b: { zindex: 2, order: 2 } }, 'b a'],
  [
    'app_bar',
    { a: button('trailing', 1), b: button('leading', 5), c: button('leading', 4) },
    'c b a',
  ],
  [
    'table_cross_axis',
    { a: cell('gone'), b: cell('y'), c: cell('x'), x: { axis_index: 1 }, y: { axis_index: 2 } },
    'c b a',
  ],
])('the children of a container with the layout %s stand in order', (layout, children, order) => {
  const elements = Object.fromEntries(
    Object.entries(children).map(([id, properties]) => [id, { properties }]),
  );
  const instances = open_view(elements).children.filter(
    ({ element }) => !'xy'.includes(element.id() ?? ''),
  );
  const { sort_fn } = LAYOUT_PROPERTIES[layout] ?? {};
  const ids = (all: typeof instances) => all.map((child) => child.element_id()).join(' ');
  expect(ids([...instances].sort(sort_fn))).toBe(order);
  // Reversed input must give the same result, so the equal orders of b and c in the column case
  // can't be settled by their earlier positions.
  expect(ids([...instances].reverse().sort(sort_fn))).toBe(order);
});
