/*
 * Checks how instances come into being and find each other: children made on first reading,
 * failures while making them, the modes, the namespaces of list cells, and lookups of elements not
 * drawn yet. The tests describe views as plain objects and pass element types as `definitions`.
 * `List` and `add_cell` together act as a list that draws its own children, with one namespace for
 * each cell.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { open_view } from '../../../test/world';

vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import type { GenericElement } from '@/lang/elements/GenericElement';
import * as logger from '@/logger';
import { autorun, Box } from '@/u/shared/async/autorun';
import { ElementInstance, type InstanceMode } from '.';

afterEach(() => {
  vi.restoreAllMocks();
});

const ids = (instances: readonly ElementInstance[]) => instances.map((one) => one.element_id());

/** A list whose cells are groups that stand for one item each. */
const List = {
  field_names: {},
  can_have_children: true,
  draws_own_children: true,
  // Empty, so that reading the list's children makes none and the tests decide which cells exist.
  register_children() {},
};
const a_list = { list: { type: 'List', elements: { text: { type: 'Text' } } } };

/** A cell as a list makes it: found by an id of its own, with a namespace for what it holds. */
function add_cell(list: ElementInstance, item: string): ElementInstance {
  // The cell shares the list's element and would have its id too. The replaced `element_id`
  // therefore has to be in place before `register_self` enters the cell under it.
  const cell = new ElementInstance(list.element, 'run');
  vi.spyOn(cell, 'element_id').mockReturnValue(`list_group_item_${item}`);
  // Has to come before the children are registered, so that their ids go into the cell's own map.
  // Otherwise the `text` of two cells would compete for one key in the view.
  cell.split_namespace();
  cell.register_self(list);
  list.children.push(cell);
  cell._default_register_children(list.element.elements());
  return cell;
}

test('children exist once somebody reads them, who does not depend on how they are made', () => {
  const visits = Box(0);
  // What is read here while an instance is made must not become a dependency of whoever reads
  // `children`.
  const register = vi.fn(() => visits());
  const definitions = { 'Element:Text': { field_names: {}, register } };
  const page = open_view({ a: { type: 'Text' }, b: { elements: { c: {} } } }, { definitions });
  const key = page.get_children_registered_key();
  // `current_children` only looks, whereas `children` makes what is missing and so turns the key.
  expect([page.current_children, key.is_turned()]).toEqual([[], false]);

  const read = vi.fn(() => page.children);
  autorun(read);
  visits(1);
  expect([ids(page.children), key.is_turned()]).toEqual([['a', 'b'], true]);
  // Reading the page's children goes one level down: `c` inside `b` is not made, and the count is
  // 2 rather than 3.
  expect([page.children[1]?.current_children, page.total_descendants()]).toEqual([[], 2]);
  expect(register).toHaveBeenCalledOnce();
  expect(read).toHaveBeenCalledOnce();
});

test('an element that can not be made costs no other its place, and its owner is told', () => {
  const report = vi.spyOn(logger, 'owner_error').mockReturnValue();
  const end = vi.fn();
  const Broken = {
    field_names: {},
    register(instance: ElementInstance) {
      // Added before the throw, so a call of `end` shows that the half-made instance was destroyed
      // and not merely dropped.
      instance.on_destroy(end);
      throw new Error('a broken plugin');
    },
  };
  const elements = { a: {}, b: { type: 'Broken', name: 'My chart' }, c: {} };
  const page = open_view(elements, { definitions: { 'Element:Broken': Broken } });
  const key = page.get_children_registered_key();
  expect(ids(page.children)).toEqual(['a', 'c']);
  // The key turns despite the failure, else those who wait for the children would wait forever.
  expect(key.is_turned()).toBe(true);
  expect(end).toHaveBeenCalledOnce();
  expect(page.find_instance_by_id_no_retry('b')).toBeNull();
  expect(report.mock.calls[0]?.[1]).toMatchObject({ element_id: 'b' });
  expect(report.mock.calls[0]?.[1]?.display).toContain('My chart');
});

