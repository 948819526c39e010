/*
 * Checks the CSS that a repeating group gives its grid and its cells. Each case opens a view with
 * a single list, then compares both style objects at once, since a minimum size or gap that leaves
 * one of them has to turn up in the other.
 */
import { expect, test, vi } from 'vitest';

// Vitest runs this before the imports. A plain assignment would come after them, too late for
// modules that read these globals as they load.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import '@/core/core_elements';
import { registered_elements } from '@/core/core_elements/core_elements_utilities/element_registry';
import type { ElementInstance } from '@/core/element_instance';
import { open_view } from '../../../test/world';
import { cell_style, grid_style } from './repeating_group_styles';

/**
 * Builds the view from the registered definition, so properties that a case leaves out take the
 * element's defaults.
 */
function open(properties: object): ElementInstance {
  const [list] = open_view(
    { list: { type: 'RepeatingGroup', properties } },
    {
      definitions: { 'Element:RepeatingGroup': registered_elements.RepeatingGroup },
      app: { settings: { client_safe: { base_responsive_version: 1 } } },
      lib: { kestro_version: () => 30 },
    },
  ).children as [ElementInstance];
  return list;
}

/**
 * Undoes the defaults that fix rows and columns. The fixed grid below leaves this out and relies
 * on them.
 */
const free = { fixed_rows: false, fixed_columns: false, separator_style: 'none' };
/**
 * Two different numbers, so that swapping the row and column gap would fail a case.
 */
const gaps = { row_cell_gap: 8, column_cell_gap: 4 };
const sizes = { cell_min_width_css: '200px', cell_min_height_css: '60px' };
const equal = 'minmax(0, 1fr)';

// Each entry holds a name, the properties, the expected grid and the expected cell. With flowing
// columns, 200px appears in the grid's tracks and the cell's min-width is empty; with fixed rows
// it is the other way round.
test.each<[string, properties: object, grid: object, cell: object]>([
  [
    'a fixed grid',
    { rows: 2, columns: 3, separator_style: 'solid', separator_width: 3 },
    {
      gap: '3px',
      'grid-template-rows': `repeat(2, ${equal})`,
      'grid-template-columns': `repeat(3, ${equal})`,
      'grid-auto-flow': 'row',
    },
    { 'min-width': '', 'min-height': '', 'box-sizing': 'content-box' },
  ],
  [
    'as many columns as have room',
    { ...free, ...sizes },
    {
      gap: '0px',
      'grid-auto-rows': 'minmax(max-content, 60px)',
      'grid-template-columns': 'repeat(auto-fill, minmax(200px, 1fr))',
      'grid-auto-flow': 'row',
    },
    { 'min-width': '', 'min-height': '60px', 'box-sizing': 'content-box' },
  ],
  [
    'rows that go on to the side',
    { ...free, ...sizes, fixed_rows: true, rows: 2, auto_fit_column: true },
    {
      gap: '0px',
      'grid-template-rows': `repeat(2, ${equal})`,
      'grid-auto-columns': 'minmax(max-content, 1fr)',
      'grid-auto-flow': 'column',
    },
    { 'min-width': '200px', 'min-height': '', 'box-sizing': 'content-box' },
  ],
  [
    'a row that wraps',
    {
      ...free,
      ...gaps,
      scroll_direction: 'flex_row',
      cell_min_width_css: '25%',
      auto_fit_row: true,
    },
    { 'column-gap': '4px', 'row-gap': '8px', 'align-content': 'stretch' },
    { 'min-width': '25%', 'min-height': '100px', 'box-sizing': 'border-box', 'flex-grow': 0 },
  ],
  [
    'a masonry, whose cells bring the gaps between its rows',
    { ...free, ...gaps, ...sizes, masonry: true },
    {
      'column-gap': '4px',
      'grid-auto-rows': 'max-content',
      'grid-template-columns': 'repeat(auto-fill, minmax(200px, 1fr))',
      'grid-auto-flow': 'row',
    },
    {
      'min-width': '',
      'min-height': '60px',
      'padding-top': '8px',
      'box-sizing': 'content-box',
    },
  ],
])('%s', (_kind, properties, grid, cell) => {
  // The layout comes first, so a case could override it. As a column it stays out of the branch
  // for the fixed layout, which the case of rows going to the side depends on.
  const list = open({ container_layout: 'column', ...properties });
  // toEqual passes over keys that are undefined, but a row-gap with a value in the masonry case
  // would fail.
  expect([grid_style(list), cell_style(list)]).toEqual([grid, cell]);
});
