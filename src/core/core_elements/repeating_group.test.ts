/*
 * Checks the repeating group through real element instances opened in a small test world. `open`
 * builds a page with one list and returns its instance, `operators` collects the messages that the
 * list adds, and the tests compare page counts, cell sizes, column counts, nesting errors and the
 * guard against data that keeps alternating. The layout version passed to `open` picks between the
 * two sets of rules.
 */
import { afterEach, expect, test, vi } from 'vitest';

// Imports run before ordinary statements, so these globals are set in `vi.hoisted`, which runs
// earlier still; modules that read them while loading find them there.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import '.';
import type { ElementInstance } from '@/core/element_instance';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { open_view } from '../../../test/world';
import { registered_elements } from './core_elements_utilities/element_registry';
import {
  _get_cell_height,
  _get_cell_width,
  _get_separator_width,
  check_astable_loop,
  get_fixed_cell_rg_column_count,
} from './shared/repeating_groups';

// Only the last test fakes the clock, but this restores it even when that test fails.
afterEach(() => vi.useRealTimers());

/** On a page of that layout. */
function open(properties: object, version = 1): ElementInstance {
  // The version becomes the app's base responsive version. The first child is the list itself.
  const [list] = open_view(
    { list: { type: 'RepeatingGroup', properties } },
    {
      definitions: { 'Element:RepeatingGroup': registered_elements.RepeatingGroup },
      lib: { kestro_version: () => 30 },
      app: { settings: { client_safe: { base_responsive_version: version } } },
    },
  ).children as [ElementInstance];
  return list;
}

function operators(list: ElementInstance): Record<string, MessageSpec> {
  const messages: Record<string, MessageSpec> = {};
  list.element.add_specific_messages(messages);
  return messages;
}

// In version 1 a list has pages only with both rows and columns fixed; in version 0 the layout
// style decides.
test.each<[version: number, properties: object, has_pages: boolean]>([
  [1, { fixed_rows: true, fixed_columns: true }, true],
  [1, { fixed_rows: true, fixed_columns: false }, false],
  [0, { layout_style: 'limit_items' }, true],
  [0, { layout_style: 'infinite_scroll' }, false],
])('with layout %i and %j a list has pages: %s', (version, properties, has_pages) => {
  expect(Object.keys(operators(open(properties, version)))).toEqual([
    'get_list_data',
    'get_loading_status',
    ...(has_pages ? ['page_number', 'is_first_page', 'is_last_page'] : []),
  ]);
});

test('a list tells on which of its pages it is', () => {
  const list = open({ rows: 2, columns: 2 });
  list.state('list_data', { length: () => 12 });
  const { page_number, is_first_page, is_last_page } = operators(list) as AuthorValue;
  // Two rows by two columns make 4 items a page, so 12 items fill 3 pages. Starting at 0 is page 1
  // and at 8 is page 3; 9 falls inside a page and is rounded up to 4, which still counts as last.
  const told = [0, 8, 9].map((first) => {
    list.state('show_range', first);
    return [page_number, is_first_page, is_last_page].map((one) => one.fn(list));
  });
  expect(told).toEqual([
    [1, true, false],
    [3, false, true],
    [4, false, true],
  ]);
});

const solid = { border_style: 'solid', border_width: 1 };
const sides = {
  four_border_style: true,
  border_style_left: 'solid',
  border_width_left: 3,
  border_style_right: 'none',
  border_width_right: 5,
};

// With 1 column and 4 rows by default, the first case gives 300 and 350 / 4, its separator being
// off. In the second, borders take 2 and the separators 2 across and 3 down: 296 and 345. In the
// third only the left border counts, as the right one's style is 'none': 300 - 3 - 2 = 295, and
// 350 - 3 = 347 down.
test.each<[object, separator: number, width: number, height: number]>([
  [{ separator_style: 'none', separator_width: 5 }, 0, 300, 87.5],
  [{ columns: 3, ...solid }, 1, 296 / 3, 345 / 4],
  [{ columns: 3, ...sides }, 1, 295 / 3, 347 / 4],
])('cells share what borders and separators leave of %j', (properties, ...sizes) => {
  const { element } = open({ width: 300, height: 350, ...properties }, 0);
  expect(
    [_get_separator_width, _get_cell_width, _get_cell_height].map((get) => get(element)),
  ).toEqual(sizes);
});

test('a list in another one turns its pages by one column until its width is known', () => {
  const page = open({ columns: 3 }, 0);
  // Without an instance the answer is 1 as well; a list straight on the page uses its `columns`
  // property.
  expect([get_fixed_cell_rg_column_count(), get_fixed_cell_rg_column_count(page)]).toEqual([1, 3]);
  const [group] = open_view(
    { group: { elements: { list: { type: 'RepeatingGroup', properties: { columns: 3 } } } } },
    { definitions: { 'Element:RepeatingGroup': registered_elements.RepeatingGroup } },
  ).children as [ElementInstance];
  const [nested] = group.children as [ElementInstance];
  expect(get_fixed_cell_rg_column_count(nested)).toBe(1);
  // Sets `columns` on the instance, not the property, which stays 3: the nested list follows the
  // instance's count.
  Object.assign(nested, { columns: 2 });
  expect(get_fixed_cell_rg_column_count(nested)).toBe(2);
});

test.each<[string, above: string, number]>([
  ['right inside another one', 'vertical_extendable', 1],
  ['in one that shows all its items', 'show_all', 0],
])('a list that grows with the page is told of %s', (_place, layout_style, count) => {
  const growing = { layout_style: 'vertical_extendable' };
  const list = (properties: object, elements = {}) => ({
    type: 'RepeatingGroup',
    properties,
    elements,
  });
  // The outermost list grows with the page in both cases, so the differing results show that the
  // nearest list above decides.
  const inner = { inner: list(growing) };
  const middle = { group: { elements: { middle: list({ layout_style }, inner) } } };
  const page = open_view(
    { outer: list(growing, middle) },
    { definitions: { 'Element:RepeatingGroup': registered_elements.RepeatingGroup } },
  );
  const found = page.element.find_elements_custom('RepeatingGroup').to_array();
  const element = found.find((one) => one.id() === 'inner') as GenericElement;
  const report = vi.fn();
  element.E.check_for_errors?.(element, report);
  expect(report).toHaveBeenCalledTimes(count);
});

test('data that comes back for the twelfth time within a second is told of', () => {
  vi.useFakeTimers();
  const list = open({});
  // Each round passes both values once, so `times` is how often each of them comes back. Passing
  // the returned memory on continues the count.
  const give = (times: number, memory = new Map()) => {
    for (let time = 0; time < times; time++) {
      for (const value of [['a'], ['b']]) check_astable_loop(list, value, memory);
    }
    return memory;
  };
  // Eleven rounds pass without an error; one more with the same memory throws.
  const memory = give(11);
  expect(() => give(1, memory)).toThrow('Astable data source in repeating group');
  // Moves the faked clock just past a second, after which the same memory accepts eleven rounds
  // again.
  vi.advanceTimersByTime(1001);
  expect(() => give(11, memory)).not.toThrow();
});
