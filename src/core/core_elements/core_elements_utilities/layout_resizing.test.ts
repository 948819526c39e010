/*
 * Checks with fake timers that a turned key lets the waiting animation go at once, and that a list
 * without keys goes by itself.
 */
import { expect, test, vi } from 'vitest';
import { add_layout_resizing_key, create_layout_resizing_keylist } from './layout_resizing';

test('an animation waits for the layout work that began before it', () => {
  vi.useFakeTimers();
  const animate = vi.fn();
  create_layout_resizing_keylist(animate);
  const work = add_layout_resizing_key();
  vi.advanceTimersByTime(100);
  expect(animate).not.toHaveBeenCalled();
  work.turn();
  expect(animate).toHaveBeenCalledOnce();

  // The key was turned before this list opened, so nothing holds it back.
  create_layout_resizing_keylist(animate);
  vi.advanceTimersByTime(100);
  expect(animate).toHaveBeenCalledTimes(2);
  vi.useRealTimers();
});
