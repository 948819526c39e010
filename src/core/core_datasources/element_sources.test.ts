/*
 * Checks what expressions read when they ask about elements and cells, both as evaluated values
 * and as types known beforehand. Before each test a fresh view is opened from nested lists, a
 * section list and two loose texts. In that view a list starts with its one template, so the tests
 * that read values inside a list first make cells with add_cell and then walk down to an instance
 * by id. The type tests need no cells: they question the element's expression directly.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { value } from '../../../example/app/stored_forms';
import { open_view } from '../../../test/world';

// Hoisted above the imports, so that both globals are already set when the element modules are
// loaded.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import '@/core/core_elements';
import { registered_elements } from '@/core/core_elements/core_elements_utilities/element_registry';
import { GroupItem } from '@/core/core_elements/shared/group_item_node';
import { ElementInstance } from '@/core/element_instance';
import { get_group_by_ktype_id } from '@/db/query_utils';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { evaluate } from '@/lang/evaluation/evaluator';
import type { Expression } from '@/lang/expressions/Expression';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';

const asks = (source: string, properties = {}) => ({
  type: 'Text',
  properties: { text: value(source, properties) },
});
/**
 * With fetch_data the answer is the data that the cell shows; without it, as in `cell` above the
 * sections, the answer is the cell's own instance.
 */
const of_cell = (ancestor_type: string) =>
  asks('ElementAncestor', { ancestor_type, fetch_data: true });

/** A row of shelves, in each of which the titles of its books stand below each other. */
const shelves = {
  type: 'HorizontalList',
  properties: { group_type: 'number' },
  elements: {
    shelf: {
      type: 'HorizontalListItem',
      elements: {
        titles: {
          type: 'VerticalList',
          properties: { group_type: 'text', data_source: of_cell('HorizontalListItem') },
          elements: {
            title: {
              type: 'VerticalListItem',
              elements: {
                own: of_cell('VerticalListItem'),
                outer: of_cell('HorizontalListItem'),
                cell: asks('ElementAncestor', { ancestor_type: 'VerticalListItem' }),
                around: asks('ElementParent'),
                index: asks('CurrentCellsIndex'),
                sibling: asks('GetElement', { element_id: 'own' }),
              },
            },
          },
        },
      },
    },
  },
};
const sections = {
  type: 'SectionList',
  properties: { group_type: 'date' },
  elements: {
    header: {
      type: 'SectionHeader',
      properties: { fn: 'month', message: 'month' },
      elements: { month: of_cell('SectionHeader') },
    },
  },
};

const repeated = {
  field_names: { group_type: {} },
  can_have_children: true,
  is_repeating: true,
};
const types = ['HorizontalList', 'VerticalList', 'SectionList', 'HorizontalListItem'];

let view: ElementInstance;
beforeEach(() => {
  view = open_view(
    {
      shelves,
      sections,
      alone: of_cell('VerticalListItem'),
      inside: asks('GetElement', { element_id: 'own' }),
    },
    {
      definitions: {
        ...Object.fromEntries(types.map((type) => [`Element:${type}`, repeated])),
        'Element:VerticalListItem': repeated,
        'Element:SectionHeader': { field_names: { fn: {}, message: {} }, can_have_children: true },
        'Element:GroupItem': registered_elements.GroupItem,
      },
    },
  );
});

const element = (id: string) => or_throw().app().element(id) as GenericElement;
/**
 * Looks at direct children only, so a nested element is reached one level at a time. The cast
 * hides that an unknown id gives undefined.
 */
const child = (instance: ElementInstance, id: string) =>
  instance.children.find((one) => one.element.id() === id) as ElementInstance;

/** A cell of the list, for its one template, that shows the item. */
function add_cell(list: ElementInstance, num: number, item: AuthorValue): ElementInstance {
  const [template] = list.children as [ElementInstance];
  const cell = new ElementInstance(new GroupItem(template, 0, num, list), 'run');
  cell.register_self(list);
  // `num` counts from zero and the stored index from one: the cell added with 4 holds 5, the
  // number that the index text is expected to show.
  cell.state('cell_index', num + 1);
  cell.message('set_group_data', item);
  return cell;
}

/** What the text shows, and the id of its type. */
const read = (instance: ElementInstance) =>
  evaluate(instance.element.property('text').json._raw(), { element: instance });

test('in a list inside the cell of another, each element is answered by the cell that it means', () => {
  const shelf = add_cell(child(view, 'shelves'), 1, 7);
  // The inner cell has to be added to the titles list found within the shelf's cell, not to the
  // one under the template; otherwise the outer text would have no cell showing 7 above it.
  const title = add_cell(child(shelf, 'titles'), 4, 'Emma');
  expect(read(child(title, 'own'))).toEqual(['Emma', 'text']);
  expect(read(child(title, 'outer'))).toEqual([7, 'number']);
  expect(read(child(title, 'around'))[0]).toBe('Emma');
  expect(read(child(title, 'index'))).toEqual([5, 'number']);
  expect(read(child(title, 'cell'))[0]).toBe(title);
  expect(read(child(title, 'sibling'))[0]).toBe(child(title, 'own'));
  // This text stands outside of the lists, so no ancestor matches: the value is null and there is
  // no type at all.
  expect(read(child(view, 'alone'))).toEqual([null, undefined]);
});

test('a section shows the row of its group', () => {
  // Built from the same field type and the same month grouping as the section header, so both must
  // arrive at the same type id.
  const row_type = get_group_by_ktype_id('date', [{ fn: 'month', message: 'month' }], []);
  const header = add_cell(child(view, 'sections'), 0, { grouping0: 5 });
  const [row, ktype_id] = read(child(header, 'month'));
  expect([row.child('grouping0').get(), ktype_id]).toEqual([5, row_type]);
});

test.each([
  ['own', 'text'],
  ['outer', 'number'],
  ['month', 'struct'],
  ['cell', 'element.title'],
  ['index', 'number'],
  ['sibling', 'element.own'],
  ['inside', 'null'],
  ['alone', 'null'],
])('the type of what %s shows is known before it is shown: %s', (id, ktype_id) => {
  const expression = element(id).property('text') as Expression;
  // A struct's id goes on after that word, so it is cut to the bare word before comparing; other
  // ids are compared whole.
  expect(
    expression
      .get_ktype?.()
      .id()
      .replace(/^struct.*/, 'struct'),
  ).toBe(ktype_id);
});

test('the conditions of a style read what every element of its type has', () => {
  const names = (type: string) => ktypes.get(`style.${type}`).plugin.get_message_names();
  expect(names('Button')).toEqual(
    expect.arrayContaining(['isnt_clickable', 'get_width', 'is_hovered']),
  );
  // An unknown element type gives an empty list of names instead of an error.
  expect(names('nosuch')).toEqual([]);
});
