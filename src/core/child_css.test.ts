/*
 * Checks the CSS that rows, columns and relative containers give a child. The CSS is computed
 * while the table of cases is built, so an exception there stops the whole file, not one case.
 */
import { expect, test } from 'vitest';
import { type Css, flex_element_properties, relative_element_properties } from './child_css';

/**
 * Minimum and maximum differ, so neither side counts as fixed. Without a maximum height, a group
 * that scrolls keeps 30px instead of growing.
 */
const sizes = { min_width: '20%', max_width: '50%', min_height: '30px', max_height: null };
/**
 * Equal limits fix the width at 80px, even where 'stretch' would otherwise give 'auto'.
 */
const one_size = { min_width: '80px', max_width: '80px', min_height: '40px', max_height: '40px' };

// Margins are summed: 5 and 7 give calc(100% - 12px).
test.each<[string, Css, Css]>([
  [
    'a row',
    flex_element_properties('row')({ ...sizes, margin_left: 5 }),
    { width: '20%', 'flex-grow': 1, height: '30px', 'margin-left': '5px', 'margin-top': '' },
  ],
  [
    'a row that stretches it',
    flex_element_properties('row')({ ...sizes, align_self: 'stretch', fit_width: true }),
    { width: 'max-content', 'flex-grow': 0, height: 'auto' },
  ],
  [
    'a column',
    flex_element_properties('column')({ ...sizes, margin_left: 5, margin_right: 7 }),
    { width: 'calc(100% - 12px)', 'flex-grow': 1, height: '30px' },
  ],
  [
    'a column, where it is a group',
    flex_element_properties('column')({ ...sizes, is_group: true }),
    { 'min-height': '30px', 'flex-grow': 1, 'flex-shrink': 0, height: 'auto' },
  ],
  [
    'a column, where it is a group that scrolls',
    flex_element_properties('column')({ ...sizes, is_group: true, scrolls: true }),
    { height: '30px' },
  ],
  [
    'a column, with one size and a fixed ratio',
    flex_element_properties('column')({
      ...one_size,
      align_self: 'stretch',
      has_fixed_aspect_ratio: true,
    }),
    { width: '80px', height: 'max-content', 'min-height': '', 'max-height': '', 'flex-shrink': 0 },
  ],
  [
    'a place of its own',
    relative_element_properties({ ...sizes, nonant_alignment: 'ac', margin_top: 4 }),
    { 'justify-self': 'start', 'align-self': 'end', height: 'calc(100% - 4px)' },
  ],
])('a child of %s', (_, css, expected) => {
  // Compares just the listed properties; an expected '' still requires the key to be there.
  expect(css).toMatchObject(expected);
});