// Columns: the mode, the ids of the children made, and what a lookup of `a` gives. A thumbnail
// leaves out the element hidden on page load, and finds nothing by id even though `a` exists.
test.each<[InstanceMode, string[], string | undefined]>([
  ['edit', ['a', 'hidden'], 'a'],
  ['thumbnail', ['a'], undefined],
])('in mode %s the elements %j exist at once', (mode, children, found) => {
  const is_visible_on_page_load = (node: GenericElement) => node.id() !== 'hidden';
  const Group = { field_names: {}, is_visible_on_page_load };
  const { element } = open_view({ a: {}, hidden: {} }, { definitions: { 'Element:Group': Group } });
  // The opened view only supplies the element; the page under test is made by hand, as the mode is
  // fixed in the constructor.
  const page = new ElementInstance(element, mode);
  page.split_namespace();
  page.register();
  expect(ids(page.current_children)).toEqual(children);
  expect(page.find_instance_by_id_no_retry('a')?.element_id()).toBe(found);
  expect(() => new ElementInstance(element, 'page' as InstanceMode)).toThrow('unrecognized: page');
});

test('elements have their ids, within what has a namespace of its own', () => {
  const page = open_view(a_list, { definitions: { 'Element:List': List } });
  const [list] = page.children as [ElementInstance];
  // Both texts come from the same element, so only the id of the cell before the colon tells their
  // unique strings apart.
  const [one, two] = ['one', 'two'].map((item) => add_cell(list, item).children[0]);
  expect([list, one, two].map(String)).toEqual(
    ['List', 'Text', 'Text'].map((type) => `ElementInstance:${type}`),
  );
  expect([list, one, two].map((instance) => instance?.toUniqueString())).toEqual([
    'list',
    'list_group_item_one:text',
    'list_group_item_two:text',
  ]);
  expect(one?.find_instance_by_id_no_retry('text')).toBe(one);
  // The cell's own namespace comes first, then the view's. The first cell is entered in both but
  // listed once, at its inner place.
  expect(ids(one?.get_visible_instances() ?? [])).toEqual([
    'list_group_item_one',
    'text',
    'view',
    'list',
    'list_group_item_two',
  ]);
});

test('a cell that ends is forgotten by the view, but finds what it held', () => {
  const page = open_view(a_list, { definitions: { 'Element:List': List } });
  const [list] = page.children as [ElementInstance];
  const cell = add_cell(list, 'one');
  const [text] = cell.children;
  const known = page.get_namespace()?.size;
  cell.destroy();
  // Only the cell's own entry leaves the view's map, as its text was never entered there.
  expect(page.get_namespace()?.size).toBe((known ?? 0) - 1);
  // The cell had begun to end before its text did, so the text's entry in the cell's map was left
  // alone.
  expect(text?.find_instance_by_id_no_retry('text')).toBe(text);

  // The second cell takes over the key of the first. When the old one leaves, it may delete the
  // key only if it still leads to itself, else the renewed cell would be lost.
  const [old, renewed] = [add_cell(list, 'same'), add_cell(list, 'same')];
  old.destroy();
  expect(page.find_instance_by_id_no_retry('list_group_item_same')).toBe(renewed);
});

test('a computation finds an element that nobody has drawn yet', async () => {
  const inner = { elements: { inner: { elements: { deep: { type: 'Text' } } } } };
  const page = open_view({ asking: { type: 'Text' }, outer: inner });
  const [asking, outer] = page.children as [ElementInstance, ElementInstance];
  const found: (string | undefined)[] = [];
  autorun(() => {
    found.push(asking.find_instance_by_id('deep')?.element_id());
  });
  // The lookup stops the run before `push` and merely queues the making of what is missing, so
  // `outer` has no children yet. Later the instances down to `deep` are made and the computation
  // runs again.
  expect([found, outer.current_children]).toEqual([[], []]);
  await expect.poll(() => found).toEqual(['deep']);
  // No element has this id, so there is nothing to make or wait for, and the answer is null at
  // once.
  expect(asking.find_instance_by_id('no such element')).toBeNull();
  expect(asking.find_instance_by_id('')).toBeNull();
});

test('an element can be a part of itself, which it then knows', () => {
  const custom = { type: 'Text', properties: { custom_id: 'outer' } };
  const page = open_view({ outer: { elements: { inner: custom } }, beside: custom });
  // The page gives `beside` before `outer`, though the view names them the other way round.
  const [beside, outer] = page.children;
  const [inner] = outer?.children ?? [];
  // `inner` and `beside` both refer to `outer`, but only `inner` lies within it. The reference
  // alone does not count as nesting.
  expect([outer, inner, beside].map((instance) => instance?.is_self_nested_custom())).toEqual([
    false,
    true,
    false,
  ]);
});
