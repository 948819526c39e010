import { expect, test, vi } from 'vitest';

vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import '.';
import { relevant_events } from '@/core/core_events/event_element_mapping';
import { get_style_properties } from '@/core/style_properties';
import { registered_elements } from './core_elements_utilities/element_registry';

const names = Object.keys(registered_elements);

test('what types decide for others is known before the first of them is built', () => {
  const events = () => Object.fromEntries(names.map((name) => [name, relevant_events(name)]));
  const known = [events(), Object.keys(get_style_properties()).sort()];
  expect(
    names.filter(
      (name) => 'value' in (Object.getOwnPropertyDescriptor(registered_elements, name) ?? {}),
    ),
  ).toEqual([]);
  for (const name of names) expect(registered_elements[name]?.plugin_name).toBe(name);
  expect([events(), Object.keys(get_style_properties()).sort()]).toEqual(known);
});
