import { afterEach, expect, test, vi } from 'vitest';
import { lib_of } from '../../../test/lib';

const stored = vi.hoisted(() => new Map<string, string>());
vi.mock('@/mobile/local_storage', () => ({
  getItem: (key: string) => stored.get(key),
  setItem: (key: string, value: string) => stored.set(key, value),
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
  set_global_lib(lib_of({ workflow, location: { open_requests: idle } }));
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

test('a host that can refresh the app is asked each time', () => {
  const needsRefresh = vi.fn();
  host = { needsRefresh };
  const { restart, is_refused } = start(true);
  for (const revision of ['8', '8']) announce.to('last change', revision);
  expect([needsRefresh.mock.calls.length, restart.mock.calls.length]).toEqual([2, 0]);
  expect(is_refused()).toBe(true);
});
