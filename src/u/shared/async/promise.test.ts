/*
 * Pins down the system's own promises and the helpers built on them. Handlers run inside the call
 * that settles a promise, so nearly all tests settle one and check the outcome on the next line,
 * without awaiting. Where time matters, fake timers are moved by hand. A rejected promise and its
 * reason are made once, while the module loads, and shared by several tests, which only read or
 * follow them.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { NotReadyError, UnexpectedError } from '@/u/shared/errors';
import {
  type KeyBase,
  MakeKey,
  PromiseClass,
  promise_array,
  retry,
  retry_on_match,
  Promise as system_promise,
  timeout_promise,
} from './k_async';
import { ReactiveGlobalState } from './reactive_state';

// Some tests stub globals or fake the timers; undoing it here also covers a test that fails
// halfway.
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

/**
 * The text is what keeps it pending: without a second argument the constructor would settle it at
 * once, with undefined.
 */
const pending = <T = unknown>() => new PromiseClass<T>(undefined, 'a test');
const fails = (message: string) => () => {
  throw new UnexpectedError(message);
};

test('handlers run within the call that settles, and at once afterwards', () => {
  const promise = pending<number>();
  const seen: unknown[] = [];
  promise.then((value) => seen.push(value));
  promise.then((value) => new PromiseClass(value + 1)).then((value) => seen.push(value));
  promise.resolve(1);
  expect(seen).toEqual([1, 2]);
  promise.then((value) => seen.push(value));
  expect(seen).toEqual([1, 2, 1]);
  // The first outcome stays: both calls find the promise settled and change nothing.
  promise.reject('too late');
  promise.resolve(5);
  expect(promise.inspect()).toEqual({ state: 'fulfilled', value: 1 });
});

test('a chain settles however long it is, each handler followed by what it causes', () => {
  const first = pending<number>();
  let [last, adopted] = [first, first];
  // Builds two chains on the same promise, 20000 links each: one through handlers that return
  // promises, one through promises resolved with promises. Settling them by nested calls could
  // exhaust the stack. Each handler adds 1, so 0 arrives as 20000 in the first chain and as 0 in
  // the second.
  for (let at = 0; at < 20000; at++) {
    last = last.then((value) => new PromiseClass(value + 1));
    adopted = new PromiseClass(adopted);
  }
  const seen: string[] = [];
  const note = (text: string) => () => seen.push(text);
  first.then(note('a')).then(note('after a'));
  first.then(note('b'));
  first.resolve(0);
  expect([last.inspect(), adopted.inspect()]).toEqual([
    { state: 'fulfilled', value: 20000 },
    { state: 'fulfilled', value: 0 },
  ]);
  // What a handler causes is put ahead of the steps still left, so 'after a' comes before 'b',
  // though b was registered on the first promise itself.
  expect(seen).toEqual(['a', 'after a', 'b']);
});

test('promises that follow each other stay pending, and say so', () => {
  const [a, b] = [pending(), pending()];
  a.resolve(b);
  b.resolve(a);
  // The walk from a reaches b, whose wait leads back to a, already in the set. It ends there, with
  // b still waiting for a promise, which gives the text 'itself'.
  expect([String(a), a.get_prefetching()]).toEqual(['Promise(waiting on itself)', false]);
  b.prefetching = true;
  expect(a.get_prefetching()).toBe(true);
});

const reason = new UnexpectedError('reason');
const inner = pending();
inner.reject(reason);
// What a failure handler returns decides the new promise: nothing fulfils it, while 'why' becomes
// its reason. The promises are built while the table is, and their state can be read without
// awaiting.
test.each([
  ['a function that fails', new PromiseClass(fails('reason')), 'rejected'],
  ['a promise that fails', new PromiseClass(inner), 'rejected'],
  ['a handler that fails', new PromiseClass(1).then(fails('reason')), 'rejected'],
  ['a failure passed on', inner.then(() => 1), 'rejected'],
  ['a failure handler that fails', inner.then(null, fails('other')), 'rejected'],
  ['a failure handler that returns nothing', inner.then(null, () => {}), 'fulfilled'],
  ['a failure handler that returns a text', inner.then(null, () => 'why'), 'rejected'],
  ['a rejection for no reason', pending().then(), 'pending'],
])('%s', (_, promise, state) => {
  expect(promise.inspect().state).toBe(state);
});

test('a rejection for no reason counts as fulfilled', () => {
  const promise = pending();
  promise.reject();
  const handler = vi.fn();
  // This handler comes after the rejection, so it is told the outcome by the stored error. That is
  // undefined, hence it runs as for a value.
  promise.then(handler);
  expect(promise.inspect()).toEqual({ state: 'fulfilled', value: undefined });
  expect(handler).toHaveBeenCalledWith(undefined);
});

test('the factory gives promises back, and names what a pending one waits for', async () => {
  const promise = pending();
  const foreign = globalThis.Promise.resolve(1);
  expect(system_promise(promise)).toBe(promise);
  expect(system_promise(foreign)).toBe(foreign);
  expect(system_promise(7).inspect()).toEqual({ state: 'fulfilled', value: 7 });
  const named = system_promise(null, 'property evaluation');
  // The text names what the end of the chain waits for, two promises further on.
  expect(String(named.then().then())).toBe('Promise(waiting on property evaluation)');
  const key = MakeKey(null, 'door');
  expect(String(key.to_promise())).toBe('Promise(waiting on Key door)');
  expect(String(system_promise(7))).toBe('Promise(7)');
  expect(await system_promise(7).then((value) => value + 1)).toBe(8);
});

