/*
 * Tests how a bare definition is completed, and how elements of completed types then behave. The
 * first half calls make_element or transform_element and looks at the definition itself: fields,
 * defaults, events, conditions, states and messages. The second half opens a view with small types
 * made by open(), sends messages to its instances and waits for their states to follow. The boxes
 * shown and data feed the sources of that view, so a test must fill the ones it uses before
 * opening it.
 */
import { expect, test, vi } from 'vitest';

// Hoisted code runs before the imports, so both globals are in place when the imported modules are
// first evaluated.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import { STATE_NOT_READY } from '@/constants/elements';
import { has_event, relevant_events } from '@/core/core_events/event_element_mapping';
import type { ElementInstance } from '@/core/element_instance';
import { Dimensions, Font } from '@/core/property_applications';
import { is_style_property } from '@/core/style_properties';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { MessageSpec } from '@/lang/contracts/message';
import { Box, type Box as BoxOf } from '@/u/shared/async/autorun';
import { value } from '../../../../example/app/stored_forms.ts';
import { open_view, type StoredElements, source } from '../../../../test/world';
import { add_basic_element_messages } from './element_messages';
import { get_element_object, registered_elements } from './element_registry';
import { make_element, transform_element } from './element_transformer';

/**
 * Holds just the four members that transform_element requires. Tests spread it, because completing
 * a definition changes it in place.
 */
const plain: ElementDefinition = {
  is_input: false,
  contains_group_data: false,
  initialize() {},
  add_an_invisible_div_on_the_top: false,
};

test('a definition gets fields, defaults and events without a trace in its neighbours', () => {
  // The spreads below copy only the top level: both types get the very same fields, property
  // applications and events. A change made inside one of these for First would show in Second.
  const shared = {
    ...plain,
    field_names: { font_size: { default: 1 }, own: { default: 2, in_style: true } },
    property_applications: [new Dimensions(), new Font()],
    defaults: { width: 40, font_color: 'red', unknown: 1 },
    properties_for_new: {
      // Throws when read, so the test fails if making a type evaluates the values for new
      // elements.
      get icon(): string {
        throw new Error('read too early');
      },
    },
    events: ['Pressed'],
  };
  make_element('First', { ...shared });
  make_element('Second', { ...shared, defaults: {} });
  const { First, Second } = registered_elements;
  const defaults = (type?: ElementDefinition) =>
    ['font_size', 'own', 'width', 'font_color', 'is_visible', 'unknown'].map(
      (name) => type?.field_names?.[name]?.default,
    );
  // For font_size the type's own default is 1, but the field of a property application comes later
  // and its 14 holds. The defaults then set width to 40 and font_color to red; unknown has no
  // field, so its 1 is dropped.
  expect(defaults(First)).toEqual([14, 2, 40, 'red', true, undefined]);
  expect(defaults(Second)).toEqual([14, 2, undefined, '#000000', true, undefined]);
  // A single OnError shows that First's was added to a copy of the shared list.
  expect(Second?.events).toEqual(['Pressed', 'OnError']);
  expect(relevant_events('Second')).toEqual(['OnError', 'Pressed']);
  // Only fields that the definition itself brings are looked through for in_style; width comes
  // from a property application.
  expect([is_style_property('own'), is_style_property('width')]).toEqual([true, false]);
  const placed = First?.property_applications?.filter(
    (one) => one.class_name === 'ResponsiveElement',
  );
  expect(placed).toHaveLength(1);
});

test('a type of a plugin is completed but not filed', () => {
  const definition = { ...plain, events: ['Drawn'], field_names: { hue: { in_style: true } } };
  // The last argument keeps the type out of the registry. Its events are still made known, while
  // hue is not registered as a style property despite in_style.
  make_element('charts-Pie', definition, true);
  expect(registered_elements['charts-Pie']).toBeUndefined();
  expect([has_event('OnError', 'charts-Pie'), is_style_property('hue')]).toEqual([true, false]);
  expect(get_element_object('CustomElement')).toBeUndefined();
});

test('a definition without a required member is refused by name', () => {
  const { is_input: _, ...incomplete } = plain;
  expect(() => make_element('Half', incomplete)).toThrow(
    'Error building Half: no value for is_input',
  );
  // The check throws before make_element files the type, so no half-made definition stays behind.
  expect(registered_elements.Half).toBeUndefined();
});

test.each([
  ['web', [true, true, false]],
  ['mobile', [false, false, true]],
  ['both', [true, true, true]],
] as const)('an element for %s may stand under the roots of that platform', (platform, allowed) => {
  const { condition } = transform_element('Any', { ...plain, supported_platforms: platform });
  // The three roots are none at all, a web root and a phone root. A missing root is judged like a
  // web one.
  const roots = [undefined, { is_mobile: () => false }, { is_mobile: () => true }];
  expect(roots.map((root) => condition?.(root as never))).toEqual(allowed);
});

