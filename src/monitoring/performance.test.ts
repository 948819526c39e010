/*
 * Drives epochs from start to end and looks at the transactions and spans they leave behind. A
 * finished transaction lands in the completed list, from which the last test lets the reporting
 * timer send it. Epoch and list are shared by the module's tests, so both are emptied after each
 * one.
 */
import { lib_of } from '../../test/lib';
import '@/mobile/prelude';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { set_global_lib } from '@/lib';
import { Location } from '@/locations';
import { get_active_epoch } from '@/u/client_storage';
import { autorun, Box } from '@/u/shared/async/autorun';
import { clearCompletedTransactions, getCompletedTransactions } from './apm';
import { start as start_reports } from './apm_flush';
import * as performance_epochs from './performance';
import { EPOCHS, SPANS } from './performance_names';

/**
 * Stands in for the location's `post`, so reports are recorded here and not sent.
 */
const post = vi.fn();

beforeAll(() => {
  const location = Object.assign(new Location('https://shop.com/cart'), { post });
  set_global_lib(lib_of({ appname: () => 'shop', location }));
});
afterEach(() => {
  // Ending comes first because it moves an open transaction into the completed list, which the
  // next call then empties.
  performance_epochs.end();
  clearCompletedTransactions();
  vi.restoreAllMocks();
});

test('outside an epoch functions run and nothing is measured', () => {
  const { render } = SPANS;
  expect(performance_epochs.traceSpan(render.name, render.type, () => 7)).toBe(7);
  performance_epochs.endSpan(performance_epochs.startSpan(render.name, render.type));
  performance_epochs.addEpochLabels({ a: 1 });
  expect(getCompletedTransactions()).toEqual([]);
});

test('an epoch of a page begins with its load, and so does the drawing of it', () => {
  // A navigation entry with `fetchStart` 5 puts the page load 5 ms after `timeOrigin`. The entries
  // are read when the epoch ends, so the mock must still be in place then.
  vi.spyOn(performance, 'getEntriesByType').mockReturnValue([{ fetchStart: 5 } as never]);
  const page_load = performance.timeOrigin + 5;
  performance_epochs.start(EPOCHS.load_runmode.name);
  performance_epochs.addEpochLabels({ version: 2 });
  for (const { name, type } of [SPANS.render, SPANS.page_draw]) {
    performance_epochs.traceSpan(name, type, () => {});
  }
  // Taken now, because starting the next epoch ends this one and replaces it as the active epoch.
  const { id } = get_active_epoch() ?? {};
  performance_epochs.start(EPOCHS.load_editor.name);

  const [transaction] = getCompletedTransactions();
  expect(transaction).toMatchObject({
    name: 'Epoch: Runmode page fully loaded',
    labels: { epoch_id: id, appname: 'shop', page: 'cart', version: 2 },
    start: page_load,
    end: expect.any(Number),
  });
  // Only the render span is moved back to the page load; the `page_draw` span keeps the time at
  // which it really began.
  expect(transaction?.spans.map((span) => span.start === page_load)).toEqual([true, false]);
  expect(transaction?.spans[0]?.labels).toMatchObject({
    epoch_id: id,
    type: 'Drawing',
    version: 2,
  });
});

test('re-running what depends on a change is a span of the epoch', async () => {
  performance_epochs.start(EPOCHS.load_runmode.name);
  const box = Box(1);
  autorun(() => box());
  box(2);
  // The autorun runs again in a later flush, not within `box(2)`, so the span has to be waited
  // for.
  await expect.poll(() => get_active_epoch()?.transaction.spans).toHaveLength(1);
  expect(get_active_epoch()?.transaction.spans[0]?.name).toBe('Client: Autorun run_scheduled');
});

test('a span ends although its function throws', () => {
  performance_epochs.start(EPOCHS.load_editor.name);
  const fail = () => {
    throw new Error('no');
  };
  expect(() => performance_epochs.traceSpan('a', 'Network', fail)).toThrow('no');
  expect(get_active_epoch()?.transaction.spans[0]?.end).toBeGreaterThan(0);
});

test('finished transactions are reported once, and nothing is sent without one', () => {
  // The fake clock must be there before `start_reports`, which sets its first timer at once.
  vi.useFakeTimers();
  start_reports();
  expect(post).not.toHaveBeenCalled();
  performance_epochs.start(EPOCHS.load_editor.name);
  performance_epochs.end();
  // Clearing puts a new array in place of this one, so the test's reference still holds the
  // transaction after the report.
  const completedTransactions = getCompletedTransactions();
  // Three rounds of 2000 ms pass, yet one post is expected: the later rounds find the list empty.
  vi.advanceTimersByTime(6000);
  expect(post.mock.calls).toEqual([['server://user/apm', { completedTransactions, apm: true }]]);
  expect(completedTransactions.length).toBe(1);
  vi.useRealTimers();
});
