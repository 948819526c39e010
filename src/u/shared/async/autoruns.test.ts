/*
 * Exercises effects, watchers, boxes and waits through their public exports, on fake time. The
 * tests change a box, let the queued work run with settle, and then compare what the effects saw
 * or how often they ran. An expectation placed before settle therefore shows what happens at once,
 * and one after it what the flush brings.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { NotReadyError, UnexpectedError } from '@/u/shared/errors';
import {
  AlwaysErrorWatcher,
  autorun,
  autorun_once,
  autorun_return,
  autorun_top,
  autotop,
  Box,
  FakeWatcher,
  mock_auto_run,
  singleton,
  Watcher,
  wait_for_attached,
  wait_for_updates,
  wait_for_visible,
} from './autorun';

beforeEach(() => {
  vi.useFakeTimers();
});
// Work that one test leaves queued runs out here, so that it can't fire in the middle of the next
// one.
afterEach(() => settle());
/**
 * The asynchronous form also lets promise jobs run between the timers.
 */
const settle = () => vi.runAllTimersAsync();

test('a conditional effect runs and reacts only while its condition holds', async () => {
  // The condition starts as not ready, which must count as not holding; on(false) then makes it
  // ready without changing its value.
  const [on, box] = [Box(false, true), Box(0)];
  const seen: number[] = [];
  const ended = vi.fn();
  const effect = autorun({ do: () => seen.push(box()), while: () => on(), finally: ended });
  on(false);
  await settle();
  expect(seen).toEqual([]);
  on(true);
  await settle();
  box(1);
  await settle();
  on(false);
  await settle();
  box(2);
  await settle();
  // The 2 is missing because it was set during the pause. The change isn't lost: once released,
  // the effect runs a single time with the latest value.
  expect(seen).toEqual([0, 1]);
  on(true);
  await settle();
  expect(seen).toEqual([0, 1, 2]);
  effect.destroy();
  expect(ended).toHaveBeenCalledOnce();
  expect(on(false)).toBe(undefined);
});

test('a part of a computation makes it run again only when its own value changes', async () => {
  const box = Box(1);
  const seen: boolean[] = [];
  autorun(() => seen.push(autorun_return(() => box() > 2)));
  for (const value of [2, 3, 4, 1]) {
    box(value);
    await settle();
  }
  // From 1 the values go to 2, 3, 4 and 1, so the part gives false, false, true, true, false. The
  // steps to 2 and to 4 leave it as it was and don't reach the outer effect.
  expect(seen).toEqual([false, true, false]);
});

test('autorun_once never runs again; a watcher waits for a reader or the end of the task', async () => {
  const box = Box(0);
  const [once, watched] = [vi.fn(() => box()), vi.fn(() => box())];
  autorun_once(once);
  Watcher(watched);
  // Nobody has read the watcher yet, so its first run is still queued, while autorun_once has run
  // already.
  expect([once.mock.calls.length, watched.mock.calls.length]).toEqual([1, 0]);
  await settle();
  box(1);
  await settle();
  expect([once.mock.calls.length, watched.mock.calls.length]).toEqual([1, 2]);
});

test('what runs at the top links to nothing and belongs to nobody', async () => {
  const [outer, inner] = [Box(0), Box(0)];
  const [ran, ran_inside] = [vi.fn(), vi.fn()];
  const get_instance = singleton(
    class {
      value = inner();
    },
  );
  const effect = autorun(() => {
    ran(outer(), autorun_top(inner), get_instance());
    // Made only in the first run, when outer is 0. Being at the top, it has to outlive both the
    // second run and the destruction of the effect around it.
    if (outer() === 0) autotop(() => ran_inside(inner()));
  });
  outer(1);
  await settle();
  inner(1);
  await settle();
  effect.destroy();
  inner(2);
  await settle();
  // One run at the start and one for outer(1); the changes of inner cause none, although the
  // effect read it through autorun_top and the singleton.
  expect(ran).toHaveBeenCalledTimes(2);
  expect(ran_inside.mock.calls).toEqual([[0], [1], [2]]);
  expect(get_instance()).toBe(get_instance());
  expect(() => autorun_top(Box(0, true))).toThrow(NotReadyError);
});

