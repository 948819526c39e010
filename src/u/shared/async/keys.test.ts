/*
 * Exercises keys, switches and key lists through what their listeners hear, with the logger
 * replaced by a mock. The tests change a key and compare the recorded messages, so they pin both
 * the order of notifications and the changes that must stay silent. They also cover waiting for
 * several keys, collecting or throwing for values that aren't ready, and the warnings for late
 * keys and for too many listeners. The mock is shared, and is cleared after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { register_logger } from '@/logger';
import { NotReadyError, UnexpectedError } from '@/u/shared/errors';
import {
  ensure_ready,
  type KeyBase,
  MakeKey,
  MakeKeyList,
  MakeSwitch,
  run_without_catching_not_ready,
  type Switch,
  TransientKeyList,
  WaitFor,
} from './k_async';
import { ReactiveGlobalState } from './reactive_state';

const log = vi.fn();
register_logger({ log });

afterEach(() => {
  // The listener leak test compares the complete list of log calls, so an entry left by an earlier
  // test would break it.
  log.mockClear();
  vi.useRealTimers();
});

/** Writes down what a key tells its listeners. */
function listen_to(key: KeyBase, id = -1) {
  // Keys number themselves from 0 upwards, so a negative id can't collide with that of a list
  // listening to the same key. A second listener with an id already present is ignored, which is
  // why several on one key need different ids.
  const heard: string[] = [];
  key.listen({
    id: () => id,
    notify: (changed) => heard.push(changed.is_turned() ? 'on' : 'off'),
    notify_dead: () => heard.push('dead'),
  });
  return heard;
}

const switch_on = (name: string) => {
  const made = MakeSwitch(null, name);
  made.turn_on();
  return made;
};

test('a key turns once, a switch as often as it likes until it is destroyed', () => {
  const key = MakeKey(null, 'a key');
  const key_heard = listen_to(key);
  key.turn();
  key.turn();
  expect(key_heard).toEqual(['on']);

  const off = MakeSwitch(null, 'off');
  const off_heard = listen_to(off);
  // The switch starts off, so this changes nothing and nobody is told. Destroying it while off
  // turns it on, so the last message is 'on' and not 'dead'.
  off.turn_off();
  off.turn_on();
  off.turn_on();
  off.turn_off();
  off.destroy();
  expect(off_heard).toEqual(['on', 'off', 'on']);
  expect(() => off.turn_off()).toThrow('cannot turn off a destroyed switch');
  expect(off.is_turned()).toBe(true);

  const on = switch_on('on');
  const on_heard = listen_to(on);
  on.destroy();
  expect(on_heard).toEqual(['dead']);
});

// The key dies by turning, so the list drops it. The switch then moves the unturned count from 0
// to 1 and back, heard as 'off' and 'on'. Its destruction removes a member that was counted as
// turned already, so the list stays silent.
test('a list is turned while all its members are, and tells of its own changes only', () => {
  const key = MakeKey(null, 'key');
  const on = switch_on('switch');
  const list = MakeKeyList([key, on]);
  const heard = listen_to(list);
  key.turn();
  expect(heard).toEqual(['on']);
  on.turn_off();
  on.turn_on();
  on.destroy();
  expect(heard).toEqual(['on', 'off', 'on']);
  expect(list.get()).toEqual([]);

  const late = list.make(null, 'late');
  expect(heard).toEqual(['on', 'off', 'on', 'off']);
  // Destroying an unturned list empties it, which turns it, so whoever waits for it is released.
  list.destroy();
  expect(heard).toEqual(['on', 'off', 'on', 'off', 'on']);
  expect(() => list.add_key(late)).toThrow('cannot add key to a destroyed list');
});

test('a batch tells of a change only when the state differs at its end', () => {
  const list = MakeKeyList([MakeKey(null, 'old')]);
  const heard = listen_to(list);
  // The unturned count goes 1, 0, 1 within the first batch, so the state is the same at both ends.
  // The second batch goes from 1 to 0 and reports once.
  list.batch_notifications();
  list.remove_all();
  list.add_key(MakeKey(null, 'new'));
  list.notify_batch();
  expect(heard).toEqual([]);
  list.batch_notifications();
  list.remove_all();
  list.notify_batch();
  expect(heard).toEqual(['on']);
  expect(() => list.notify_batch()).toThrow('batch_notification not called');
});

test.each([
  ['turns back', (flips: Switch) => flips.turn_off(), [false, false]],
  ['destroys', (flips: Switch) => flips.destroy(), [true, true]],
])('a switch that a listener %s leaves every list with the right count', (_, change, turned) => {
  const flips = MakeSwitch(null, 'flips');
  // The id of -1 puts this listener ahead of the lists, so the switch has changed again before
  // they hear of the first change. Each list must compare the switch's present state with the one
  // it last counted, or its count would be off by one.
  const once = { id: () => -1, notify: vi.fn(), notify_dead: () => {} };
  once.notify.mockImplementationOnce(() => change(flips));
  flips.listen(once);
  const lists = [MakeKeyList([flips]), TransientKeyList([flips])];
  flips.turn_on();
  expect(lists.map((list) => list.is_turned())).toEqual(turned);
  flips.turn_on();
  expect(lists.map((list) => list.is_turned())).toEqual([true, true]);
});

