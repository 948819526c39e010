/*
 * Exercises `run_once` under fake timers. A call first tries its function directly, and a value or
 * failure from that settles the promise before the call returns; otherwise a watcher waits for a
 * result or for the time limit. The tests move the clock by hand and read the promise with
 * `inspect()`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { register_logger } from '@/logger';
import { UnexpectedError, UserError } from '@/u/shared/errors';
import { Box, no_outstanding_run_once, run_once, scheduled_key } from './autorun';
import { ensure_ready, MakeKey } from './k_async';
import { ReactiveGlobalState } from './reactive_state';

register_logger({ log: vi.fn() });
beforeEach(() => {
  vi.useFakeTimers();
});
// Running out the timers ends calls that a test left pending, by a time-out if need be; a tracked
// call that kept its key unturned would show here.
afterEach(async () => {
  await vi.runAllTimersAsync();
  expect(no_outstanding_run_once.is_turned()).toBe(true);
});

test('a value that is there resolves before the call returns, and is not followed', async () => {
  const box = Box(1);
  const fn = vi.fn(() => box());
  const callback = vi.fn();
  expect(run_once(30, fn, callback).inspect()).toEqual({ state: 'fulfilled', value: 1 });
  expect(callback).toHaveBeenCalledWith(null, 1);
  // The first attempt succeeded, so no watcher was made and this change has nobody to tell.
  box(2);
  await vi.runAllTimersAsync();
  expect(fn).toHaveBeenCalledTimes(1);
});

test('it waits for what is still loading, and only for that', async () => {
  const [loading, ready] = [Box(0, true), Box(1)];
  const fn = vi.fn(() => loading() + ready());
  const promise = run_once(30, fn);
  expect(no_outstanding_run_once.is_turned()).toBe(false);
  // Forgets the runs made while the call was set up, so that only re-runs count below.
  fn.mockClear();
  ready(10);
  await vi.advanceTimersByTimeAsync(1);
  expect(fn).not.toHaveBeenCalled();
  loading(5);
  expect(scheduled_key.is_turned()).toBe(false);
  await vi.advanceTimersByTimeAsync(1);
  // The re-run reads both boxes afresh: 5 + 10, not 5 + 1.
  expect(promise.inspect()).toEqual({ state: 'fulfilled', value: 15 });
  expect(no_outstanding_run_once.is_turned()).toBe(true);
});

test('all that is still loading is asked for at once', () => {
  const asked: string[] = [];
  const load = (name: string) => {
    asked.push(name);
    return ensure_ready(MakeKey(1, name));
  };
  run_once(1, () => [load('a'), load('b')]).callback(() => {});
  // The watcher runs the function again after the first attempt, so only the first two entries
  // show that `a` did not stop `b`.
  expect(asked.slice(0, 2)).toEqual(['a', 'b']);
});

test('an untracked call holds nobody back', async () => {
  const loading = Box(0, true);
  const promise = run_once(30, loading, null, true);
  expect(no_outstanding_run_once.is_turned()).toBe(true);
  loading(1);
  expect(scheduled_key.is_turned()).toBe(true);
  await vi.advanceTimersByTimeAsync(1);
  expect(promise.inspect().state).toBe('fulfilled');
});

test('a failure rejects', () => {
  const console_error = vi.spyOn(console, 'error').mockImplementation(() => {});
  const failure = new UnexpectedError('no');
  const promise = run_once(30, () => {
    throw failure;
  });
  expect(promise.inspect()).toEqual({ state: 'rejected', reason: failure });
  expect(console_error).toHaveBeenCalledWith('run_once failed with error', failure.stack);
  console_error.mockRestore();
  expect(() => run_once('30' as never, () => 1)).toThrow('non-numeric value for timeout_seconds');
});

test('a time-out says what was waited for, or that the server was out of reach', async () => {
  const wait = function loading_the_list() {
    ensure_ready(MakeKey(null, 'the list'));
  };
  const timed_out = run_once(2, wait);
  // The key has no limit of its own, so the 2000 ms count. With 0 ms remaining the call still
  // waits; the look at 2001 ms rejects it.
  await vi.advanceTimersByTimeAsync(1999);
  expect(timed_out.inspect().state).toBe('pending');
  await vi.advanceTimersByTimeAsync(5);
  expect(timed_out.inspect()).toMatchObject({
    reason: {
      message: 'autorun.run_once timeout',
      args: {
        timeout_seconds: 2,
        fn_source: 'loading_the_list',
        waiting_on: 'waiting on [KeyList(1) Key the list ]',
      },
    },
  });

  const offline = run_once(2, wait);
  // Read only when the time is up, so it can be set after the call. It is shared state, hence put
  // back before the expectation can throw.
  ReactiveGlobalState.server_connection_problems = true;
  await vi.advanceTimersByTimeAsync(2005);
  ReactiveGlobalState.server_connection_problems = false;
  expect(offline.inspect()).toEqual({
    state: 'rejected',
    reason: new UserError('BAD_CONNECTION'),
  });
});

// The key's limit replaces the 5 s of the call, in both directions: 1 s rejects at the look after
// 1001 ms, while 20 s is still pending after 15.
test.each([
  { key_limit: 1, after: 1500, state: 'rejected' },
  { key_limit: 20, after: 15000, state: 'pending' },
  { key_limit: Infinity, after: 100000, state: 'pending' },
])('a key with a limit of $key_limit s sets the limit', async ({ key_limit, after, state }) => {
  const key = MakeKey(key_limit, 'limited');
  const promise = run_once(5, () => ensure_ready(key));
  await vi.advanceTimersByTimeAsync(after);
  expect(promise.inspect().state).toBe(state);
  // Without this the endless key would have the time looked at every 10 s forever, and the timers
  // would never run out.
  key.turn();
});
