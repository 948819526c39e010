/*
 * Pins the behaviour of the legacy reactive core: sources, effects, watchers and waits for keys.
 * Most tests change a box or turn a key, await `settled` so that queued effects have run, and then
 * compare the values that an effect recorded. Others check that a failure in one effect, cleanup
 * or comparison leaves the rest running. Logging is stubbed, so expected failures stay quiet.
 */
import '@/mobile/prelude';
import { afterEach, expect, test, vi } from 'vitest';
import * as logger from '@/logger';
import * as core from '../autorun_legacy';
import { Dependency } from '../dependency_legacy';
import { ensure_ready, MakeKey, MakeKeyList, WaitFor } from '../k_async_legacy';

const { autorun, Box, Watcher, wait_for_updates } = core;
/**
 * Effects are normally queued and not run by the change itself, so what they record may be read
 * only after this.
 */
const settled = () => new Promise<void>((resolve) => wait_for_updates(resolve));
const log = vi.spyOn(logger, 'log').mockReturnValue();
vi.spyOn(logger, 'error').mockReturnValue();

afterEach(() => {
  log.mockClear();
  vi.useRealTimers();
});

test('a source forgets its readers when it changes, and cleans up what has gone', () => {
  vi.useFakeTimers();
  const source = Dependency();
  const once = vi.fn();
  source.once_invalidate(once);
  source.invalidate();
  source.invalidate();
  expect([once.mock.calls.length, source.needed()]).toEqual([1, false]);

  const readers = Array.from({ length: 60 }, () => autorun(() => source.register()));
  expect(vi.getTimerCount()).toBe(1);
  // Destroying an effect doesn't take it off the sources that it read, so the source has to drop
  // it by its own timer, one for all 60 readers.
  for (const reader of readers) reader.destroy();
  vi.advanceTimersByTime(30_000);
  expect([...source.readers()]).toEqual([]);
});

test('who misses a key runs when it turns, also when he takes no notice of it', async () => {
  const key = MakeKey(null, 'data');
  const seen: boolean[] = [];
  const reader = autorun(() => {
    try {
      // This throws while the key is unturned, but the effect has been registered with the key by
      // then. Swallowing the error therefore doesn't lose the later run.
      ensure_ready(key);
    } catch {
      // Goes on without it.
    }
    seen.push(key.is_turned());
  });
  expect(key.is_registered(reader)).toBe(true);
  key.turn();
  await settled();
  expect(seen).toEqual([false, true]);
});

test('a list that gives up what it waited for tells so', () => {
  const list = MakeKeyList([MakeKey(null, 'data')]);
  const told = vi.fn();
  WaitFor(list, told);
  list.remove_all();
  list.remove_all();
  expect(told).toHaveBeenCalledTimes(1);
});

test('a watcher tells its readers of other values only, and of none while it waits', async () => {
  const [length, unit] = [Box(12), Box('cm')];
  const key = MakeKey(null, 'unit');
  const size = Watcher(() => {
    const text = `${length() > 10 ? 'long' : 'short'}`;
    if (unit() === 'inch') ensure_ready(key);
    return text;
  });
  const seen: string[] = [];
  const reader = autorun(() => seen.push(size.get()));
  // From 12 to 14 the text stays 'long', so the reader doesn't run. At 3 it becomes 'short', which
  // `get` returns even before the queue has run.
  length(14);
  await settled();
  length(3);
  expect(size.get()).toBe('short');
  await settled();
  expect(seen).toEqual(['long', 'short']);

  unit('inch');
  await settled();
  // The text would be 'long' again, but the watcher can't finish until the key turns, so the
  // reader keeps its two entries.
  length(20);
  await settled();
  expect([seen.length, size.get_current()[0]]).toEqual([2, false]);
  key.turn();
  await settled();
  expect(seen).toEqual(['long', 'short', 'long']);
  reader.destroy();
});

test('an effect that runs at once may cause its own next run, but not for ever', () => {
  const box = Box(0);
  const runs = vi.fn(() => box(box() + 1));
  const effect = new core.Autorun(runs);
  effect.set_run_immediately(true);
  effect.run_me();
  // Runs 1 to 21 find the counter at 0 to 20 and may ask for another. The 22nd finds it at 21,
  // above the limit of 20, and its request throws.
  expect(runs).toHaveBeenCalledTimes(22);
  expect(log).toHaveBeenCalledWith(
    expect.objectContaining({ message: 'recursive autorun run immediately loop' }),
  );
});

test('whoever fails keeps nobody else from running, and the queue goes on', async () => {
  const box = Box(0);
  const fail = () => {
    throw new Error('somebody else');
  };
  const seen: number[] = [];
  autorun(() => {
    box();
    // Each new run of the outer effect first destroys this inner one, whose cleanup then throws.
    autorun({ do: () => {}, finally: fail });
  });
  const compared = Watcher({ fn: () => ({ at: box() }), compare: fail });
  autorun(() => compared.get());
  autorun(() => seen.push(box()));
  // Two rounds, as the second shows that the queue still works after the failures of the first.
  for (const next of [1, 2]) {
    box(next);
    await settled();
  }
  expect(seen).toEqual([0, 1, 2]);

  const source = Dependency();
  source.once_invalidate(fail);
  const other = vi.fn();
  source.once_invalidate(other);
  source.invalidate();
  expect(other).toHaveBeenCalled();
});

test('updates are over when also the keys of others have turned', async () => {
  const key = core.wait_for_updates_keys.make(null, 'a font');
  const over = vi.fn();
  wait_for_updates(over);
  await new Promise((resolve) => setTimeout(resolve, 30));
  expect(over).not.toHaveBeenCalled();
  // The key list is shared by the module: a key left unturned there would hold up `settled` in the
  // next test, too.
  key.turn();
  await expect.poll(() => over).toHaveBeenCalled();
});

test('an effect pauses while its condition does not hold, and catches up', async () => {
  const [is_open, count] = [Box(false), Box(0)];
  const seen: number[] = [];
  const effect = autorun({ do: () => seen.push(count()), while: () => is_open() });
  // The count of 1 is replaced before the condition first holds, so it isn't recorded. The count
  // is set to 3 in two rounds, yet is recorded once.
  for (const [open, next] of [
    [false, 1],
    [true, 2],
    [false, 3],
    [true, 3],
  ] as const) {
    is_open(open);
    count(next);
    await settled();
  }
  // Destroys the inner effect that watches the condition as well, through the cleanup.
  effect.destroy();
  expect(seen).toEqual([2, 3]);
});
