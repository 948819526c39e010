/*
 * Plays a browser that never again loads an address that failed once, and checks that late_import
 * gets round this with a single shared load.
 */
import { expect, test } from 'vitest';
import { late_import } from './late_import';

test('a file that was lost is asked for under a new address, and comes once for all', async () => {
  const lost = new Set<string>();
  let online = false;
  const load = async (address: string) => {
    if (lost.has(address)) throw new Error('As a browser that remembers it');
    if (online) return { address };
    lost.add(address);
    throw new Error('No network');
  };
  await expect(late_import('./slider.js', load)).rejects.toThrow('No network');
  // New addresses end in the time in milliseconds, so the clock must move on, or the next one
  // could equal an address already lost.
  await new Promise((resolve) => setTimeout(resolve, 2));
  online = true;
  const [one, other] = await Promise.all([1, 2].map(() => late_import('./slider.js', load)));
  expect(one).toMatchObject({ address: expect.stringMatching(/^\.\/slider\.js\?\d+$/) });
  expect(other).toBe(one);
  expect(await late_import('./slider.js', load)).toBe(one);
});
