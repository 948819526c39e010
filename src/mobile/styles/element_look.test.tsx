// @vitest-environment happy-dom
import { useEffect } from 'react';
import { expect, test, vi } from 'vitest';
import { draw, settle } from '../../../test/draw';
import { open_view, source } from '../../../test/world';

vi.hoisted(() => Object.assign(globalThis, { isNativeRuntime: true }));

import '@/core/core_elements';
import { registered_elements } from '@/core/core_elements/core_elements_utilities/element_registry';
import type { ElementInstance } from '@/core/element_instance';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { Box, Watcher } from '@/u/shared/async/autorun';
import { ensure_ready, MakeKey } from '@/u/shared/async/k_async';
import { GroupElement } from '../elements/Group';
import { element_look } from './element_look';
import type { StyleRule } from './rules';

const padding = { padding_top: 7 };

/** A group whose background is what the source says, around something that counts its beginnings. */
async function show(evaluate: () => unknown) {
  const properties = { ...padding, background_style: { type: 'Style' } };
  const view = open_view(
    { group: { properties } },
    {
      definitions: { 'Element:Group': registered_elements.Group },
      sources: { Style: source('text', evaluate) },
      lib: { kestro_version: () => 30, workflow: {} },
    },
  );
  const begin = vi.fn();
  const Inside = () => {
    useEffect(begin, []);
    return <>inside</>;
  };
  const { place } = await draw(
    <GroupElement instance={view.children[0] as ElementInstance}>
      <Inside />
    </GroupElement>,
  );
  const group = place.firstElementChild as HTMLElement;
  return { begin, group };
}

test('an element that gets a background keeps what it holds', async () => {
  const style = Box('bgcolor');
  const { begin, group } = await show(() => style());
  expect(group.children).toHaveLength(0);
  style('gradient');
  await settle();
  expect(group.children).toHaveLength(1);
  expect([group.textContent, begin.mock.calls.length]).toEqual(['inside', 1]);
});

test('while one property loads, the others show', async () => {
  const key = MakeKey(null, 'style');
  const { group } = await show(() => ensure_ready(key) && 'bgcolor');
  const look = () => [group.style.paddingTop, group.style.backgroundColor];
  expect(look()).toEqual(['7px', '']);
  key.turn();
  await settle();
  expect(look()).toEqual(['7px', 'rgba(255, 255, 255, 1.00)']);
});

test('what can change is read anew, and all else once for all instances of the element', async () => {
  const read = vi.fn();
  const rule = (name: string): StyleRule => ({
    get(instance) {
      read(name);
      return { [name]: evaluate_property(instance, name) };
    },
  });
  // Two that follow the same source stand side by side.
  const compute = element_look(rule('width'), rule('top'), rule('left'), rule('height'));
  const place = Box(1);
  const properties = { width: 5, top: { type: 'Place' }, left: { type: 'Place' }, height: 6 };
  const view = open_view(
    { one: { properties } },
    { sources: { Place: source('number', () => place()) } },
  );
  const [one] = view.children as [ElementInstance];
  const look = () => {
    read.mockClear();
    const watcher = Watcher(() => compute(one).style);
    return watcher;
  };
  const first = look();
  expect(first.get_current()).toEqual([true, { width: 5, top: 1, left: 1, height: 6 }]);
  expect(read).toHaveBeenCalledTimes(4);
  const next = look();
  place(2);
  expect(next.get_current()).toEqual([true, { width: 5, top: 2, left: 2, height: 6 }]);
  expect(read.mock.calls.flat()).toEqual(['top', 'left']);
});
