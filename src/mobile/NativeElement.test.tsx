// @vitest-environment happy-dom
import { Fragment } from 'react';
import { Text } from 'react-native';
import { beforeEach, expect, test, vi } from 'vitest';
import { draw, settle } from '../../test/draw';
import { open_view, type StoredElements } from '../../test/world';

// Hoisted above the imports, those below it included, so that modules which look at this flag
// while they load already find it set.
vi.hoisted(() => Object.assign(globalThis, { isNativeRuntime: true }));

import type { ElementInstance } from '@/core/element_instance';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import * as logger from '@/logger';
import { NativeElement } from './NativeElement';
import { type NativeComponent, registerNativeComponent } from './nativeComponentRegistry';

/**
 * The ids of elements in the order in which they are drawn. It is emptied in place because the
 * components below hold on to this one array.
 */
const drawn: string[] = [];
beforeEach(() => {
  drawn.length = 0;
});

/**
 * Writes an element as its id with its children in parentheses, so a whole tree can be compared as
 * one text, such as `view(group(inside()))`.
 */
const Container: NativeComponent = ({ instance, children }) => {
  drawn.push(instance.element_id());
  return (
    <>
      {instance.element_id()}({children})
    </>
  );
};
for (const type of ['Page', 'Group', 'Sheet', 'AppBar']) registerNativeComponent(type, Container);
/** Draws without a component of its own what never changes. */
const Still: NativeComponent = () => null;
// Square brackets in the text prove that this function drew the element, since the component
// itself gives null.
Still.draw_fixed = (instance, draw_children, key) => {
  drawn.push(instance.element_id());
  return (
    <Fragment key={key}>
      {instance.element_id()}[{draw_children()}]
    </Fragment>
  );
};
registerNativeComponent('Still', Still);
registerNativeComponent('PluginElement', () => <Text>a plugin</Text>);

const container: ElementDefinition = {
  field_names: {},
  can_have_children: true,
  standard_container_layout: 'column',
};
/**
 * `Closing` and `Loose` get their components in the tests that use them. `Dropdown` is left out on
 * purpose, as the type that nothing draws.
 */
const definitions = {
  'Element:Page': container,
  'Element:Group': container,
  'Element:Still': container,
  'Element:Closing': container,
  'Element:Sheet': { ...container, render_when_invisible: true },
  'Element:AppBar': { ...container, standard_container_layout: 'app_bar' },
  'Element:Loose': { ...container, standard_container_layout: null },
  'Element:maps-Map': { field_names: {}, is_mobile_plugin: true },
};

async function show(elements: StoredElements) {
  const page = open_view(elements, { definitions });
  const { text, remove } = await draw(<NativeElement instance={page} />);
  return { page, text, remove };
}
const at = (order: number, more?: object) => ({ properties: { order, ...more } });

// In the first case `b` and `c` share order 1 and keep the order in which they are stored. In the
// bar `b` comes first despite its higher order, because it is a leading button.
test.each<[string, StoredElements, string]>([
  ['by their order', { a: at(2), b: at(1), c: at(1) }, 'view(b()c()a())'],
  [
    'in an app bar, leading ones first',
    {
      bar: {
        type: 'AppBar',
        elements: { a: at(1), b: at(2, { app_bar_button_type: 'leading' }) },
      },
    },
    'view(bar(b()a()))',
  ],
  [
    'of types that nothing draws, and of plugins',
    { a: { type: 'Dropdown' }, b: { type: 'maps-Map' } },
    'view(Bad element type: Dropdowna plugin)',
  ],
])('elements are drawn %s', async (_, elements, expected) => {
  const { text } = await show(elements);
  expect(text()).toBe(expected);
});

test('an element is hidden and shown with all that it holds, but a sheet draws itself', async () => {
  const inside = { elements: { inside: {} } };
  const { page, text } = await show({ group: inside, sheet: { type: 'Sheet' } });
  const [group, sheet] = page.children as [ElementInstance, ElementInstance];
  // Both are hidden alike. The sheet stays in the text because its definition has
  // `render_when_invisible`, and `Container` does not look at visibility.
  for (const instance of [group, sheet]) instance.do_hide();
  await settle();
  expect(text()).toBe('view(sheet())');
  group.do_show();
  await settle();
  expect(text()).toBe('view(group(inside())sheet())');
});

