/*
 * Checks the registered element types from outside: when they are built, what their definitions
 * contain, and how instances of them behave in a small opened view. The tests share `names` and
 * the lazy `definitions`, which `open` hands to the test world together with made-up data sources.
 * Most then drive an instance through messages and states and compare what it answers. The order
 * matters in one place: the first test needs types that nobody has read yet, so nothing at the top
 * level may build one.
 */
import { expect, test, vi } from 'vitest';

// Imports run before the ordinary statements of a module, and `vi.hoisted` runs before the
// imports. That way modules that look at these globals while loading already find them.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import '.';
import { relevant_events } from '@/core/core_events/event_element_mapping';
import { ElementInstance } from '@/core/element_instance';
import { get_style_properties } from '@/core/style_properties';
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import type { MessageSpec } from '@/lang/contracts/message';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { register_logger } from '@/logger';
import { value } from '../../../example/app/stored_forms.ts';
import {
  open_view,
  open_world,
  type StoredElements,
  show_element,
  source,
} from '../../../test/world';
import { registered_elements } from './core_elements_utilities/element_registry';
import { is_page_of_app } from './shared/app_pages';
import { GroupItem } from './shared/group_item_node';
import { get_static_icon } from './shared/icons';

/**
 * Listing the keys does not read the types, so none is built here.
 */
const names = Object.keys(registered_elements);

// Has to stay the first test that reads a type, because reading one builds it and its builder
// would then be gone from the descriptors.
test('what types decide for others is known before the first of them is built', () => {
  const events = () => Object.fromEntries(names.map((name) => [name, relevant_events(name)]));
  const known = [events(), Object.keys(get_style_properties()).sort()];
  // What is still to be built has its builder there.
  const places = Object.values(Object.getOwnPropertyDescriptors(registered_elements));
  // Descriptors show what is stored under a name without reading it. A function there means that
  // the type is still waiting to be built.
  expect(places.map(({ value }) => typeof value)).toEqual(names.map(() => 'function'));
  // This reading builds the types one after another. Each is called by its key, except the last,
  // which has a name of its own.
  expect(names.map((name) => registered_elements[name]?.plugin_name)).toEqual([
    ...names.slice(0, -1),
    'Custom Element',
  ]);
  // Asked again after the building, the answers must equal those from before. A type that added an
  // event or a style property while being built would fail here.
  expect([events(), Object.keys(get_style_properties()).sort()]).toEqual(known);
});

test('what types have for the older web layout comes last', () => {
  // `at(-1)` takes the last application of each type, so adding one at the end of any of these
  // four lists changes the result.
  const last = ['Button', 'Page', 'GroupFocus', 'AppBar'].map(
    (name) => registered_elements[name]?.property_applications?.at(-1)?.class_name,
  );
  expect(last).toEqual(['MinWidth', 'Background', 'PaddingFields', 'Background']);
});

/**
 * Getters put off the reading until a definition is asked for. With plain values this table would
 * build every type while the module loads, and the first test would fail.
 */
const definitions = Object.defineProperties(
  {},
  Object.fromEntries(
    names.map((name) => [
      `Element:${name}`,
      { get: () => registered_elements[name], enumerable: true },
    ]),
  ),
);
/**
 * Opens a view with the real element types. The runtime version is high enough for pages to keep
 * line breaks, and the icon set is one that does not exist, which the test of new icons relies on.
 */
const open = (elements: StoredElements, sources?: Record<string, DatasourcePlugin>) =>
  open_view(elements, {
    definitions,
    sources,
    lib: { kestro_version: () => 30 },
    app: { settings: { client_safe: { default_icon_set: 'nosuchset' } } },
  });

/**
 * Looks one level up from the element whose property is being worked out, so it gives the data of
 * the group directly around it.
 */
const of_parent = source('text', (_properties, { element }) =>
  element.parent().state('group_data'),
);

test('texts show the data of the group around them', async () => {
  const [group] = open(
    { group: { elements: { text: { type: 'Text', properties: { text: value('OfParent') } } } } },
    { OfParent: of_parent },
  ).children as [ElementInstance];
  const [text] = group.children as [ElementInstance];
  const seen = vi.fn();
  // The autorun stands before the data is set, so the test sees the text follow a change and not
  // just a first reading.
  text.autorun(() => seen(evaluate_property(text, 'text')));
  group.message('set_group_data', 'Emma');
  // The new run need not happen at once, hence the polling. Earlier calls with another value do no
  // harm, as the last one counts.
  await expect.poll(() => seen).toHaveBeenLastCalledWith('Emma');
  expect(evaluate_property(text, 'font_size')).toBe(14);
});

