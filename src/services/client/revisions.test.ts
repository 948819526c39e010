import { afterEach, expect, test, vi } from 'vitest';
import { lib_of } from '../../../test/lib';

const stored = vi.hoisted(() => new Map<string, string>());
vi.mock('@/mobile/local_storage', () => ({
  getItem: (key: string) => stored.get(key),
  setItem: (key: string, value: string) => stored.set(key, value),
  removeItem: (key: string) => stored.delete(key),
}));
const announce = vi.hoisted(() => ({ to: (_topic: string, _revision: string) => {} }));
vi.mock('@/client/watchChanges', () => ({
  watchChanges: (_: null, refresh: typeof announce.to) => {
    announce.to = refresh;
  },
}));

import { or_throw, set_global_lib } from '@/lib';
import { MakeKeyList, MakeSwitch } from '@/u/shared/async/k_async';
import { follow_revisions } from './revisions';

let host: { needsRefresh(): void } | undefined;
let typed = '';
let version = 7;
const running = MakeSwitch(null, 'no workflow runs');

/** A start of the runtime. `versions` tells each time whether a newer one of the app is there. */
function start(...versions: boolean[]) {
  running.turn_on();
  const idle = MakeKeyList();
  const workflow = {
    bad_revision: false,
    everything_completed: running,
    all_sent_to_server: idle,
  };
  set_global_lib(
    lib_of({
      workflow,
      location: { open_requests: idle },
      app: () => ({ last_change: () => version }),
    }),
  );
  const restart = vi.fn();
  const look = vi.fn(async () => versions.shift() ?? false);
  const has_newer = versions.length ? look : undefined;
  follow_revisions({ restart, has_newer, host: () => host, is_in_use: () => typed !== '' });
  return { restart, look, is_refused: () => or_throw().workflow.bad_revision };
}
const wait = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);

vi.useFakeTimers();
vi.spyOn(console, 'log').mockImplementation(() => {});
afterEach(() => {
  stored.clear();
  host = undefined;
  version = 7;
});

test('a new version is looked for until it is there, and then for a moment when nobody loses anything', async () => {
  const { restart, look, is_refused } = start(false, false, true);
  running.turn_off();
  announce.to('last change', '8');
  await wait(9);
  expect(look).toHaveBeenCalledTimes(1);
  await wait(20);
  expect(look).toHaveBeenCalledTimes(2);
  await wait(20);
  expect([look.mock.calls.length, restart.mock.calls.length]).toEqual([3, 0]);
  typed = 'Half a sentence';
  running.turn_on();
  await wait(5);
  expect(restart).not.toHaveBeenCalled();
  typed = '';
  await wait(1);
  expect([restart.mock.calls.length, is_refused()]).toEqual([1, false]);
});

test.each([
  ['last change', false],
  ['breaking revision', true],
])('what only a restart can bring, a new %s, is tried once', async (announced, refused) => {
  for (const [revision, restarts] of [
    ['8', 1],
    ['8', 0],
    ['9', 1],
  ] as const) {
    const { restart, is_refused } = start();
    announce.to(announced, revision);
    await wait(2);
    expect([restart.mock.calls.length, is_refused()]).toEqual([restarts, refused && restarts > 0]);
  }
});

test('each window of a browser restarts for a new version, and for one that its author has gone back to', async () => {
  const restarts_for = async (revision: string, ...windows: ReturnType<typeof in_window>[]) => {
    for (const { hear } of windows) hear(revision);
    await wait(2);
    return windows.map(({ restart }) => restart.mock.calls.length);
  };
  const in_window = () => ({ ...start(), hear: announce.to.bind(null, 'last change') });
  expect(await restarts_for('8', in_window(), in_window())).toEqual([1, 1]);
  version = 8;
  in_window();
  // By then no window was open.
  version = 7;
  expect(await restarts_for('8', in_window())).toEqual([1]);
});

test('a host that can refresh the app is asked each time', () => {
  const needsRefresh = vi.fn();
  host = { needsRefresh };
  const { restart, is_refused } = start(true);
  for (const revision of ['8', '8']) announce.to('last change', revision);
  expect([needsRefresh.mock.calls.length, restart.mock.calls.length]).toEqual([2, 0]);
  expect(is_refused()).toBe(true);
});