test('who is asked for its size is drawn again, without what it holds', async () => {
  const { page, remove } = await show({ group: { elements: { inside: {} } } });
  const [group] = page.children;
  expect(drawn).toEqual(['view', 'group', 'inside']);
  // The question is answered at once with false, and it also causes the second draw of `group`;
  // `inside` is not drawn along with it.
  expect(group?.state('is_pressed')).toBe(false);
  await settle();
  expect(drawn).toEqual(['view', 'group', 'inside', 'group']);
  expect([group, page].map((one) => one?.get_children_drawn_key().is_turned())).toEqual([
    true,
    true,
  ]);
  await remove();
  expect(group?.listener).toBeUndefined();
});

test('what never changes is drawn with what holds it, and changes alone', async () => {
  const still = (elements?: StoredElements) => ({ type: 'Still', elements });
  const inner = { b: { type: 'Group', elements: { c: {} } }, d: still() };
  const { page, text, remove } = await show({ a: still(inner), e: still() });
  const [a, e] = page.children as [ElementInstance, ElementInstance];
  const [b, d] = a.children as [ElementInstance, ElementInstance];
  const seen = (...instances: ElementInstance[]) => instances.map((one) => one.has_component);
  // `has_component` is true for the still elements too, although they are drawn as a part of what
  // holds them.
  expect([text(), seen(a, b, d, e)]).toEqual(['view(a[b(c())d[]]e[])', Array(4).fill(true)]);

  drawn.length = 0;
  // `d` is drawn by `a`, so hiding it draws `a` again. `b` has a component of its own and is left
  // alone, as are the page and `e`.
  d.do_hide();
  await settle();
  expect([text(), drawn, seen(a, b, d, e)]).toEqual([
    'view(a[b(c())]e[])',
    ['a'],
    [true, true, false, true],
  ]);
  a.do_hide();
  await settle();
  expect([text(), seen(a, b, d, e)]).toEqual(['view(e[])', [false, false, false, true]]);
  // `d` was hidden by itself before `a` was, so both have to be shown to get the first text back.
  for (const instance of [a, d]) instance.do_show();
  await settle();
  expect([text(), seen(a, b, d, e)]).toEqual(['view(a[b(c())d[]]e[])', Array(4).fill(true)]);

  drawn.length = 0;
  // The first question throws, as there is no measured size yet, but it makes `a` draw again and
  // `d` draw by itself. After that the width can be read; it is 0 here, where nothing is laid out.
  expect(() => d.current_width()).toThrow();
  await settle();
  expect([drawn, d.current_width()]).toEqual([['a', 'd'], 0]);
  await remove();
  expect([seen(a, b, d, e), d.listener]).toEqual([Array(4).fill(false), undefined]);
});

test('what a component has stopped to draw is not on the screen', async () => {
  // Changing this variable draws nothing by itself, so the loop below hides and shows the element
  // to have it drawn again. Settling after each change keeps the two from being taken together.
  let is_open = true;
  registerNativeComponent('Closing', ({ children }) => is_open && children);
  const { page } = await show({ a: { type: 'Closing', elements: { inside: {} } } });
  const [a] = page.children as [ElementInstance];
  const seen = () => [a, ...a.children].map((one) => one.has_component);
  expect(seen()).toEqual([true, true]);
  is_open = false;
  for (const change of ['do_hide', 'do_show'] as const) {
    a[change]();
    await settle();
  }
  // `a` is still on the screen, but its component no longer returns the children, so `inside` must
  // not count as drawn.
  expect(seen()).toEqual([true, false]);
});

test('a container that can not order its children stays empty, and the others are drawn', async () => {
  // The definition of `Loose` has null as its layout, which gives no rule for ordering children.
  // The failure is logged once, and `a` is still drawn, with nothing in it, beside `b`.
  registerNativeComponent('Loose', Container);
  const log = vi.spyOn(logger, 'log').mockReturnValue();
  const { text } = await show({ a: { type: 'Loose', elements: { inside: {} } }, b: {} });
  expect(text()).toBe('view(a()b())');
  expect(log).toHaveBeenCalledOnce();
  log.mockRestore();
});