// Point 1 has no `snap_id`. It therefore gets no message below, although its neighbours do.
test('a sheet starts hidden, and tells its component to come and go', () => {
  const points = {
    0: { snap_id: 'a', snap_layout: 'percent', snap_value: 50 },
    1: { snap_layout: 'large' },
    2: { snap_id: 'c', snap_layout: 'large' },
    3: { snap_id: 'd', snap_layout: 'pixel', snap_value: 250 },
  };
  const [sheet] = open({ sheet: { type: 'Sheet', properties: { snap_points: points } } })
    .children as [ElementInstance];
  // The sheet is hidden without any stored field saying so.
  expect([sheet.is_visible(), sheet.element.field('is_visible')]).toEqual([false, undefined]);
  const told = vi.fn();
  sheet.on_message('show_sheet', () => told('show'));
  sheet.on_message('hide_sheet', () => told('hide'));
  sheet.workflow_show();
  expect([sheet.is_visible(), sheet.show_on_mount]).toEqual([true, true]);
  sheet.workflow_hide();
  expect([sheet.is_visible(), sheet.show_on_mount]).toEqual([false, false]);
  expect(told.mock.calls.flat()).toEqual(['show', 'hide']);

  // The heights below are worked out from this one: 50 percent of 800 is 400, the large layout
  // gives 736, and 250 pixels stay 250 whatever the screen.
  sheet.state('screen_height', 800);
  const messages: Record<string, MessageSpec> = {};
  sheet.element.add_specific_messages(messages);
  const heights = Object.entries(messages).map(([name, { description, fn }]) => [
    name,
    description,
    (fn as (instance: ElementInstance) => unknown)(sheet),
  ]);
  expect(heights).toEqual([
    ['snap_current', "'s current snap point", undefined],
    ['snap_default', "'s default snap point", 320],
    ['snap_a', "'s snap point (50%)", 400],
    ['snap_c', "'s snap point (Large)", 736],
    ['snap_d', "'s snap point (250 px)", 250],
  ]);
});

test.each(['List', 'Table'] as const)(
  'a cell of a %s has the defaults of what it repeats',
  (layout) => {
    const type = layout === 'List' ? 'VerticalListItem' : 'TableMainAxis';
    const [repeated] = open({ repeated: { type } }).children as [ElementInstance];
    // `Object.assign` writes the layout onto the instance itself and returns that same instance,
    // so the cell and the comparison below share one element.
    const cell = new GroupItem(Object.assign(repeated, { repeating_layout_type: layout }), 0, 0);
    for (const name of Object.keys(repeated.element.field_names())) {
      // The name is compared along with the value so that a failure says which field differs.
      expect([name, cell.get_default(name)]).toEqual([name, repeated.element.get_default(name)]);
    }
  },
);

// Follows two cells of one template from before they have data until one is destroyed. The id is
// built from the item's id and the cell's number, so it changes when the data arrives.
test('a cell answers for the element that it repeats, under the id of its item', () => {
  const item = { properties: { bgcolor: 'red' }, elements: { text: { type: 'Text' } } };
  const [list] = open({ list: { elements: { item } } }).children as [ElementInstance];
  const [template] = list.children as [ElementInstance];
  const cells = [0, 1].map((num) => {
    const cell = new ElementInstance(new GroupItem(template, 0, num, list), 'run');
    cell.register_self(list);
    return cell;
  }) as [ElementInstance, ElementInstance];
  // Without data both cells have the same id, which ends in `null`, and asking for the data throws
  // instead of giving nothing.
  expect(cells.map((cell) => cell.element_id())).toEqual(Array(2).fill('item_group_item_null'));
  expect(() => cells[0].state('group_data')).toThrow();

  const emma = { _id: () => 'emma' };
  // The first item has an `_id`, so its cell ends in `emma_0`. The number 7 has none, so the other
  // ends in `undefined_1`, and the cell number still keeps the two apart.
  cells[0].message('set_group_data', emma);
  cells[1].message('set_group_data', 7);
  expect(cells.map((cell) => cell.element_id())).toEqual([
    'item_group_item_emma_0',
    'item_group_item_undefined_1',
  ]);
  expect(list.find_instance_by_id_no_retry('item_group_item_emma_0')).toBe(cells[0]);
  expect(cells[0].state('group_data')).toBe(emma);
  // Children keep their plain id in every cell. The lookup below therefore has to start from a
  // child to find the one in its own cell.
  expect(cells.map((cell) => cell.children[0]?.element_id())).toEqual(['text', 'text']);
  expect(cells[1].children[0]?.find_instance_by_id_no_retry('text')).toBe(cells[1].children[0]);
  expect(evaluate_property(cells[1], 'bgcolor')).toBe('red');
  // A cell shares its key for registering workflows with its child, but not with the cell beside
  // it.
  const keys = cells.map((cell) => cell.children[0]?.can_register_workflows());
  expect(keys[0]).toBe(cells[0].can_register_workflows());
  expect(keys[0]).not.toBe(keys[1]);
  cells[0].destroy();
  // The id must outlast the cell, also for what asks after it is gone.
  expect(cells[0].element_id()).toBe('item_group_item_emma_0');
});

