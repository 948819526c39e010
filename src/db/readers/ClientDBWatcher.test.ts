/*
 * Checks how a ClientDBWatcher shares one computation among its readers and hands waiting and
 * failure on to them. `watched` spies on the computation and gives a `read` that notes each result
 * as text; the tests run it in autoruns, change a Box and await `updates` before they look.
 */
import { expect, test, vi } from 'vitest';
import { autorun, Box, wait_for_updates } from '@/u/shared/async/autorun';
import { ClientDBWatcher } from './ClientDBWatcher';

const updates = () => new Promise<void>((resolve) => wait_for_updates(resolve));

function watched(compute: () => number[]) {
  const fn = vi.fn(compute);
  const watcher = new ClientDBWatcher('range', fn);
  const seen: unknown[] = [];
  const read = () => {
    try {
      seen.push(watcher.read().join());
    } catch (error) {
      // A read that has to wait throws as well, and must get through to the autorun, which could
      // not wait for an error swallowed here.
      if (!(error instanceof RangeError)) throw error;
      seen.push(error.message);
    }
  };
  return { fn, watcher, read, seen };
}

test('a range is worked out once for all readers, who hear of other results only', async () => {
  const length = Box(2);
  const { fn, watcher, read, seen } = watched(() => [1, 2, 3, 4].slice(0, Math.min(length(), 3)));
  const readers = [autorun(read), autorun(read)];
  for (const next of [3, 4, 1]) {
    length(next);
    await updates();
  }
  // From 3 to 4 the slice stays 1,2,3: that is one of the four runs, yet neither reader hears of
  // it.
  expect(seen).toEqual(['1,2', '1,2', '1,2,3', '1,2,3', '1', '1']);
  expect([fn.mock.calls.length, watcher.needed()]).toEqual([4, true]);

  for (const reader of readers) reader.destroy();
  // Without readers the change causes no run; the plain `read` below computes afresh.
  length(2);
  await updates();
  expect([fn.mock.calls.length, watcher.needed()]).toEqual([4, false]);
  read();
  expect(seen.at(-1)).toBe('1,2');
});

test('who waits for a range runs when it is there', async () => {
  const loading = Box<number>(0, true);
  const { read, seen } = watched(() => [loading()]);
  const reader = autorun(read);
  await updates();
  expect(seen).toEqual([]);
  loading(5);
  await updates();
  reader.destroy();
  expect(seen).toEqual(['5']);
});

test('a failure reaches the readers, and ends with its cause', async () => {
  const length = Box(-1);
  const { read, seen } = watched(() => Array(length()));
  const reader = autorun(read);
  length(2);
  await updates();
  reader.destroy();
  expect(seen).toEqual(['Invalid array length', ',']);
});