test('a promise can be read by a computation: value, error, or the key to wait for', () => {
  const promise = pending<string>();
  const collected: KeyBase[] = [];
  // A collector is in place, yet sync must throw the key and not leave it there, or the reader
  // would go on without a value. Hence the list is expected to stay empty.
  ReactiveGlobalState.CurrentNotReadyCatcher = collected;
  try {
    promise.sync();
    // Its own error lands in the catch below and fails the instance check there.
    expect.unreachable();
  } catch (signal) {
    expect(signal).toBeInstanceOf(NotReadyError);
    expect((signal as NotReadyError).not_ready_key).toBe(promise.ready_key());
  } finally {
    // This state is global: left set, it would collect keys in later tests.
    ReactiveGlobalState.CurrentNotReadyCatcher = null;
  }
  expect(collected).toEqual([]);
  promise.resolve('here');
  expect(promise.sync()).toBe('here');
  expect(promise.ready_key().is_turned()).toBe(true);
  expect(() => inner.sync()).toThrow(reason);
});

test('error-first callbacks, both ways', () => {
  const promise = pending<number>();
  const callback = vi.fn();
  promise.callback(callback);
  promise.make_cb()(null, 3);
  const failing = pending();
  failing.callback(callback);
  failing.make_cb()(reason);
  expect(callback.mock.calls).toEqual([[null, 3], [reason]]);
  // A handler of the wrong type throws at the call itself; it doesn't reject the new promise.
  expect(() => promise.then('text' as never)).toThrow('not a function');
});

test('on the phone a rejection that nobody handles within 100 ms is logged', async () => {
  // The imports below then evaluate the modules anew, with the stubs in place. The logger has to
  // come from the same fresh set, or the mock would be registered with another instance.
  vi.resetModules();
  vi.stubGlobal('window', globalThis);
  vi.stubGlobal('isNativeRuntime', true);
  vi.useFakeTimers();
  const { PromiseClass } = await import('./k_async');
  const log = vi.fn();
  (await import('@/logger')).register_logger({ log });

  const reject = (prepare?: (promise: InstanceType<typeof PromiseClass>) => void) => {
    const promise = new PromiseClass(undefined, 'a test');
    prepare?.(promise);
    promise.reject('lost');
    return promise;
  };
  // Asking for the key adds a follower before the rejection, so no timer starts. The next promise
  // gets its handler at 50 ms, and its timer finds it handled at 100.
  reject((promise) => promise.ready_key());
  const handled = reject();
  vi.advanceTimersByTime(50);
  handled.then(null, () => {});
  vi.advanceTimersByTime(60);
  expect(log).not.toHaveBeenCalled();
  reject();
  vi.runAllTimers();
  expect(log.mock.calls).toEqual([
    ['error', 'Unhandled promise rejection', { err: expect.any(Error) }],
  ]);
});

test('many promises become one, values in the order of the list', () => {
  const promises = [pending<number>(), pending<number>(), pending<number>()];
  const all = promise_array(promises);
  // Settles the last promise first, with 2, then 1 and 0; the result still follows the list.
  for (const [at, promise] of [...promises.entries()].reverse()) promise.resolve(at);
  expect(all.inspect()).toEqual({ state: 'fulfilled', value: [0, 1, 2] });
  expect(promise_array([]).inspect()).toEqual({ state: 'fulfilled', value: [] });
  expect(promise_array([new PromiseClass(1), inner]).inspect()).toMatchObject({ reason });
});

test('a timed promise resolves after its time', () => {
  vi.useFakeTimers();
  const promise = timeout_promise(20);
  vi.advanceTimersByTime(19);
  expect(String(promise)).toBe('Promise(waiting on k_async.timeout_promise:20)');
  vi.advanceTimersByTime(1);
  expect(promise.inspect().state).toBe('fulfilled');
});

test('retries end with the first success, the last failure, or a server that is too busy', () => {
  const attempts = vi.fn(fails('no'));
  expect(() => retry(2, 0, attempts)).toThrow('no');
  // Two retries mean three calls, the first one included.
  expect(attempts).toHaveBeenCalledTimes(3);

  let left = 2;
  // Fails while left is 2 and 1, and succeeds on the third call.
  expect(retry(5, null, () => (left-- ? fails('not yet')() : 'done'))).toBe('done');

  const busy = vi.fn(fails('Oh: Operation timed out -- app too busy'));
  expect(() => retry(5, 0, busy)).toThrow('too busy');
  expect(busy).toHaveBeenCalledTimes(1);

  const looping = { retries: 2, try_fn: () => 1, match_fn: () => true };
  expect(() => retry_on_match(looping)).toThrow('retry_on_match is looping');
  const choosy = vi.fn(fails('other'));
  const match_fn = (failure: unknown) => String(failure).includes('mine');
  expect(() => retry_on_match({ retries: 2, try_fn: choosy, match_fn })).toThrow('other');
  // A failure that match_fn turns down is thrown on at once, with both retries unused.
  expect(choosy).toHaveBeenCalledTimes(1);
  expect(() => retry('2' as never, 0, () => 1)).toThrow('k_async.retry bad retries');
  expect(() => retry(1, 5, fails('no'))).toThrow('Function should only be called on the server');
});
