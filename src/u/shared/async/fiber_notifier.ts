/*
 * Lends the current fiber a notifier or a flag to flush caches while a function runs. The setters
 * all go through `set_for` and throw where there is no fiber, whereas publishing does nothing
 * there and asking for the flag gives false.
 */
import { UnexpectedError } from '@/u/shared/errors';
import { Fiber } from './k_fiber';

/** What the server's fibers carry for the operations below. A client has no fiber. */
interface NotifiedFiber {
  notifier?: (notification: unknown) => void;
  flush_caches?: boolean;
}

const current_fiber = () => Fiber as NotifiedFiber | undefined;

/**
 * Puts the outer value back even when the function throws, so calls can nest. A function that
 * gives a promise has the value only up to its first wait.
 */
function set_for<K extends keyof NotifiedFiber, T>(
  key: K,
  value: NotifiedFiber[K],
  fn: () => T,
): T {
  const fiber = current_fiber();
  if (!fiber) throw new UnexpectedError('Function should only be called on the server');
  const outer = fiber[key];
  fiber[key] = value;
  try {
    return fn();
  } finally {
    fiber[key] = outer;
  }
}

export const with_fiber_notifier = <T>(notifier: (notification: unknown) => void, fn: () => T): T =>
  set_for('notifier', notifier, fn);

export const no_fiber_notifier = <T>(fn: () => T): T => with_fiber_notifier(() => {}, fn);

export function publish_fiber_notification(notification: unknown): void {
  current_fiber()?.notifier?.(notification);
}

/** The result, and an operation that publishes again what the function published. */
export function notification_capturer<T>(fn: () => T): [result: T, republish: () => void] {
  // Captured notifications don't reach the outer notifier by themselves. If the function throws,
  // they are lost with the list.
  const notifications: unknown[] = [];
  const result = with_fiber_notifier((notification) => notifications.push(notification), fn);
  return [result, () => notifications.forEach(publish_fiber_notification)];
}

export const with_flush_caches = <T>(fn: () => T): T => set_for('flush_caches', true, fn);
export const flushing_caches = (): boolean => !!current_fiber()?.flush_caches;
