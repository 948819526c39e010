/*
 * Builds the rows of the element panel for a small stored app and checks which of them show, what
 * they ask of the editor and what they report to analytics. Before each test a new host is made,
 * the view is opened on it and the shared list of events is emptied. The host records the calls it
 * gets, and told() gives them back in order.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { editor_host } from '../../test/editor_host';
import { open_view, type StoredElements } from '../../test/world';

// Hoisted code runs before the imports, so modules that look for a window while they load find
// one.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));

import { evaluate_condition } from '@/client/debugger/evaluate_condition';
import { or_throw } from '@/lib';
import * as actions from './element_panel_actions';
import type { EditedElement } from './host';

/**
 * A cell is stored in the row but names its column by cell_main_axis_id: cell_a belongs to column
 * a.
 */
const cells: StoredElements = {
  cell_a: { type: 'TableCell', properties: { cell_main_axis_id: 'a' } },
  cell_b: { type: 'TableCell', properties: { cell_main_axis_id: 'b' } },
};
const elements: StoredElements = {
  group: {},
  list: { type: 'VerticalList' },
  table: {
    type: 'Table',
    elements: {
      a: { type: 'TableMainAxis' },
      b: { type: 'TableMainAxis' },
      row: { type: 'TableCrossAxis', elements: cells },
    },
  },
};

let host: ReturnType<typeof editor_host>;
const events: unknown[] = [];

beforeEach(() => {
  host = editor_host();
  events.length = 0;
  const types = ['Table', 'TableMainAxis', 'TableCrossAxis', 'TableCell', 'VerticalList'];
  const type = { field_names: {}, can_have_children: true };
  open_view(elements, {
    lib: { ...host.lib, appname: () => 'shop' },
    definitions: {
      ...Object.fromEntries(types.map((name) => [`Element:${name}`, type])),
    },
  });
  vi.stubGlobal('vantor_analytics', { track: (...event: unknown[]) => events.push(event) });
});

const find = (id: string) => or_throw().app().element(id) as EditedElement;
/**
 * The order matters, as a test below takes the rows apart by position.
 */
const panel = (element: EditedElement) => [
  actions.delete_element_property(element),
  actions.select_parent_property(element),
  actions.reveal_in_tree_property(element),
  actions.lock_in_editor_property(element),
  actions.replace_element_property(element),
];
/**
 * Rows without a caption on a button are listed by name, hence select_parent and lock_in_editor in
 * the expected lists.
 */
const shown = (id: string) =>
  panel(find(id))
    .filter((row) => evaluate_condition(row.condition, find(id)))
    .map((row) => row.button_caption ?? row.name);

const [REVEAL, LOCK] = ['Reveal in the Elements tree', 'lock_in_editor'];

test('a part of a table, and a list, stay what they are', () => {
  // Only the group gets Replace: the list and the table are ruled out by their types, and a is a
  // part of the table.
  expect(['group', 'list', 'table', 'a'].map(shown)).toEqual([
    ['Delete', 'select_parent', REVEAL, LOCK, 'Replace'],
    ['Delete', 'select_parent', REVEAL, LOCK],
    ['Delete table', 'select_parent', REVEAL, LOCK],
    ['Delete', 'select_parent', REVEAL, LOCK],
  ]);
  // In this mode the conditions of delete, lock and replace fail; the other two rows have no
  // condition and stay.
  host.page.responsive_mode = 'responsive';
  expect(shown('group')).toEqual(['select_parent', REVEAL]);
});

test('each row does its part, and tells of it', () => {
  // Must be set before the panel is built, because the lock row reads its default at that moment.
  host.page.locked.group = true;
  const [remove, select, reveal, lock, replace] = panel(find('group'));
  expect(lock?.default).toBe(true);
  remove?.click_cb?.();
  select?.change_cb?.('view');
  reveal?.click_cb?.();
  lock?.change_cb?.(false);
  replace?.click_cb?.();
  expect(host.told()).toEqual([
    ['delete', 'group', { user_action: 'Delete Element Button' }],
    ['commit', 'group'],
    ['clear_selection'],
    ['select_to_edit', 'view'],
    ['elements_tree.select', 'group', 'elements_tree'],
    ['canvas.set_locked', 'group', false],
    ['show_replace_type_panel', 'group'],
  ]);
  const names = [
    'Delete Element',
    'Parent',
    'Reveal in Elements Tree',
    'Lock in Editor',
    'Replace Element',
  ];
  const told = names.map((name) => [
    `PE ${name} ${name === 'Parent' ? 'selected' : 'clicked'}`,
    { app: 'shop' },
  ]);
  expect(events).toEqual(told);
});

test('with a column go its cells, and the selection stays', () => {
  const column = find('a');
  // The mock cuts the column off from its table, so the test passes only if the parent was read
  // before the deletion.
  vi.spyOn(column, 'delete').mockImplementation(() => {
    // From then on it has no parent.
    vi.spyOn(column, 'parent').mockReturnValue(null);
  });
  actions.delete_element_property(column).click_cb?.();
  // Column a takes cell_a with it while cell_b stays, and no clear_selection is recorded. The
  // column's own deletion is missing here because the mock replaced it.
  expect(host.told()).toEqual([
    ['commit', 'a'],
    ['delete', 'cell_a', { user_action: 'Delete TableCell', disable_changelog: true }],
    ['commit', 'cell_a'],
  ]);
});
