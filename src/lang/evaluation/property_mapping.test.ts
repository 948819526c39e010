/*
 * Checks how the names and values of properties are carried from one element version to another,
 * and which new names an old one turned into.
 */
import { expect, test } from 'vitest';
import { get_mapped_property, get_unmapped_properties, map_property } from './property_mapping';

// A null old name means that no step in the range renamed the property, and its value then passes
// unchanged. That holds for 1 to 5, which starts after the font step, and for 5 to 0, where the
// range is empty.
test.each([
  [0, 5, 'font_family', 'font_face', 'Lato:::bold', 'Lato'],
  [0, 5, 'font_weight', 'font_face', 'Lato:::bold', '700'],
  [0, 1, 'font_weight', 'font_face', 'A:::B:::custom', '400'],
  [0, 1, 'font_family', 'font_face', 'A:::B:::custom', 'A:::B'],
  [0, 1, 'font_family', 'font_face', 'Lato', 'Lato'],
  [0, 1, 'font_weight', 'font_face', 'Lato', null],
  [0, 1, 'font_weight', 'font_face', 'Lato:::300', '300'],
  [1, 2, 'padding_top', 'padding_vertical', 8, 8],
  [0, 1, 'padding_top', null, 8, 8],
  [1, 5, 'font_family', null, 'Lato', 'Lato'],
  [5, 0, 'font_family', null, 'Lato', 'Lato'],
])('from version %i to %i, %s was %s', (from, to, name, old_name, value, converted) => {
  expect(get_mapped_property(from, to, name)).toBe(old_name);
  expect(map_property(from, to, name, value)).toBe(converted);
});

test('an old property may live on as several', () => {
  const names = (old_name: string) => get_unmapped_properties(0, 5, old_name);
  expect(names('font_face')).toEqual(['font_family', 'font_weight']);
  expect(names('padding_vertical')).toEqual(['padding_bottom', 'padding_top']);
  expect(names('color')).toEqual([]);
});
