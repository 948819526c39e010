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
import { follow_revisions } from './revisions';

let host: { needsRefresh(): void } | undefined;

/** What the runtime does about these, after a start of its own. */
function start(...revisions: string[]) {
  set_global_lib(lib_of({ workflow: { bad_revision: false } }));
  const restart = vi.fn();
  follow_revisions(restart, () => host);
  for (const revision of revisions) announce.to('last change', revision);
  vi.advanceTimersByTime(2000);
  return [restart.mock.calls.length, or_throw().workflow.bad_revision];
}

vi.useFakeTimers();
vi.spyOn(console, 'log').mockImplementation(() => {});
afterEach(() => {
  stored.clear();
  host = undefined;
});

test('the app restarts itself once for each revision, and then goes on with what it has', () => {
  expect(start('8', '8')).toEqual([1, true]);
  expect(start('8')).toEqual([0, false]);
  expect(start('9')).toEqual([1, true]);
});

test('a host that can refresh the app is asked each time', () => {
  const needsRefresh = vi.fn();
  host = { needsRefresh };
  expect(start('8', '8')).toEqual([0, true]);
  expect(needsRefresh).toHaveBeenCalledTimes(2);
});