test('a box reads, sets, and waits for a value', async () => {
  const box = Box<number | undefined>(1);
  const { get, dangerously_peek } = box;
  expect([box(), box(2), get(), dangerously_peek()]).toEqual([1, undefined, 2, 2]);
  // An undefined value makes the call a read, so the box keeps its 2; only set can store
  // undefined.
  box(undefined);
  expect(box()).toBe(2);
  const { set } = box;
  set(undefined);
  expect(box()).toBe(undefined);

  set(7);
  const seen: unknown[] = [];
  autorun(() => seen.push(box()));
  expect(box.to_promise().inspect()).toEqual({ state: 'fulfilled', value: 7 });
  // With true as the second argument the value is ignored: 99 is never stored, and peeking still
  // gives 7.
  box(99, true);
  const promise = box.to_promise();
  expect(box).toThrow(NotReadyError);
  expect([promise.inspect().state, box.dangerously_peek()]).toEqual(['pending', 7]);
  // The same value makes the box ready again and settles the promise, but counts as no change, so
  // the effect doesn't run a second time.
  box(7);
  expect(promise.inspect()).toEqual({ state: 'fulfilled', value: 7 });
  await settle();
  expect(seen).toEqual([7]);
});

test("a box has its members on the phones' engine, too, whose bound functions are all alike", () => {
  const { bind } = Function.prototype;
  const plain = vi.spyOn(Function.prototype, 'bind').mockImplementation(function (
    this: unknown,
    ...given
  ) {
    // Uses the bind saved above, since calling the replaced one here would lead back into this
    // function.
    return Object.setPrototypeOf(bind.apply(this as () => void, given), Function.prototype);
  });
  const box = Box(1);
  plain.mockRestore();
  box.set(2);
  expect([box(), box.get()]).toEqual([2, 2]);
});

test('a mock run tells whether anything that it read has changed since', () => {
  const [box, unread] = [Box(1), Box(1)];
  const parity = Watcher(() => box() % 2);
  const mock = mock_auto_run(() => parity.get());
  expect(mock.will_run()).toBe(false);
  unread(2);
  box(3);
  expect(mock.will_run()).toBe(false);
  box(4);
  // Box 3 left the parity at 1, but 4 turns it to 0. The first question reports that and uses it
  // up, so the second one gets false.
  expect([mock.will_run(), mock.will_run()]).toEqual([true, false]);
  mock.destroy();
  box(5);
  expect(mock.will_run()).toBe(false);
});

test('a fixed value reads like a watcher', () => {
  const watchers: Watcher<number>[] = [FakeWatcher(3), Watcher(() => 3)];
  const answers = watchers.map((watcher) => {
    const heard: number[] = [];
    const answer = [watcher.get(), watcher.get_current(), watcher.get_current_status()];
    watcher.on_value((value) => heard.push(value));
    watcher.once_condition(3, (value) => heard.push(value));
    watcher.on_condition(
      (value) => value > 3,
      (value) => heard.push(value),
    );
    return [...answer, watcher.get_current_status_array(), watcher.max_expected_time(), heard];
  });
  expect(answers[0]).toEqual(answers[1]);
  // Heard once through on_value and once through once_condition; 3 > 3 is false, so on_condition
  // adds nothing.
  expect(answers[0]?.at(-1)).toEqual([3, 3]);
  expect(() => AlwaysErrorWatcher.get()).toThrow('This watcher cannot be accessed');
});

test('wait_for_updates waits for 10 ms and until nothing runs any more', async () => {
  const box = Box(0);
  const called = vi.fn();
  autorun(() => {
    if (box() < 3) setTimeout(() => box(box() + 1), 8);
  });
  await settle();
  // Starts the chain again: three steps of 8 ms lie ahead when the wait begins.
  box(0);
  wait_for_updates(called);
  await vi.advanceTimersByTimeAsync(9);
  expect(called).not.toHaveBeenCalled();
  await settle();
  expect(called).toHaveBeenCalledOnce();
});

test('waits for page elements end with the element', async () => {
  const callback = vi.fn();
  const node = { isConnected: false, outerHTML: '<p>' };
  const listeners: (() => void)[] = [];
  const element = {
    0: node,
    is: vi.fn(() => false),
    on: (_: string, fn: () => void) => listeners.push(fn),
  };
  wait_for_visible(element, callback);
  await settle();
  // The element never becomes visible, so the polling has to give up by itself; otherwise settle
  // would find timers without end.
  expect(element.is).toHaveBeenCalledTimes(7);

  wait_for_attached(element, callback);
  await vi.advanceTimersByTimeAsync(100);
  expect(callback).not.toHaveBeenCalled();
  node.isConnected = true;
  await settle();
  expect(callback).toHaveBeenCalledOnce();

  node.isConnected = false;
  wait_for_attached(element, callback);
  // The stub ignores event names and keeps the listeners of all waits, so those of the earlier
  // ones are called again too.
  for (const remove of listeners) remove();
  await settle();
  expect(callback).toHaveBeenCalledOnce();
});

test('a failure in a computation reaches its reader', () => {
  const failing = () => {
    throw new UnexpectedError('no');
  };
  expect(() => autorun_return(failing)).toThrow('no');
});
