// @vitest-environment happy-dom
import { act, useState } from 'react';
import type { SharedValue } from 'react-native-reanimated';
import { expect, test, vi } from 'vitest';
import { draw, settle } from '../../../test/draw';
import { open_view, source } from '../../../test/world';

vi.hoisted(() => Object.assign(globalThis, { isNativeRuntime: true }));

import type { ElementInstance } from '@/core/element_instance';
import * as logger from '@/logger';
import { Box } from '@/u/shared/async/autorun';
import { ensure_ready, MakeKey } from '@/u/shared/async/k_async';
import { useLook } from './look';
import { useMemoBox, useProperties, useWatcher, useWatcherSV } from './watchers';

/** Draws what the hook gives, and tells of every draw. */
async function follow<P extends object>(use: (props: P) => unknown, props: P) {
  const seen: unknown[] = [];
  function Shown(given: P) {
    seen.push(use(given));
    return null;
  }
  const { redraw, remove } = await draw(<Shown {...props} />);
  return { seen, remove, redraw: (next: P) => redraw(<Shown {...next} />) };
}

test('the first draw has the value, and one draw follows each change of it', async () => {
  const visits = Box(1);
  const is_even = vi.fn(() => visits() % 2 === 0);
  const { seen, remove } = await follow(() => useWatcher(is_even, []), {});
  for (const count of [2, 4, 5]) {
    visits(count);
    await settle();
  }
  expect(seen).toEqual([false, true, false]);
  await remove();
  visits(6);
  await settle();
  expect(is_even).toHaveBeenCalledTimes(4);
});

test('a change between the draw and the screen is not missed', async () => {
  const visits = Box(1);
  const use = () => {
    const count = useWatcher(() => visits(), []);
    if (count === 1) visits(2);
    return count;
  };
  const { seen } = await follow(use, {});
  expect(seen).toEqual([1, 2]);
});

test('a change that was read by a draw which React drops reaches the screen', async () => {
  const visits = Box(1);
  let set_width = (_: number) => {};
  function Shown() {
    [, set_width] = useState(0);
    return useWatcher(() => visits(), []);
  }
  const { text } = await draw(<Shown />);
  await act(async () => set_width(320));
  // React draws once more before it knows that nothing is to be done for the same state.
  visits(2);
  await act(async () => set_width(320));
  await settle();
  expect(text()).toBe('2');
});

test('while a value loads, or when it fails, the component keeps the last one', async () => {
  const log = vi.spyOn(logger, 'log').mockReturnValue();
  const visits = Box(0);
  const key = MakeKey(null, 'data');
  const compute = () => {
    const count = visits();
    if (count === 1) ensure_ready(key);
    if (count === 2) throw new Error('broken');
    return `${count} visits`;
  };
  const { seen } = await follow(() => useWatcher(compute, []), {});
  for (const count of [1, 2, 3]) {
    visits(count);
    await settle();
  }
  expect(seen).toEqual(['0 visits', '3 visits']);
  log.mockRestore();
});

test.each([
  [{}, ['a', undefined, 'b']],
  [{ recyclingKey: 'list' }, ['a', 'a', 'b']],
])('with the options %j a change of dependencies shows %j', async (options, expected) => {
  const key = MakeKey(null, 'data');
  const use = ({ name }: { name: string }) =>
    useWatcher(() => (name === 'a' || ensure_ready(key)) && name, [name], options);
  const { seen, redraw } = await follow(use, { name: 'a' });
  await redraw({ name: 'b' });
  key.turn();
  await settle();
  expect(seen).toEqual(expected);
});

const elements = {
  fixed: { type: 'Text', properties: { text: 'Hello' } },
  following: { type: 'Text', properties: { text: { type: 'Visits' } } },
};

/** Two texts, one of which follows the visits. */
function open() {
  const visits = Box(1);
  const Visits = source('number', () => visits());
  const [fixed, following] = open_view(elements, { sources: { Visits } }).children;
  return { visits, fixed, following } as Record<'fixed' | 'following', ElementInstance> & {
    visits: typeof visits;
  };
}

test('a row that gets another instance shows its properties at once', async () => {
  const { fixed, following, visits } = open();
  const use = ({ instance }: { instance: ElementInstance }) =>
    useProperties(instance, ['text', 'tip']);
  const { seen, redraw } = await follow(use, { instance: fixed });
  await redraw({ instance: following });
  visits(2);
  await settle();
  expect(seen).toEqual([
    ['Hello', null],
    [1, null],
    [2, null],
  ]);
  expect(fixed._watchers).toBeUndefined();
});

test('reactive functions read what a component knows, from its first draw', async () => {
  const use = ({ width }: { width: number | null }) => {
    const box = useMemoBox(() => width, [width]);
    return useWatcher(() => `${box()} wide`, [box]);
  };
  const { seen, redraw } = await follow(use, { width: 0 } as { width: number | null });
  await redraw({ width: 320 });
  await redraw({ width: null });
  await settle();
  expect(seen).toEqual(['0 wide', '320 wide', '320 wide']);
});

test('a value for the UI thread changes without a draw', async () => {
  const visits = Box(1);
  const use = ({ step }: { step: number }) => useWatcherSV(() => visits() * step, [step], 0);
  const { seen, redraw } = await follow(use, { step: 10 });
  const [shared] = seen as SharedValue<number>[];
  expect(shared?.get()).toBe(10);
  visits(2);
  await settle();
  expect([shared?.get(), seen.length]).toEqual([20, 1]);
  await redraw({ step: 100 });
  expect(shared?.get()).toBe(200);
  // A draw may come before the change is told.
  visits(3);
  await redraw({ step: 100 });
  expect(shared?.get()).toBe(300);
});

test('a look that can not change is computed once for all that stand in the same place', async () => {
  const { fixed, following, visits } = open();
  const { element } = fixed;
  const look = vi.fn((instance: ElementInstance) => ({
    text: instance.element === element ? 'Hello' : visits(),
  }));
  const use = ({ instance }: { instance: ElementInstance }) => useLook(instance, look);
  const rows = [];
  for (const instance of [fixed, fixed, following, following]) {
    rows.push(await follow(use, { instance }));
  }
  expect(look).toHaveBeenCalledTimes(3);
  expect(rows[0]?.seen[0]).toBe(rows[1]?.seen[0]);
  visits(2);
  await settle();
  expect(rows.map(({ seen }) => seen)).toEqual([
    [{ text: 'Hello' }],
    [{ text: 'Hello' }],
    [{ text: 1 }, { text: 2 }],
    [{ text: 1 }, { text: 2 }],
  ]);
});
