/*
 * Checks how a custom element is put together from its placement in a view and its definition in
 * the app. `open` builds a view that uses the real `load_custom` and `load_plugin`, `placed` makes
 * a placement, `child` finds an instance by its id, and `shown` follows a property through a spy.
 * What gets logged ends up in `entry`, so a test can look at a failure that doesn't throw.
 */
import { beforeEach, expect, test, vi } from 'vitest';

// Hoisted, because the imports below would otherwise be evaluated before the globals exist.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import core_datasources from '@/core/core_datasources';
import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { register_logger } from '@/logger';
import { inject_dependencies, load_plugin } from '@/services/shared/plugin_loader';
import { on_tap, value } from '../../../example/app/stored_forms.ts';
import { open_view, type StoredElements } from '../../../test/world';
import { registered_elements } from './core_elements_utilities/element_registry';
import '.';
import { load_custom } from './load_custom';

// Done while the module loads, so that the plugin loader has its registries before a test opens
// the first view.
inject_dependencies({ element: registered_elements, datasource: core_datasources });

/**
 * Gets level, text and data in this order, so tests find the data at index 2 of a call.
 */
const entry = vi.fn();
beforeEach(() => {
  entry.mockClear();
  register_logger({ log: (level, text, data) => void entry(level, text, data) });
});

/** Definitions are kept for the whole run, so each test has ids of its own. */
const open = (
  elements: StoredElements,
  element_definitions: Record<string, AuthorValue>,
  more?: AuthorValue,
): ElementInstance =>
  open_view(elements, {
    ...more,
    app: {
      element_definitions: Object.fromEntries(
        Object.entries(element_definitions).map(([id, definition]) => [
          id,
          { id, name: id, type: 'CustomDefinition', ...definition },
        ]),
      ),
      ...more?.app,
    },
    lib: {
      // `lib` stands after the spread of `more`, so a test can't replace it that way, while `app`
      // is merged key by key.
      kestro_version: () => 30,
      load_custom,
      load_plugin: load_plugin as never,
    },
  });

/**
 * Throws with the id that was looked for, so a test stops there and not later at an undefined
 * instance.
 */
const child = (parent: ElementInstance | undefined, id: string): ElementInstance => {
  const found = parent?.children.find((instance) => instance.element_id() === id);
  if (!found) throw new Error(`${id} is not there`);
  return found;
};
const placed = (custom_id: string, properties = {}) => ({
  type: 'CustomElement',
  properties: { custom_id, ...properties },
});
const message = (name: string) => ({ name });
/**
 * `lastCall` is a list of arguments, which is why a single text is expected as `['no note']`.
 * Without an instance the spy is simply not called.
 */
const shown = (instance: ElementInstance | undefined, name: string) => {
  const seen = vi.fn();
  instance?.autorun(() => seen(evaluate_property(instance, name)));
  return seen;
};

test('two placements share their definition and nothing else', async () => {
  // The parameter `note` is set and read under the name `param_note`. The second placement doesn't
  // set it and so falls back to `no note`.
  const parameter = { param_id: 'note', param_name: 'Note', default_value: 'no note' };
  const view = open(
    {
      first: placed('card', { param_note: 'Read it twice' }),
      second: placed('card'),
    },
    {
      card: {
        properties: { parameters: { 0: parameter }, container_layout: 'column' },
        custom_states: { open: { id: 'open', display: 'open', value: 'text' } },
        elements: {
          note: {
            id: 'note',
            type: 'Text',
            properties: {
              text: value('GetElement', { element_id: 'card' }, message('param_note')),
            },
          },
        },
      },
    },
  );
  const [first, second] = [child(view, 'first'), child(view, 'second')];
  // Compared by identity: both placements must hold the same definition object, not two equal
  // ones.
  expect(first.element.E).toBe(second.element.E);
  const texts = [first, second].map((card) => shown(card.children[0], 'text'));
  expect(texts.map((seen) => seen.mock.lastCall)).toEqual([['Read it twice'], ['no note']]);
  // Writes to one instance only. As the definition is shared, a value kept there would show in the
  // second card too.
  first.state('param_note', 'Lent to Emma');
  await expect
    .poll(() => texts.map((seen) => seen.mock.lastCall))
    .toEqual([['Lent to Emma'], ['no note']]);
  expect(entry).not.toHaveBeenCalled();
});

