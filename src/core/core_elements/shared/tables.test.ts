/*
 * Checks the letters and places of table axes, and the style a cross axis gets when its height is
 * fixed, fits its cells or grows. The axes are plain records that open_view turns into elements
 * and instances.
 */
import { expect, test, vi } from 'vitest';
import { open_view } from '../../../../test/world';
import { crossAxisStyling, getLetterIndex, getRelativeIndex } from './tables';

// Hoisted above the imports, so that window already exists while the imported modules load.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));

// The letters carry over without a zero: for 702, 702 / 26 - 1 gives 26, which is "AA", and the
// remainder 0 adds another "A".
test.each([
  [0, 'A'],
  [25, 'Z'],
  [26, 'AA'],
  [51, 'AZ'],
  [52, 'BA'],
  [701, 'ZZ'],
  [702, 'AAA'],
])('the column at %d has the letters %s', (index, letters) =>
  expect(getLetterIndex(index)).toBe(letters),
);

const axis = (type: string, properties: object) => ({ type, properties });

test('axes have their places among those of their kind', () => {
  // b and c share index 1 and c is written first, yet b is expected before it, so a tie must not
  // fall back on the order of writing.
  const { children } = open_view({
    c: axis('TableMainAxis', { axis_index: 1 }),
    b: axis('TableMainAxis', { axis_index: 1 }),
    row: axis('TableCrossAxis', { axis_index: 0 }),
    a: axis('TableMainAxis', { axis_index: 0 }),
  });
  const places = children.map(({ element }) => [element.id(), getRelativeIndex(element)]);
  expect(Object.fromEntries(places)).toEqual({ a: 0, b: 1, c: 2, row: 0 });
});

test.each([
  ['fixed', { single_height: true }, { height: '40px', 'flex-grow': 0 }],
  [
    'as high as its cells',
    { fit_height: true },
    { height: 'max-content', 'min-height': '40px', 'max-height': '', 'flex-grow': 0 },
  ],
  ['growing', {}, { height: '40px', 'min-height': '40px', 'max-height': '', 'flex-grow': 1 }],
])('a row is %s', (_, properties, expected) => {
  const definition = { field_names: {}, uses_css_responsive: true, can_fit_height: true };
  const definitions = { 'Element:TableCrossAxis': definition };
  const elements = { row: axis('TableCrossAxis', { min_height_css: '40px', ...properties }) };
  const [row] = open_view(elements, { definitions }).children;
  if (!row) throw new Error('There is no row');
  // Merges the styles in list order, so a later one wins over an earlier one.
  const style = Object.assign({}, ...crossAxisStyling(row.element).map(({ fn }) => fn(row)));
  expect(style).toMatchObject(expected);
});