test('WaitFor calls back once, with the last key, or at once', () => {
  const [a, b, c] = [MakeKey(null, 'a'), MakeKey(null, 'b'), MakeKey(null, 'c')];
  const called = vi.fn();
  WaitFor([a, b], c, called);
  c.turn();
  a.turn();
  expect(called).not.toHaveBeenCalled();
  b.turn();
  expect(called).toHaveBeenCalledTimes(1);
  // Both keys have turned by now, and the next call has no keys at all, so each calls back before
  // it returns: 1 + 2 = 3.
  WaitFor([a, b], called);
  WaitFor(called);
  expect(called).toHaveBeenCalledTimes(3);
  WaitFor(a, null);
});

test('a listener that fails is logged, and everybody else still hears of the change', () => {
  const key = MakeKey(null, 'key');
  const failure = new UnexpectedError('no good');
  WaitFor(key, () => {
    throw failure;
  });
  const called = vi.fn();
  WaitFor(key, called);
  const invalidated = vi.fn();
  // The dependency is a separate road from the listeners, and must be served even though a
  // callback on the same key throws.
  key.turned_dependency().once_invalidate(invalidated);
  key.turn();
  expect(called).toHaveBeenCalledOnce();
  expect(invalidated).toHaveBeenCalledOnce();
  expect(log).toHaveBeenCalledWith('error', 'no good', expect.anything());
});

test('listeners are told in the order of their ids, but for those that left or came meanwhile', () => {
  const key = MakeSwitch(null, 'key');
  const told: number[] = [];
  const listener = (id: number, then = () => {}) => ({
    id: () => id,
    notify: () => {
      told.push(id);
      then();
    },
    notify_dead: () => {},
  });
  const leaves = listener(-2);
  const comes = listener(-1);
  key.listen(leaves);
  key.listen(
    listener(-3, () => {
      key.unlisten(leaves);
      key.listen(comes);
    }),
  );
  // Added last but told first, since the lowest id goes first. Then -3 removes -2, which is
  // skipped, and adds -1, which isn't among those present when the change came.
  key.listen(listener(-4));
  key.turn_on();
  expect(told).toEqual([-4, -3]);
});

test('a value that is not ready is collected where somebody collects, and thrown elsewhere', () => {
  const key = MakeKey(null, 'loading');
  expect(() => ensure_ready(key)).toThrow(NotReadyError);
  const caught: KeyBase[] = [];
  ReactiveGlobalState.CurrentNotReadyCatcher = caught;
  try {
    expect(ensure_ready(key)).toBe(false);
    expect(() => ensure_ready(key, false)).toThrow(NotReadyError);
    expect(() => run_without_catching_not_ready(() => ensure_ready(key))).toThrow(NotReadyError);
    // Collecting works again after the call that suspended it, even though that call threw. Only
    // the two calls that returned false leave a key in the list.
    expect(ensure_ready(key)).toBe(false);
    expect(caught).toEqual([key, key]);
  } finally {
    // The catcher is global, so it has to be reset even when an expectation fails.
    ReactiveGlobalState.CurrentNotReadyCatcher = null;
  }
  key.turn();
  expect(ensure_ready(key)).toBe(true);
});

test('a late key is reported and named as late, and stays unturned', () => {
  vi.useFakeTimers();
  const on_timeout = vi.fn();
  let named = 'early';
  // The name is a function, evaluated only when text is needed: the report and the list's text
  // after the timeout both say 'late'.
  const key = MakeKey(30, () => named, on_timeout);
  const endless = MakeKey(Infinity, 'endless');
  const list = MakeKeyList([key, endless, MakeKey(0, 'timeless')]);
  // Infinity loses to 30000, and a timeout of 0 sets no end time, so that key has no say.
  expect(list.max_expected_time()).toBe(30000);
  expect(String(list)).toBe('[KeyList(3) Key early, Key endless, Key timeless ]');
  named = 'late';
  // One millisecond beyond the limit, as a key counts as late only when its end time is strictly
  // past; hence 30000 - 30001 = -1 below.
  vi.advanceTimersByTime(30001);
  expect(on_timeout).toHaveBeenCalledOnce();
  const data = { wait_seconds: 30, name: 'late' };
  expect(log).toHaveBeenCalledWith('info', 'Key failed to return after timeout', data);
  expect(String(list)).toBe(
    '[KeyList(3) Key late timed out after 30 seconds, Key endless, Key timeless ]',
  );
  expect(list.max_expected_time()).toBe(-1);
  expect(String(MakeKeyList())).toBe('[KeyList(0)  ]');

  // Turning cancels the timer, so running all timers adds no second call.
  MakeKey(5, 'in time', on_timeout).turn();
  vi.runAllTimers();
  expect(on_timeout).toHaveBeenCalledOnce();
});

test('a leak of listeners is reported when their count climbs to 10000', () => {
  const key = MakeKey(null, 'popular');
  // Ids -10001 to -1 make 10001 listeners. The warning comes when the count is exactly 10000, so
  // the last one adds no second warning.
  for (let id = -10001; id < 0; id++) listen_to(key, id);
  expect(log.mock.calls).toEqual([['warn', 'Listener count at 10000', { key: 'Key popular' }]]);
});
