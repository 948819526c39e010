/*
 * Checks, on a faked clock, when a tap counts as a mere repeat of the one before. Each call
 * remembers its tap for the next, so the results hold only in the order written.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

vi.hoisted(() => Object.assign(globalThis, { isNativeRuntime: true }));

import type { ElementInstance } from '@/core/element_instance';
import { open_view } from '../../../../test/world';
import { is_repeated_elsewhere, target_of } from './touch_targets';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a tap that repeats another is dropped where something else has come to its place', () => {
  const [next, pay] = open_view({ next: {}, pay: {} }).children as [
    ElementInstance,
    ElementInstance,
  ];
  const tap = (instance: ElementInstance, wait: number, x = 100) => {
    vi.advanceTimersByTime(wait);
    return is_repeated_elsewhere(target_of(instance), x, 100);
  };
  // The fourth tap is still compared with next, the target of the first two. Then 501 ms exceeds
  // the limit of 500, and 30 points to the side exceeds that of 24.
  expect([
    tap(next, 0),
    tap(next, 100),
    tap(pay, 300),
    // Whoever taps three times hasn't looked yet.
    tap(pay, 300),
    tap(pay, 501),
    tap(next, 100, 130),
  ]).toEqual([false, false, true, true, false, false]);
});
