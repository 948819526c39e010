/*
 * Checks the searches that go up from an element, both over the stored tree and over running
 * instances. One small app of two pages is opened once and shared by all the tests. at() fetches a
 * stored element from it, and shown() builds an instance together with its ancestors.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { open_world, show_element } from '../../../test/world';

// Hoisted above the imports, so modules that look for window while loading already find it.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));

import type { ElementInstance } from '@/core/element_instance';
import type { ApplicationVersion } from '@/lang/app/ApplicationVersion';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import {
  context_parent_ktype,
  get_ancestor_element,
  get_runmode_element_ancestor_instance,
  get_runtime_parent,
  is_element_visible,
} from './element_ancestors';

/** Elements by id, a type and a digit, with what they hold. */
type Tree = { [id: string]: Tree };

const pages: Tree = {
  Page1: {
    Table1: { TableMainAxis1: {}, TableCrossAxis1: { TableCell1: { Text1: {} } } },
    RepeatingGroup1: { Text2: {}, GroupItem1: { Group1: { Text3: {} } } },
    Group2: { Text4: {} },
  },
  Page2: { Text5: {} },
};
/**
 * The cell names its main axis here. In the tree that axis is no ancestor of the cell but lies in
 * another branch of the table.
 */
const properties: Record<string, object> = {
  Table1: { group_type: 'text' },
  TableCell1: { cell_main_axis_id: 'TableMainAxis1' },
  Group2: { group_type: 'number' },
};

const store = (tree: Tree): AuthorValue =>
  Object.fromEntries(
    Object.entries(tree).map(([id, inside]) => {
      // Cuts one character, TableCell1 to TableCell, so an id must end in exactly one digit.
      const type = id.slice(0, -1);
      return [id, { id, type, properties: properties[id] ?? {}, elements: store(inside) }];
    }),
  );

let app: ApplicationVersion;
beforeAll(() => {
  // Marks both containers as repeating, which the tests of runtime parents and of visibility
  // depend on.
  const repeats = { is_repeating: true, field_names: {} };
  const definitions = { 'Element:RepeatingGroup': repeats, 'Element:Table': repeats };
  app = open_world({ app: { pages: store(pages) }, definitions });
});

const at = (id: string) => app.element(id) as GenericElement;

/**
 * Shows the parents first, up to the page: for Text4 that is Page1, Group2, Text4. Each call
 * builds a fresh chain.
 */
function shown(id: string): ElementInstance {
  const parent = at(id).parent();
  return show_element(at(id), parent && shown(parent.id() as string));
}

// The search includes the element itself, as Text3 shows. Text1 reaches TableMainAxis1 through the
// id stored on its cell.
test.each([
  ['Group', 'Text3', 'Group1'],
  ['Text', 'Text3', 'Text3'],
  ['TableMainAxis', 'Text1', 'TableMainAxis1'],
  ['TableMainAxis', 'Text4', undefined],
  ['Table', 'Text4', undefined],
])('the nearest %s of %s is %s', (type, id, nearest) => {
  expect(get_ancestor_element(type, at(id))?.id()).toBe(nearest);
});

test.each([
  ['VerticalListItem', 'GroupItem1', 'Text3 Group1 GroupItem1'],
  [['Page', 'Group'], 'Group1', 'Text3 Group1'],
  ['Table', undefined, 'Text3 Group1 GroupItem1 RepeatingGroup1 Page1 '],
])('going up from a shown text to a %s ends at %s', (types, nearest, way) => {
  // An undefined visit joins as an empty string, so the space after Page1 in the last case proves
  // one final call with no instance.
  const visited: (string | null | undefined)[] = [];
  const found = get_runmode_element_ancestor_instance(types, shown('Text3'), (instance) =>
    visited.push(instance?.element.id()),
  );
  expect([found?.element.id(), visited.join(' ')]).toEqual([nearest, way]);
});

// The search starts above the element, so RepeatingGroup1 doesn't count as its own container.
test('the repeating container of an element is found around it', () => {
  const parent_of = (id: string) => get_runtime_parent({ element: shown(id) })?.element.id();
  expect(['Text3', 'Text1', 'Text4', 'RepeatingGroup1'].map(parent_of)).toEqual([
    'RepeatingGroup1',
    'Table1',
    undefined,
    undefined,
  ]);
});

// Looking out of a repeating group works, looking into one from outside doesn't, and another page
// is out of reach.
test.each([
  ['Text2', 'Text3', true],
  ['Text2', 'Text4', false],
  ['Text4', 'Text2', true],
  ['Text5', 'Text4', false],
])('whether %s can be seen from %s: %s', (id, from, is_visible) => {
  expect(is_element_visible(at(id), at(from))).toBe(is_visible);
});

// TableCell1 has no group_type and gets 'text' from Table1; RepeatingGroup1 has none either, hence
// null for Text2.
test('the type of what a group shows; a cell shows what its table does', () => {
  expect(['Text4', 'TableCell1', 'Text2'].map((id) => context_parent_ktype(at(id)))).toEqual([
    'number',
    'text',
    null,
  ]);
});
