/*
 * Checks names and arithmetic of the boxes on a plain object that keeps its style in a record, so
 * no web page is needed.
 */
import { expect, test } from 'vitest';
import * as box from './box';

test('a dimension is found by what it measures', () => {
  expect(box.transform_dim('left', { axis: 'y' })).toBe('top');
  expect(box.transform_dim('width', { edge: 'inner' })).toBe('inner_width');
  expect(box.transform_dim('inner_right', { axis: 'y' })).toBe('inner_bottom');
  // The type is put between axis and edge, which gives a key that no dimension has.
  expect(() => box.get_dim({ ...box.dim_props('left'), type: 'css' })).toThrow(
    'unrecognized: xcssouternear',
  );
});

test('an element is measured and placed by its style', () => {
  const style: Record<string, string> = {
    left: '9.6px',
    width: '100px',
    top: 'auto',
    'padding-left': '3px',
    'border-left-width': '2px',
    'border-right-width': '4px',
  };
  const element = {
    css: (property: string, value?: string) => {
      if (value !== undefined) style[property] = value;
      return style[property] ?? '';
    },
    offset: () => ({ left: 30, top: 40 }),
  };
  // 9.6 is rounded to 10, and the width of 100 is added.
  expect(box.get(element, 'right')).toBe(110);
  // From 10 + 2 to 110 - 4, so 94.
  expect(box.get(element, 'inner_width')).toBe(94);
  expect(box.top(element)).toBe(0);
  expect(box.offset_right(element)).toBe(130);
  // Borders of 2 and 4 and one padding of 3; the missing padding counts as 0.
  expect(box.min_width(element)).toBe(9);
  box.set(element, 'left', 20);
  expect(style.left).toBe('20px');
});
