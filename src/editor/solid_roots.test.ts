/*
 * Checks how computations of the runtime and Solid's effects live together once `solid_roots` is
 * loaded: what a run makes must end with that run, and what it reads must not reach an effect
 * around it. Solid's signals are seen at once, while a changed `Box` or key needs `settle` first.
 */
import { createEffect, createRoot, createSignal, onCleanup } from 'solid-js';
import { expect, test, vi } from 'vitest';
import { autorun, Box, wait_for_updates } from '@/u/shared/async/autorun';
import { ensure_ready, MakeKey } from '@/u/shared/async/k_async';
import './solid_roots';

const settle = () => new Promise<void>((resolve) => wait_for_updates(resolve));

test('what a run makes with Solid ends with the run', async () => {
  const [count, set_count] = createSignal(0);
  const source = Box('a');
  const key = MakeKey(null, 'still loading');
  const seen = vi.fn();
  const one = autorun(() => {
    const name = source.get();
    createEffect(() => seen(name, count()));
    onCleanup(() => seen(name, 'over'));
    if (name === 'b') ensure_ready(key, true);
  });
  // Empties the record as it reads it, so each check sees only the calls since the last one.
  const told = () => seen.mock.calls.splice(0);
  expect(told()).toEqual([['a', 0]]);
  set_count(1);
  expect(told()).toEqual([['a', 1]]);

  source.set('b');
  await settle();
  // This run throws at `ensure_ready`, after its effect was made. The effect lives on all the
  // same, and reads the count as it stands, 1.
  expect(told()).toEqual([
    ['a', 'over'],
    ['b', 1],
  ]);
  key.turn();
  await settle();
  expect(told()).toEqual([
    ['b', 'over'],
    ['b', 1],
  ]);
  one.destroy();
  set_count(2);
  expect(told()).toEqual([['b', 'over']]);
});

test('an effect that makes a computation does not follow what the computation reads', () => {
  const [count, set_count] = createSignal(0);
  const seen = vi.fn();
  const end = createRoot((dispose) => {
    createEffect(() => {
      seen();
      autorun(count).destroy();
    });
    return dispose;
  });
  // Had the effect picked up `count` from the computation inside it, this would run it a second
  // time.
  set_count(1);
  expect(seen).toHaveBeenCalledTimes(1);
  end();
});