test('the parameters of a view are states, and operators inside it', () => {
  // This default reads the state of the very parameter it belongs to, which makes a circle.
  const circle = value('OfView', { name: 'param_c' });
  const parameters = {
    0: { param_id: 'a', param_name: 'Genre', ktype_id: 'text', default_value: 'novel' },
    1: { param_id: 'b', param_name: 'New', editor_type: 'Checkbox' },
    2: { param_id: 'c', param_name: 'Circle', default_value: circle },
  };
  const of_view = source('text', ({ name }, { element }) => element.state(name), {
    field_names: { name: {} },
  });
  const view = {
    id: 'v',
    name: 'v',
    type: 'Page',
    is_mobile_view: true,
    properties: { parameters },
  };
  const app = open_world({
    definitions,
    sources: { OfView: of_view },
    app: { mobile_views: { v: view } },
  });
  const node = app.element('v') as GenericElement;
  const instance = show_element(node);
  const log = vi.fn();
  // The logger is in place before the states are read, since the circle is reported on reading.
  register_logger({ log });
  // A default is taken as it is, a missing one gives null for the checkbox, and the circle ends in
  // an empty text.
  expect(['a', 'b', 'c'].map((id) => instance.state(`param_${id}`))).toEqual(['novel', null, '']);
  expect(log.mock.calls.flat()).toContain('Property Circle contains circular reference');

  const messages: Record<string, MessageSpec> = {};
  node.add_specific_messages(messages);
  const read = ({ fn }: MessageSpec) => (fn as (instance: ElementInstance) => unknown)(instance);
  // Set after the operators were collected, so `poetry` below shows that they read the present
  // state and not the default.
  instance.state('param_a', 'poetry');
  expect(Object.entries(messages).map(([name, message]) => [name, read(message)])).toEqual([
    ['param_a', 'poetry'],
    ['param_b', null],
    ['param_c', ''],
  ]);
});

test('new elements begin with an icon of the app, also where its icon set is unknown', () => {
  open({});
  const { Button, Icon } = registered_elements;
  expect(Button?.properties_for_new?.icon).toBe('material outlined star_border');
  expect(Icon?.properties_for_new?.icon()).toBe('material outlined star_border');
  // The first two names lead to the same glyph, and a name that is not known gives undefined.
  expect(['fa-bath', 'fa-s15', 'star'].map(get_static_icon)).toEqual([
    '\uf2cd',
    '\uf2cd',
    undefined,
  ]);
});

test.each([
  ['https://shop.test/base/books?x', true],
  ['https://shop.test/base', true],
  ['https://shop.test/based/books', false],
  ['https://shop.test/base/../other', false],
  ['http://shop.test/base/books', false],
  ['https://shop.test:8443/base/books', false],
  ['https://shop.test@evil.test/base/books', false],
  ['about:blank', false],
  ['', false],
])('whether %s is a page of the app: %s', (address, is_one) => {
  // The base ends in a slash, yet the address without it counts as well. `/based` shares just the
  // letters, `/base/../other` resolves to `/other`, and what stands before an `@` is a user name,
  // which makes `evil.test` the host.
  const location = { get_server_base: () => 'https://shop.test/base/' };
  open_view({}, { lib: { location } });
  expect(is_page_of_app(address)).toBe(is_one);
});