test('an input has the states and messages that follow from its flags', () => {
  const input = transform_element('Field', {
    ...plain,
    is_input: true,
    content_validated: () => true,
    field_names: { disabled: {} },
    dont_add_hover_pressed: true,
    get_states: () => ['own'],
  });
  // The states that follow from the flags come first and the type's own state last.
  expect(input.get_states?.()).toEqual([
    'value',
    'is_input_disabled',
    'value_that_is_valid',
    'currently_binding',
    'is_focused',
    'display_invalid',
    'is_invalid',
    'own',
  ]);
  const messages = [
    'add_tab_index',
    'scroll_to_self',
    'reset_input',
    'set_focus',
    'display_validity',
  ];
  // This type has no messages of its own, so the whole list follows from its flags.
  expect(input.get_messages?.()).toEqual(messages);
  const operators: Record<string, MessageSpec> = {};
  // Fills the record it is given. States without shared operators, such as own, add nothing to it.
  add_basic_element_messages(input.get_states?.() ?? [], operators);
  expect(Object.keys(operators)).toEqual([
    'is_clickable',
    'isnt_clickable',
    'is_valid',
    'isnt_valid',
    'get_width',
    'get_height',
    'is_focused',
    'isnt_focused',
  ]);
});

let shown: BoxOf<unknown>;
let data: BoxOf<unknown>;
const reset = vi.fn();

/**
 * The version is what the opened world reports as kestro_version, so that the tests can run the
 * same steps under 28 and 30.
 */
function open(version: number, elements: StoredElements): ElementInstance[] {
  const Group = {
    ...plain,
    field_names: { data_source: {} },
    contains_group_data: true,
    can_have_children: true,
  };
  // Not an input, but it lists reset_input, so a test can listen on it for the resets that a group
  // sends to its children.
  const Field = { ...plain, get_messages: () => ['reset_input'] };
  // Its data is never ready by default, unlike that of a group without a source.
  const Cell = { ...Group, default_group_data: () => STATE_NOT_READY };
  const page = open_view(elements, {
    definitions: {
      'Element:Group': transform_element('Group', Group),
      'Element:Cell': transform_element('Cell', Cell),
      'Element:Field': transform_element('Field', Field),
    },
    sources: {
      Shown: source('sys.bool', () => shown()),
      Data: source('text', () => data()),
    },
    lib: { kestro_version: () => version },
  });
  return page.children;
}

test.each([28, 30])(
  'in version %i a group shows its own data until it is given other',
  async (version) => {
    data = Box<unknown>('own');
    const [group] = open(version, {
      group: { properties: { data_source: value('Data') }, elements: { field: { type: 'Field' } } },
    }) as [ElementInstance];
    // The mock is shared by the tests, and opening the view may have called it already.
    reset.mockClear();
    group.children[0]?.on_message('reset_input', reset);
    const resets = async (count: number) => expect.poll(() => reset).toHaveBeenCalledTimes(count);
    expect(group.state('group_data')).toBe('own');

    group.message('set_group_data', 'given');
    expect(group.state('group_data')).toBe('given');
    await resets(1);
    data('changed');
    // Without a value the message sets null; it does not bring back the group's data source, which
    // by now gives changed.
    group.message('set_group_data');
    expect(group.state('group_data')).toBeNull();
    await resets(2);
    // This is what returns the group to its source. The calls counted so far go from two to four.
    group.message('reset_group');
    await expect.poll(() => group.state('group_data')).toBe('changed');
    await resets(4);
  },
);

test.each([28, 30])(
  'in version %i the data that a workflow gives an empty group reset its inputs',
  async (version) => {
    const [group] = open(version, { group: { elements: { field: { type: 'Field' } } } });
    reset.mockClear();
    group?.children[0]?.on_message('reset_input', reset);
    // The group has no data_source, so this message is the first thing to give it data, and that
    // alone must reset the field once.
    group?.message('set_group_data', 'given');
    await expect.poll(() => reset).toHaveBeenCalledTimes(1);
  },
);

test.each([28, 30])('in version %i data that is still to come is waited for', async (version) => {
  const [cell] = open(version, { cell: { type: 'Cell' } }) as [ElementInstance];
  const seen = vi.fn();
  cell.autorun(() => seen(cell.state('group_data')));
  // Reading a state that is not ready throws inside the autorun, so seen is never reached. The
  // autorun runs again once data arrives.
  expect(seen).not.toHaveBeenCalled();
  cell.message('set_group_data', 'here');
  await expect.poll(() => seen).toHaveBeenLastCalledWith('here');
  cell.message('set_group_data', STATE_NOT_READY);
  expect(() => cell.state('group_data')).toThrow();
});

test('an element follows its visibility, also against a workflow', async () => {
  shown = Box<unknown>(false);
  const [hidden, group] = open(30, {
    always_hidden: { properties: { is_visible: false } },
    group: { properties: { is_visible: value('Shown') } },
  }) as [ElementInstance, ElementInstance];
  expect([hidden.is_visible(), group.is_visible()]).toEqual([false, false]);
  shown(true);
  await expect.poll(() => group.is_visible()).toBe(true);
  // Hides the group while its condition is still true. The condition must then change to false and
  // back to true before the group shows again.
  group.workflow_hide();
  const seen = vi.fn();
  group.autorun(() => seen(shown()));
  shown(false);
  // Waits until the false has reached an autorun. If true were set straight away, the change might
  // pass unnoticed and the group would stay hidden.
  await expect.poll(() => seen).toHaveBeenLastCalledWith(false);
  shown(true);
  await expect.poll(() => group.is_visible()).toBe(true);
});