test('place and size come from the placement, the look from the definition or its style', () => {
  const style = {
    name: 'Plain',
    type: 'Group',
    properties: { border_roundness: 3, bgcolor: '#111111' },
  };
  // Placement, definition and style disagree, so each value tells where it came from: 5 and 8 from
  // the placement, `#333333` from the definition, which goes before its style's `#111111`, and 3
  // from the style, as the definition has no roundness of its own.
  const own = { element_version: 5, top: 5, margin_top: 8, bgcolor: '#222222', width: 10 };
  const view = open(
    { resizable: placed('row', own), fixed: placed('grid', own) },
    {
      row: {
        style: 'plain',
        properties: {
          element_version: 5,
          responsive_version: 1,
          container_layout: 'row',
          width: 300,
          top: 50,
          margin_top: 80,
          bgcolor: '#333333',
        },
      },
      grid: { properties: { responsive_version: 1, width: 300 } },
    },
    {
      app: { styles: { plain: style }, settings: { client_safe: { base_responsive_version: 1 } } },
    },
  );
  const [resizable, fixed] = [child(view, 'resizable'), child(view, 'fixed')];
  const read = (instance: ElementInstance, ...names: string[]) =>
    names.map((name) => instance.get_static_property(name));
  expect(read(resizable, 'top', 'margin_top', 'bgcolor', 'border_roundness')).toEqual([
    ...[5, 8, '#333333', 3],
  ]);
  // Both placements ask for 10. The `row` definition lets that through although it has 300 itself,
  // while `grid` keeps its own 300.
  expect([read(resizable, 'width'), read(fixed, 'width')]).toEqual([[10], [300]]);
  const color = shown(resizable, 'bgcolor');
  expect(color).toHaveBeenCalledWith('#333333');
});

test('one that was deleted leaves an empty box, one that no phone can draw leaves nothing', () => {
  const view = open(
    { gone: placed('nowhere'), popup: placed('popup_def'), next: { type: 'Text' } },
    { popup_def: { properties: { element_type: 'Popup' } } },
  );
  // Sorted, because only the presence of the two is checked here, not their order.
  expect(view.children.map((instance) => instance.element_id()).sort()).toEqual(['gone', 'next']);
  const gone = child(view, 'gone');
  expect(gone.children).toEqual([]);
  // Undefined or null will do for the static read, but the evaluated property below has to be
  // null.
  expect(gone.get_static_property('bgcolor') ?? null).toBe(null);
  expect(shown(gone, 'bgcolor')).toHaveBeenCalledWith(null);
  // The popup is left out without an exception, so the log is where its absence shows.
  expect(entry.mock.lastCall?.[2]).toMatchObject({
    display: 'Element "CustomElement" could not be made',
    element_id: 'popup',
  });
});

test('one that holds itself ends there', () => {
  const [outer] = open(
    { outer: placed('a') },
    {
      a: { elements: { b: { id: 'b', ...placed('b_def') } } },
      b_def: { elements: { a: { id: 'inner_a', ...placed('a') } } },
    },
  ).children;
  // `a` holds `b`, whose definition holds `a` again. That second `a` is still made, under the id
  // `inner_a`, but gets no children, which ends the circle.
  const inner = outer?.children[0]?.children[0];
  expect([inner?.element_id(), inner?.children]).toEqual(['inner_a', []]);
});

test.each([
  ['a fixed value', { is_visible: true }, false],
  [
    'an expression',
    { is_visible: value('GetElement', { element_id: 'view' }, message('is_visible')) },
    true,
  ],
])('the offline banner with %s for its visibility', (_kind, properties, is_visible) => {
  // The fixed true is expected to leave the banner hidden, whereas the expression counts: it asks
  // for the visibility of the view, which is shown.
  const banner = { ...placed('banner_def', properties), default_name: 'offline_banner A' };
  const [instance] = open({ banner }, { banner_def: {} }).children;
  expect(instance?.is_visible(true)).toBe(is_visible);
});

test('a placement has the workflows that the view and the definition have for it', () => {
  const view = open(
    { card: placed('pressed'), text: { type: 'Text' } },
    { pressed: { workflows: { own: on_tap('pressed') } } },
    { workflows: { around: on_tap('card'), other: on_tap('text') } },
  );
  const [card, text] = [child(view, 'card'), child(view, 'text')];
  const ids = (events: Iterable<AuthorValue>) => [...events].map((event) => event.id());
  // The workflow from the view comes first, then the one from the definition.
  expect(ids(card.element.get_related_workflows('ButtonClicked'))).toEqual([
    'card_tapped',
    'pressed_tapped',
  ]);
  // Visible to the card are the two workflows of the view, the one for the text included, and the
  // one inside its definition. The text sees only the two of the view.
  expect(ids(card.element.get_visible_workflows())).toHaveLength(3);
  expect(ids(text.element.get_visible_workflows())).toHaveLength(2);
});

test('a floating group is hidden with the group that holds it, be it reusable or not', () => {
  const [hidden, ...others] = open(
    {
      hidden: {
        properties: { is_visible: false },
        elements: { plain: { type: 'FloatingGroup' }, reusable: placed('floating') },
      },
      on_view: placed('floating'),
    },
    { floating: { properties: { element_type: 'FloatingGroup' } } },
    { app: { settings: { client_safe: { base_responsive_version: 1 } } } },
  ).children;
  const are_visible = (instances: ElementInstance[] = []) =>
    instances.map((instance) => instance.is_visible(true));
  // The same definition is visible when it stands on the view itself, so it is the holding group
  // that hides it here.
  expect(are_visible(hidden?.children)).toEqual([false, false]);
  expect(are_visible(others)).toEqual([true]);
});
