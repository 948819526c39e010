/*
 * Tries the notifier operations on two copies of the module: one loaded afresh with an empty
 * object as its fiber, and one imported as it is, without a fiber.
 */
import { expect, test, vi } from 'vitest';
import * as on_phone from './fiber_notifier';

test('what a function published can be published again, to whoever listens then', async () => {
  vi.resetModules();
  vi.doMock('./k_fiber', () => ({ Fiber: {} }));
  const fiber = await import('./fiber_notifier');
  const heard: unknown[] = [];
  const hear = (notification: unknown) => heard.push(notification);
  const [result, republish] = fiber.notification_capturer(() => {
    fiber.publish_fiber_notification('a');
    fiber.no_fiber_notifier(() => fiber.publish_fiber_notification('dropped'));
    fiber.publish_fiber_notification('b');
    return 1;
  });
  // The capturer has already put back the outer notifier, which is undefined here, so this reaches
  // nobody and `heard` stays empty.
  republish();
  expect([result, heard]).toEqual([1, []]);
  fiber.with_fiber_notifier(hear, republish);
  expect(heard).toEqual(['a', 'b']);
  expect([fiber.with_flush_caches(fiber.flushing_caches), fiber.flushing_caches()]).toEqual([
    true,
    false,
  ]);
});

test('a phone has no fiber to notify', () => {
  expect(() => on_phone.no_fiber_notifier(() => 1)).toThrow('only be called on the server');
  expect(on_phone.flushing_caches()).toBe(false);
});
