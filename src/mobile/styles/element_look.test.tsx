// @vitest-environment happy-dom
import { useEffect } from 'react';
import { expect, test, vi } from 'vitest';
import { draw, settle } from '../../../test/draw';
import { open_view, source } from '../../../test/world';

// Hoisted above the imports, so the modules below find the flag already set while they load.
vi.hoisted(() => Object.assign(globalThis, { isNativeRuntime: true }));

import '@/core/core_elements';
import { registered_elements } from '@/core/core_elements/core_elements_utilities/element_registry';
import type { ElementInstance } from '@/core/element_instance';
import { Box } from '@/u/shared/async/autorun';
import { ensure_ready, MakeKey } from '@/u/shared/async/k_async';
import { GroupElement } from '../elements/Group';

const padding = { padding_top: 7 };

/** A group whose background may be what the source says, around something that counts its beginnings. */
async function show(evaluate?: () => unknown) {
  // Without `evaluate` the background is a constant and the look can count as fixed; with it, the
  // value comes from the source named `Style` and may change later.
  const properties = { ...padding, background_style: evaluate ? { type: 'Style' } : 'bgcolor' };
  const view = open_view(
    { group: { properties } },
    {
      definitions: { 'Element:Group': registered_elements.Group },
      sources: { Style: source('text', () => evaluate?.()) },
      lib: { kestro_version: () => 30, workflow: {} },
    },
  );
  // An effect without dependencies to watch runs once for each mounting, so a second call would
  // mean that the content was thrown away and built again.
  const begin = vi.fn();
  const Inside = () => {
    useEffect(begin, []);
    return <>inside</>;
  };
  const instance = view.children[0] as ElementInstance;
  // Builds a new React element at each call, since React may skip a redraw that is handed the very
  // same one.
  const drawn = () => (
    <GroupElement instance={instance}>
      <Inside />
    </GroupElement>
  );
  const { place, redraw } = await draw(drawn());
  const group = place.firstElementChild as HTMLElement;
  return { begin, group, instance, redraw: () => redraw(drawn()) };
}

// The text is no element, so `children` counts only the background layer: 0 before there is a
// gradient, 1 after.
test('an element that gets a background keeps what it holds', async () => {
  const style = Box('bgcolor');
  const { begin, group } = await show(() => style());
  expect(group.children).toHaveLength(0);
  style('gradient');
  await settle();
  expect(group.children).toHaveLength(1);
  expect([group.textContent, begin.mock.calls.length]).toEqual(['inside', 1]);
});

// A fixed look that nobody asks about is drawn without a ref, hence `undefined` at first. Once the
// size is asked for, the redraw takes the longer way and fills the ref, and the content must
// survive that switch.
test('an element that never changes keeps what it holds when somebody asks for its size', async () => {
  const { begin, group, instance, redraw } = await show();
  expect(instance.getReactAnimatedRef()).toBeUndefined();
  instance.state('run_on_layout', true);
  await redraw();
  expect(instance.getReactAnimatedRef().current).toBe(group);
  expect(begin).toHaveBeenCalledOnce();
});

// Until the key turns, the background's part has no value, neither a new one nor a last one, while
// the padding of 7 is already set.
test('while one property loads, the others show', async () => {
  const key = MakeKey(null, 'style');
  const { group } = await show(() => ensure_ready(key) && 'bgcolor');
  const look = () => [group.style.paddingTop, group.style.backgroundColor];
  expect(look()).toEqual(['7px', '']);
  key.turn();
  await settle();
  expect(look()).toEqual(['7px', 'rgba(255, 255, 255, 1.00)']);
});
