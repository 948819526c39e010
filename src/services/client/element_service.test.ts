import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { open_view, source } from '../../../test/world';

vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import type { ElementInstance } from '@/core/element_instance';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { autorun } from '@/u/shared/async/autorun';
import { ensure_ready, MakeKey } from '@/u/shared/async/k_async';
import { ElementService } from './element_service';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.runOnlyPendingTimers();
  vi.useRealTimers();
});

/** A view with a text that is loading, and what is told of the view. */
function open() {
  const data = MakeKey(null, 'data');
  const Slow = source('text', () => {
    ensure_ready(data);
    return 'here';
  });
  const text = { type: 'Text', properties: { text: { type: 'Slow' } } };
  const page = open_view({ group: { elements: { text } } }, { sources: { Slow } });
  const service = new ElementService({ shouldSkip: (instance) => !instance._is_visible_me });
  const told: boolean[] = [];
  autorun(() => void told.push(service.page_done_loading(page)));
  const draw = (instance: ElementInstance) => {
    if (instance.element.type() === 'Text') autorun(() => evaluate_property(instance, 'text'));
    instance.children.forEach(draw);
    instance.mark_children_drawn();
    instance.mark_skeleton_ready();
  };
  return { page, service, told, data, draw };
}

test('a view has loaded once the app, its elements and their data are there', async () => {
  const { page, service, told, data, draw } = open();
  vi.advanceTimersByTime(1000);
  draw(page);
  vi.advanceTimersByTime(1000);
  service.ready_key.turn();
  vi.advanceTimersByTime(1000);
  expect(told).toEqual([false]);
  data.turn();
  await vi.advanceTimersByTimeAsync(50);
  expect(told).toEqual([false]);
  await vi.advanceTimersByTimeAsync(100);
  expect(told).toEqual([false, true]);
  expect([page, undefined].map((one) => service.page_done_loading(one, true))).toEqual([
    true,
    false,
  ]);
});

test('what is hidden keeps no view from having loaded', () => {
  const { page, service, told, draw } = open();
  page.children[0]?.do_hide();
  draw(page);
  service.ready_key.turn();
  vi.advanceTimersByTime(200);
  expect(told).toEqual([false, true]);
});

test('a view, or a part of it, may close while it loads', () => {
  const { page, service, told, data, draw } = open();
  const other = open();
  for (const view of [page, other.page]) draw(view);
  for (const { ready_key } of [service, other.service]) ready_key.turn();
  vi.advanceTimersByTime(200);
  page.children[0]?.destroy();
  other.page.destroy();
  for (const key of [data, other.data]) key.turn();
  expect(() => vi.advanceTimersByTime(1000)).not.toThrow();
  expect([told, other.told]).toEqual([[false, true], [false]]);
});
