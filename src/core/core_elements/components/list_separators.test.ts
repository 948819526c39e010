/*
 * Checks the line between entries and the gap around them on a real VerticalList, opened with its
 * registered definition, so that the properties are read as they are for any element.
 */
import { expect, test, vi } from 'vitest';

// Runs before the imports below are evaluated, so the modules they load already find these
// globals.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import '..';
import type { ElementInstance } from '@/core/element_instance';
import { open_view } from '../../../../test/world';
import { registered_elements } from '../core_elements_utilities/element_registry';
import { getItemGap, getSeparatorDiv } from './list_separators';

const open = (properties: object): ElementInstance => {
  const [list] = open_view(
    { list: { type: 'VerticalList', properties } },
    {
      definitions: { 'Element:VerticalList': registered_elements.VerticalList },
      lib: { kestro_version: () => 30 },
    },
  ).children as [ElementInstance];
  return list;
};

/**
 * Shared by the cases that draw a line; the two zeros keep a flex container from changing its
 * thickness.
 */
const line = { 'flex-shrink': 0, 'flex-grow': 0, 'background-color': '#969696' };

test.each<[object, first: boolean, object]>([
  [{ separators: 'none' }, true, {}],
  [{ separators: 'full' }, false, { ...line, height: '0.3px' }],
  [
    {
      separators: 'inset',
      separator_inset: 20,
      separator_width: 2,
      padding_left: 16,
      padding_right: 16,
    },
    true,
    {
      ...line,
      height: '2px',
      position: 'absolute',
      width: 'calc(100% - 52px)',
      'margin-left': '20px',
    },
  ],
])('the line of %j, first: %s', (properties, first, style) => {
  // For the inset line, 52px is the inset of 20 plus both paddings of 16.
  expect(getSeparatorDiv(open(properties), first)).toEqual(style);
});

test('entries keep a distance only where they are to', () => {
  // The same 9 is given both times, so only the switch can make the second gap 0px.
  const gaps = [true, false].map((use_item_gap) =>
    getItemGap(open({ use_item_gap, item_row_gap: 9 })),
  );
  expect(gaps).toEqual(['9px', '0px']);
});
