/*
 * Holds the queue to its order and its pauses under a faked clock, so that seconds pass at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { guesses } from './guesses.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('passwords of one account are guessed once a second, and its owner waits for his turn only', async () => {
  const guess = guesses();
  const checked: string[] = [];
  const check = (from: string, is_right: boolean, account = 'ann') =>
    guess(account, from, async () => {
      checked.push(from);
      return is_right || undefined;
    });
  for (let at = 0; at < 50; at++) void check('thief', false);
  await vi.advanceTimersByTimeAsync(2500);
  expect(checked).toEqual(['thief', 'thief', 'thief']);

  // Another account is no part of it.
  expect(await check('thief', true, 'bob')).toBe(true);
  // The pause ends at 3000: ann, who had no turn yet, goes before the thief. Then he is served, as
  // his last turn is older, and she goes again at 4000.
  const [first, second] = [check('ann', true), check('ann', true)];
  await vi.advanceTimersByTimeAsync(500);
  expect(await first).toBe(true);
  await vi.advanceTimersByTimeAsync(1000);
  expect(await second).toBe(true);
});
