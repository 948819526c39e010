/*
 * Runs small workflows in a test world and checks when events start them, what holds them back and
 * who catches their errors. `open` builds the view, sets its counters to zero and registers the
 * workflows, and most tests then change a state or send a message, let the faked clock run and
 * compare the counters. The action `Hold` keeps a workflow running for as long as the shared
 * promise `held` is open. The clock stands still by itself, so nothing that waits on a timer
 * happens until a test advances it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Stored } from '../../../example/app/stored_forms';
import { actions, open_workflows, set_state, state, workflow } from '../../../test/workflows';

// Runs before the imports, so that modules find these globals while they load.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import '@/core/core_elements';
import type { ActionDefinition } from '@/lang/contracts/action';
import type { AuthorValue } from '@/lang/contracts/values';
import { register_logger } from '@/logger';
import { PromiseClass } from '@/u/shared/async/k_async';
import { ExpectedError, OwnerError, UnexpectedError } from '@/u/shared/errors';
import core_events, { build_wf_error_object, get_event_object, handle_uncaught_error } from '.';

const log = vi.fn();
beforeEach(() => {
  log.mockClear();
  register_logger({ log });
  // The clock is faked before a view is opened, so the timers of its workflows are faked too.
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/** Ends when the test wants it. */
let held: PromiseClass<void>;
/**
 * Looks up `held` when it runs, not when it is defined, so a test can put another promise there
 * after `open` and before the workflow starts.
 */
const hold: ActionDefinition = {
  field_names: {},
  run: (_action, _properties, _context, callback) => held.callback((error) => callback(error)),
};
/**
 * Adds one to a counter by reading its state, so a workflow that runs twice shows as 2.
 */
const count = (name: string) => set_state(name, state(name, { name: 'plus', args: 1 }));

function open(workflows: Record<string, AuthorValue>) {
  held = new PromiseClass();
  const opened = open_workflows(workflows, {
    states: { a: 'number', b: 'number', on: 'number' },
    definitions: { 'Action:Hold': hold },
  });
  const { page, read } = opened;
  // The counters are numbers before any workflow is registered, so the conditions start from 0 and
  // the first `plus` has something to add to.
  for (const name of ['a', 'b', 'on']) page.state(`custom.${name}_`, 0);
  page.register_workflows(page.element.events());
  // The 20 milliseconds give a changed condition time to start its workflow.
  const turn = async (value: number) => {
    page.state('custom.on_', value);
    await vi.advanceTimersByTimeAsync(20);
  };
  return { ...opened, turn, counts: () => [read('a'), read('b')] };
}
const is_on = state('on', { name: 'equals', args: 1 });
/**
 * Counts before the further steps, so a workflow that is held has already been counted.
 */
const turning = (name: string, properties: Stored, ...steps: Parameters<typeof actions>) =>
  workflow('ConditionTrue', { condition: is_on, ...properties }, actions(count(name), ...steps));

test('a condition starts its workflow when it turns true: once, or every time', async () => {
  const { turn, counts } = open({
    once: turning('a', {}),
    always: turning('b', { run_when: 'every_time' }),
  });
  const seen = [];
  // The condition rises at the second and at the fifth value. The third repeats 1, which is no new
  // rise, and the last rise counts for `b` alone.
  for (const value of [0, 1, 1, 0, 1]) {
    await turn(value);
    seen.push(counts());
  }
  expect(seen).toEqual([
    [0, 0],
    [1, 1],
    [1, 1],
    [1, 1],
    [1, 2],
  ]);
});

test('while one such workflow runs, other conditions wait; what is no longer true starts nothing', async () => {
  const { turn, counts } = open({
    first: turning('a', { run_when: 'every_time' }, ['Hold']),
    second: turning('b', { run_when: 'every_time' }),
  });
  held = new PromiseClass<void>(undefined, 'the test');
  await turn(1);
  // The first workflow has counted and hangs in `Hold`, so the second has not begun although its
  // condition is true.
  expect(counts()).toEqual([1, 0]);
  await turn(0);
  held.resolve();
  await vi.advanceTimersByTimeAsync(20);
  // The way is free now, but the condition has turned false meanwhile, so the waiting workflow is
  // dropped.
  expect(counts()).toEqual([1, 0]);
  // The promise stays resolved, so this time `Hold` ends at once and both workflows run.
  await turn(1);
  expect(counts()).toEqual([2, 1]);
});

