/*
 * Plays notices into `watchChanges` and checks when it asks for a refresh, then checks separately
 * how `merge_changes` folds changes together. The mocked `watch` stores its callback under the
 * joined topic, `open` starts the watching in a test world, and `say` hands a notice to the stored
 * callback. The map is not emptied between tests, so `open` has to come before `say` to replace
 * the callbacks of the previous test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { open_world } from '../../test/world';
import type { Notice } from './notifier_client';

const listeners = vi.hoisted(() => new Map<string, (notice: Partial<Notice>) => void>());
vi.mock('./notifier_client', () => ({
  watch: (topic: string[], _version: unknown, callback: (notice: Partial<Notice>) => void) =>
    listeners.set(topic.join('/'), callback),
}));

import client_config from '@/client_config';
import type { AuthorValue } from '@/lang/contracts/values';
import { type ChangeProcessor, merge_changes, watchChanges } from './watchChanges';

const refresh = vi.fn();
const post = vi.fn();
const open = (processor?: ChangeProcessor) => {
  const app = open_world({
    app: { last_change: 7 },
    lib: { appname: () => 'test-app', app_version: () => 'test', location: { post } },
  });
  watchChanges(processor, refresh);
  return app;
};
/**
 * A topic that nobody watches is passed over silently, so a mistyped one shows only where a call
 * is expected.
 */
const say = (topic: string, notice: Partial<Notice>) => listeners.get(topic)?.(notice);

beforeEach(() => {
  refresh.mockClear();
  post.mockReset();
  vi.spyOn(console, 'log').mockImplementation(() => {});
});

test('another revision of the app or the platform wants a refresh, the running one does not', () => {
  open();
  // The running app is at 7: the same number and a notice without a message both return early.
  say('last-change-/test-app/test', { message: '7' });
  say('last-change-/test-app/test', {});
  say('breaking_revision', { version: client_config.breaking_revision });
  expect(refresh).not.toHaveBeenCalled();
  say('last-change-/test-app/test', { message: '8' });
  say('breaking_revision', { version: 99 });
  expect(refresh.mock.calls).toEqual([
    ['last change', '8'],
    ['breaking revision', '99'],
  ]);
  // Without a processor there is nothing to apply, so the changes are not even fetched.
  expect(post).not.toHaveBeenCalled();
});

test.each([
  ['as far as it can', {}, { title: 'new' }, 0],
  ['not when the whole has changed', { action: 'overwrite' }, { title: 'old' }, 1],
])('a processor applies changes, %s', (_, more, title, refreshed) => {
  const process = vi.fn();
  const app = open({ can_process: () => true, process });
  const set = vi.spyOn(app.json.constructor.prototype, '_set').mockImplementation(() => {});
  const change = { path: ['settings'], data: title, last_change: 8, last_change_date: 1, ...more };
  // Answers synchronously, so the expectations can follow `say` directly.
  post.mockImplementation((_address, _body, callback: AuthorValue) => callback(null, [change]));
  say('last-change-/test-app/test', { message: '8' });
  expect(process).toHaveBeenCalledTimes(1 - refreshed);
  expect(refresh).toHaveBeenCalledTimes(refreshed);
  set.mockRestore();
});

const change = (path: string, data: unknown) => ({ path: path.split('.'), data });
test.each([
  [
    'the later inside the earlier',
    [change('a.b', { x: 1 }), change('a.b.c.d', 2)],
    [change('a.b', { x: 1, c: { d: 2 } })],
  ],
  ['the earlier inside the later', [change('a.b.c', 1), change('a.b', 2)], [change('a.b', 2)]],
  [
    'beside each other',
    [change('a.b', 1), change('a.bc', 2)],
    [change('a.b', 1), change('a.bc', 2)],
  ],
])('changes are merged: %s', (_, changes, merged) => {
  // `a.b.c.d` is folded into `a.b` as `c: { d: 2 }`, while `a.bc` stays apart because the prefix
  // compared is `a.b.` with its dot.
  expect(merge_changes(changes)).toEqual(merged);
});
