import { expect, test, vi } from 'vitest';
import { open_store } from '../data/store.ts';
import { second_factors } from './second_factors.ts';

test('nobody tries all codes, and a one-time code lets its user in meanwhile', async () => {
  const factors = second_factors(open_store(), { guess: (_, try_code) => try_code() });
  const { begin, check, one_time_codes, keep_codes } = factors;
  expect(begin('ann', 'Shop: 2', 'ann@example.com')).toContain('data:image');
  const { codes, kept } = await one_time_codes(1);
  // Has to follow `begin`: codes for a user without a factor are dropped silently.
  keep_codes('ann', kept);
  const wrong = () => check('ann', 'no code', '');
  for (let count = 0; count < 20; count++) expect(await wrong()).toBeUndefined();
  await expect(wrong()).rejects.toThrow('Too many');
  expect(await check('ann', codes[0] ?? '', '')).toBeDefined();
  // Only the date is faked, and 61 minutes put all the wrong tries outside the hour.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 61 * 60_000 });
  expect(await wrong()).toBeUndefined();
  vi.useRealTimers();
});