test('an interval begins anew when the app is idle, and ends with the view', async () => {
  const { page, counts, engine } = open({
    tick: workflow('DoInterval', {}, actions(count('a'), ['Hold'])),
  });
  // One millisecond short of the default of five seconds.
  await vi.advanceTimersByTimeAsync(4999);
  expect(counts()).toEqual([0, 0]);
  held = new PromiseClass<void>(undefined, 'the test');
  // Time for several more intervals passes, but the held run blocks them, and they are not made up
  // for later.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(counts()).toEqual([1, 0]);
  held.resolve();
  // Counted from the end of the held run, one interval of 5000 fits in, with a little room.
  await vi.advanceTimersByTimeAsync(5100);
  expect(counts()).toEqual([2, 0]);
  page.destroy();
  await vi.advanceTimersByTimeAsync(20_000);
  expect(counts()).toEqual([2, 0]);
  expect(engine.everything_done_key().is_turned()).toBe(true);
});

test('workflows run when their view announces their event', async () => {
  const { page, counts } = open({
    loaded: workflow('PageLoaded', {}, actions(count('a'))),
    logged_in: workflow('LoggedIn', {}, actions(count('b'))),
    broken: workflow('PageLoaded', {}, actions(['Hold'])),
  });
  // Here the held promise fails, so the workflow `broken` ends in an error.
  held = new PromiseClass<void>(() => {
    throw new UnexpectedError('broken');
  });
  const print = vi.spyOn(console, 'log').mockImplementation(() => {});
  page.message('announce_page_event', 'PageLoaded');
  await vi.advanceTimersByTimeAsync(20);
  // The failure leaves the other workflow of the same event alone, and the login workflow waits
  // for an event of its own.
  expect(counts()).toEqual([1, 0]);
  expect(print).toHaveBeenCalledWith('Workflow failed:');
  print.mockRestore();
});

/**
 * Without origins the catcher falls back on the default of its field.
 */
const catching = (name: string, caught_error_origins?: string, condition?: unknown) =>
  workflow('OnPageError', { caught_error_origins, condition }, actions(count(name)));

test.each([
  ['element_workflow', {}, [1, 1], null],
  ['general_workflow', {}, [1, 0], null],
  ['general_workflow', { a: catching('a', 'of old') }, [0, 0], 'original'],
  ['element_workflow', { a: catching('a'), b: catching('b', undefined, false) }, [1, 0], null],
  [
    'element_workflow',
    { a: catching('a', undefined, false), b: catching('b', undefined, false) },
    [0, 0],
    'original',
  ],
] as const)('an error of %s, with %j, is caught', async (caught_from, more, caught, left) => {
  const original_error = new OwnerError('original');
  // `more` comes last, so a case can replace either catcher. The one for all errors takes both
  // origins, and the default one takes those of element workflows alone.
  const { page, counts } = open({ a: catching('a', 'all_wf_errors'), b: catching('b'), ...more });
  const cb = vi.fn();
  handle_uncaught_error({ original_error, caught_from, cb });
  await vi.advanceTimersByTimeAsync(20);
  expect(counts()).toEqual(caught);
  // The callback comes exactly once: with null when a catcher took the error, otherwise with the
  // error itself.
  expect(cb.mock.calls).toEqual([[left && original_error]]);
  page.destroy();
});

test('a workflow is told the code of an error and its text for the user', () => {
  const codes = [new ExpectedError(''), new UnexpectedError(''), new OwnerError('OWN')].map(
    (error) => build_wf_error_object(error).code,
  );
  // The first two kinds have a fixed code, while the owner's error brings its own.
  expect(codes).toEqual(['MISCELLANEOUS', 'TEMPORARY_BUG', 'OWN']);
});

test('the fields that all events share have one form, the own fields of element events another', () => {
  expect(core_events.DoInterval?.field_names).toMatchObject({
    interval: { default: 5 },
    condition: { prop_type: 'SKIP' },
  });
  expect(Object.keys(core_events.ElementPressed?.field_names ?? {})).toContain('element_id');
  // Plain objects inherit this name, and it must not pass for an event.
  expect(get_event_object('constructor')).toBe(undefined);
  expect(get_event_object('ButtonClicked')?.isUserAction).toBe(true);
});
