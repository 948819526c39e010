/*
 * Runs load_once on a fake clock, once with a network that comes back and once with a build that
 * has gone. What the stubbed fetch does decides between the two: a rejection means try again, a
 * 404 means give up.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { set_global_lib } from '@/lib';
import { lib_of } from '../../test/lib';
import { load_once } from './load_once';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const no_network = () => Promise.reject(new Error('no network'));

test('what a page lacks is asked for again, less and less often, and shared once it is there', async () => {
  vi.stubGlobal('fetch', no_network);
  const times: number[] = [];
  const start = Date.now();
  const load = load_once(() => {
    times.push((Date.now() - start) / 1000);
    return times.length < 9 ? no_network() : Promise.resolve('widget');
  });
  const both = Promise.all([load(), load()]);
  await vi.advanceTimersByTimeAsync(200_000);
  // The pauses 1, 2, 4, 8 and 16 add up to 31, then each further one adds 30. The ninth try, at
  // 121 seconds, succeeds, and both callers share it.
  expect(times).toEqual([0, 1, 3, 7, 15, 31, 61, 91, 121]);
  expect([...(await both), await load()]).toEqual(['widget', 'widget', 'widget']);
});

test('who reads a page whose build is gone is told to load it again', async () => {
  const tell_of_new_version = vi.fn();
  set_global_lib(lib_of({ workflow: { tell_of_new_version } as never }));
  vi.stubGlobal('fetch', async () => new Response(null, { status: 404 }));
  const ask = vi.fn(no_network);
  // Not awaited, since this promise never settles.
  void load_once(ask)();
  await vi.advanceTimersByTimeAsync(100_000);
  expect([ask.mock.calls.length, tell_of_new_version.mock.calls.length]).toEqual([1, 1]);
});
