/*
 * Twenty wrong codes just give undefined, the next try throws, and 61 minutes later trying works
 * again.
 */
import { expect, test, vi } from 'vitest';
import { second_factors } from './second_factors.ts';
import { open_store } from './store.ts';

test('nobody tries all codes', async () => {
  // Lets each try straight through, so the refusal below comes from `second_factors` itself.
  const { begin, check } = second_factors(open_store(), { guess: (_, try_code) => try_code() });
  expect(begin('ann', 'Shop: 2', 'ann@example.com')).toContain('data:image');
  const wrong = () => check('ann', 'no code', '');
  for (let count = 0; count < 20; count++) expect(await wrong()).toBeUndefined();
  await expect(wrong()).rejects.toThrow('Too many');
  // Only `Date` jumps ahead; timers stay real.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 61 * 60_000 });
  expect(await wrong()).toBeUndefined();
  vi.useRealTimers();
});
