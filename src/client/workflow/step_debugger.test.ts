/*
 * Runs small workflows with a fake viewer as the engine's debugger, and checks the order in which
 * items are shown and that a run stands still meanwhile. The viewer from `look` notes each item
 * and keeps its callback; a test calls `next` to let the run go on. What is shown is polled, since
 * items arrive asynchronously.
 */
import { expect, test, vi } from 'vitest';
import { type Stored, value } from '../../../example/app/stored_forms';
import { actions, open_workflows, type Step, set_state, workflow } from '../../../test/workflows';
import { source } from '../../../test/world';

// Hoisted above the imports, so that these globals exist before `core_elements` is loaded.
vi.hoisted(() =>
  Object.assign(globalThis, {
    window: globalThis,
    isNativeRuntime: true,
    local_storage_fallback: () => undefined,
  }),
);

import '@/core/core_elements';
import type { StepDebugger } from './step_debugger';

const custom = (properties: Stored, ...steps: Step[]) =>
  workflow('CustomEvent', properties, actions(...steps));
const counts = (id: string, to: number): Step => [...set_state('count', to), id];

/** Someone who looks at each step for as long as he likes. */
function look() {
  const shown: string[] = [];
  let go_on = () => {};
  const viewer: StepDebugger = {
    highlight(item, properties, _partial, _context, next) {
      shown.push(`${item.id()}${properties ? ` ${properties.value}` : ''}`);
      go_on = next;
    },
    allFinished: () => void shown.push('end'),
  };
  return { shown, viewer, next: () => go_on() };
}

test('each step waits until its author has seen it, run after run', async () => {
  const { engine, run, read } = open_workflows({
    one: custom({}, counts('a', 1), counts('b', 2)),
    idle: custom({ condition: false }, counts('c', 3)),
    two: custom({}, counts('d', 4)),
  });
  const { shown, viewer, next } = look();
  engine.set_debugger(viewer as never);
  const [first, second] = [run('one', 'idle'), run('two')];
  // `idle` has a false condition, so `c 3` never shows. Once `two` is shown its run holds the
  // debugger, which puts `d 4` before `one`.
  const steps = ['idle', 'two', 'd 4', 'one', 'a 1', 'b 2', 'end'];
  for (const [at, step] of steps.entries()) {
    await expect.poll(() => shown.slice(at)).toEqual([step]);
    // A step is shown before it runs: at `b 2` the count is still the 1 of `a`.
    if (step === 'd 4') expect(read('count')).toBeFalsy();
    if (step === 'b 2') expect(read('count')).toBe(1);
    next();
  }
  expect([(await first).length, (await second).length]).toEqual([1, 1]);
});

test('a step whose values fail ends its run as ever, and the next run has its turn', async () => {
  const ask = () => {
    throw new Error('no such book');
  };
  const { engine, run } = open_workflows(
    {
      bad: custom({}, ['SetCustomState', { ...counts('x', 1)[1], value: value('Broken') }]),
      good: custom({}, counts('a', 1)),
    },
    { definitions: { 'Datasource:Broken': source('number', ask) } },
  );
  const { shown, viewer, next } = look();
  engine.set_debugger(viewer as never);
  const bad = run('bad');
  await expect.poll(() => shown).toEqual(['bad']);
  next();
  // `x` is never shown: `Steps` goes on by itself when the values fail.
  await expect(bad).rejects.toThrow('no such book');
  const good = run('good');
  await expect.poll(() => shown).toContain('good');
  // `good` is still on show here: its run must end though nobody lets `a 1` go on.
  engine.set_debugger(undefined);
  next();
  expect(await good).toHaveLength(1);
});
