// @vitest-environment happy-dom
import { Text } from 'react-native';
import { beforeEach, expect, test, vi } from 'vitest';
import { draw, settle } from '../../test/draw';
import { open_view, type StoredElements } from '../../test/world';

vi.hoisted(() => Object.assign(globalThis, { isNativeRuntime: true }));

import type { ElementInstance } from '@/core/element_instance';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import * as logger from '@/logger';
import { NativeElement } from './NativeElement';
import { type NativeComponent, registerNativeComponent } from './nativeComponentRegistry';

const drawn: string[] = [];
beforeEach(() => {
  drawn.length = 0;
});

const Container: NativeComponent = ({ instance, children }) => {
  drawn.push(instance.element_id());
  return (
    <>
      {instance.element_id()}({children})
    </>
  );
};
for (const type of ['Page', 'Group', 'Sheet', 'AppBar']) registerNativeComponent(type, Container);
registerNativeComponent('PluginElement', () => <Text>a plugin</Text>);

const container: ElementDefinition = {
  field_names: {},
  can_have_children: true,
  standard_container_layout: 'column',
};
const definitions = {
  'Element:Page': container,
  'Element:Group': container,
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

test('a container that can not order its children stays empty, and the others are drawn', async () => {
  registerNativeComponent('Loose', Container);
  const log = vi.spyOn(logger, 'log').mockReturnValue();
  const { text } = await show({ a: { type: 'Loose', elements: { inside: {} } }, b: {} });
  expect(text()).toBe('view(a()b())');
  expect(log).toHaveBeenCalledOnce();
  log.mockRestore();
});
