/*
 * Checks what an instance starts, keeps and gives up: autoruns, timers, workflow events, message
 * handlers, states and evaluation contexts. Each test opens a small view with `open_view` and
 * works on its page or a child of it. The clock is fake, so waits of weeks pass at once, and
 * autoruns that are due again get their turn when a test advances it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DAY_MS } from '@/constants/time';
import { open_view } from '../../../test/world';

// Hoisted so that these globals are set before the imported modules are evaluated.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import { STATE_NOT_READY } from '@/constants/elements';
import * as logger from '@/logger';
import { autorun, Box } from '@/u/shared/async/autorun';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  // Else what waits to run again would do so in no later test either.
  vi.runOnlyPendingTimers();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

test('what an instance started ends with it, its children first', () => {
  const report = vi.spyOn(logger, 'error').mockReturnValue();
  const page = open_view({ a: {} });
  const [child] = page.children;
  const order: string[] = [];
  const visits = Box(0);
  // Reads `visits`, so the write after `destroy` would run it again if the autorun were still
  // alive. Its count has to stay at 1.
  const run = vi.fn(() => visits());
  page.autorun(run, () => order.push('autorun'));
  // The throw is caught and reported for this function alone, so those added after it still run.
  page.on_destroy(() => {
    throw new Error('from a plugin');
  });
  // Adds to the list while it is being walked. The loop in `destroy` reaches the new entry too,
  // which is why it comes last in `order`.
  page.on_destroy(() => page.on_destroy(() => order.push('added on the way')));
  page.on_destroy(() => order.push('page'));
  child?.on_destroy(() => order.push('child'));
  const tick = vi.fn();
  page.setInterval(tick, 1000);
  page.setTimeout(tick, 5000);
  // The interval ticks at 1000 and 2000, and the timeout would be a third call at 5000. Destroying
  // at 2000 clears both, hence two ticks.
  vi.advanceTimersByTime(2000);

  page.destroy();
  page.destroy();
  visits(1);
  vi.advanceTimersByTime(10_000);
  expect(order).toEqual(['child', 'autorun', 'page', 'added on the way']);
  expect([tick.mock.calls.length, run.mock.calls.length]).toEqual([2, 1]);
  expect(report.mock.calls.map(([message]) => message)).toEqual(['Error running destroy function']);
  expect([page.current_children, page.children]).toEqual([[], []]);
  // After the end there is no list left to wait in, so the function is called immediately.
  page.on_destroy(() => order.push('at once'));
  expect(order.at(-1)).toBe('at once');
});

test('an autorun that ends early leaves nothing behind', () => {
  const page = open_view({});
  const runs = vi.fn();
  for (let turn = 0; turn < 3; turn++) {
    // In the first turn the group is still empty. Later, each destroyed autorun takes its own
    // entry out of `_destroy_fns`, so three turns leave one entry and not three.
    page.destroy_grouped_autoruns('rows');
    page.grouped_autorun('rows', runs);
  }
  expect([runs.mock.calls.length, page._destroy_fns?.length]).toEqual([3, 1]);
});

test('a timer waits its time, however long, and can be stopped', () => {
  const page = open_view({});
  const [once, again, stopped] = [vi.fn(), vi.fn(), vi.fn()];
  // A platform timer counts to 2^31 - 1 ms, a little under 25 days, so these waits are made of
  // several timers in a row under the id first given out.
  page.setTimeout(once, 60 * DAY_MS);
  page.setInterval(again, 30 * DAY_MS);
  const ids = [page.setTimeout(stopped, 60 * DAY_MS), page.setInterval(stopped, DAY_MS)];
  vi.advanceTimersByTime(DAY_MS - 1);
  page.clearInterval(ids[1]);
  // Now 29 days less 1 ms have passed: more than one platform timer can count, yet short of the 30
  // days, so nothing may have fired.
  vi.advanceTimersByTime(28 * DAY_MS);
  expect([once, again].map((fn) => fn.mock.calls.length)).toEqual([0, 0]);
  // By now a later timer runs for this id, and the lookup in `activeTimeouts` has to find that
  // one.
  page.clearTimeout(ids[0]);
  vi.advanceTimersByTime(62 * DAY_MS);
  // At 91 days less 1 ms the interval has fired at 30, 60 and 90 days, and the timeout once at 60.
  expect([once, again, stopped].map((fn) => fn.mock.calls.length)).toEqual([1, 3, 0]);
  // The interval alone is left: a timeout that fires removes its id, and so does stopping.
  expect(page.activeTimeouts?.size).toBe(1);
});

test('an event that can not be registered leaves the others their chance', () => {
  const log = vi.spyOn(logger, 'log').mockReturnValue();
  const page = open_view({});
  const unregister = vi.fn();
  const broken = {
    register() {
      throw new Error('a broken event');
    },
  };
  // The first event has no `register` and is passed over without a log, the second throws and is
  // logged, and the third must still be registered.
  page.register_workflows([{}, broken, { register: () => unregister }]);
  page.destroy();
  expect(unregister).toHaveBeenCalledOnce();
  expect(log).toHaveBeenCalledOnce();
});

test('messages reach their handlers in order, also those that the type does not declare', () => {
  const report = vi.spyOn(logger, 'error').mockReturnValue();
  const Group = {
    field_names: {},
    get_messages: ['reset'],
    get_private_messages: () => ['scroll'],
  };
  const [group] = open_view({ a: {} }, { definitions: { 'Element:Group': Group } }).children;
  const told: string[] = [];
  const first = group?.on_message('reset', (value) => {
    told.push(`first ${value}`);
    // Leaves during the first delivery, which goes on over the old array: `second` still hears
    // that message, and is alone for the next.
    if (first) group.off_message('reset', first);
  });
  group?.on_message('reset', (value) => told.push(`second ${value}`));
  group?.on_message('other', () => told.push('other'));
  for (const name of ['reset', 'reset', 'scroll', 'other']) group?.message(name, 7);
  expect(told).toEqual(['first 7', 'second 7', 'second 7', 'other']);
  expect(report.mock.calls).toEqual([
    ['Element does not support message name', { element_type: 'Group', name: 'other' }],
  ]);
  group?.destroy();
  group?.on_message('reset', () => told.push('too late'));
  group?.message('reset');
  expect(told).toHaveLength(4);
});

test('readers of a state wait until it is ready, and hear of other values alone', () => {
  const page = open_view({});
  const seen: unknown[] = [];
  page.state('count', STATE_NOT_READY);
  // While the state is not ready the run stops before `push`, so it leaves no entry. The repeated
  // 3 causes no new run, but null counts as a value.
  autorun(() => void seen.push(page.state('count')));
  for (const value of [3, 3, null]) {
    page.state('count', value);
    vi.runAllTimers();
  }
  expect(seen).toEqual([3, null]);
});

test('the first to ask for the size or the presses of an element has its component tell them', () => {
  const page = open_view({});
  const hear = vi.fn();
  page.listener = hear;
  const widths: number[] = [];
  autorun(() => void widths.push(page.current_width()));
  // Reading the width sets the request and tells the listener once, but the computation stops
  // before it can push.
  expect([widths, page.state('run_on_layout'), hear.mock.calls.length]).toEqual([[], true, 1]);

  page.setup_sizing_key.turn();
  // Once the sizing key has turned, a size that nobody reported reads as 0 instead of keeping its
  // reader waiting.
  expect(page.current_height()).toBe(0);
  page.state('current_width', 320);
  vi.runAllTimers();
  expect(widths).toEqual([320]);

  expect([page.state('is_pressed'), page.state('run_on_is_pressed')]).toEqual([false, true]);
  page.do_hide();
  page.do_hide();
  // One call each for the layout request, the press request and the first hiding. Hiding again
  // tells nobody.
  expect(hear).toHaveBeenCalledTimes(3);
});

test('every request for a fresh context draws the same numbers again', () => {
  const page = open_view({});
  const draw = () => page.prop_eval_context(true).random_generator.next();
  expect(draw()).toBe(draw());
  const injected = page.get_injected_context('Ann', 'text');
  expect(injected.datasources?.injected_value?.()).toBe('Ann');
  // The injected value belongs to the context made for it and must not show up in the ordinary
  // one.
  expect(page.prop_eval_context().datasources?.injected_value).toBeUndefined();
});
