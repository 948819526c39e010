/*
 * Checks the user session and the range cache of the client database against a fake app 'shop' in
 * version 'test'. The tests share module state and rely on their order: the first installs the
 * fake app, through which later ones reach the database. The session uid also carries over from
 * one test to the next.
 */
import { lib_of } from '../../test/lib';
import '@/mobile/prelude';
import { expect, test, vi } from 'vitest';
import { uid_cookie_name } from '@/client/cookie_names';
import { addSessionListener, removeSessionListener, updateSessionUID } from '@/client/session_uid';
import { set_global_lib } from '@/lib';
import { register_logger } from '@/logger';
import { createCookie, eraseCookie } from '@/u/client_storage';
import { autorun, Box, wait_for_updates } from '@/u/shared/async/autorun';
import { current_user, instance, recheck_uid } from './client_db';
import { get_temp_db } from './client_db_shared';

const logged: unknown[] = [];
register_logger({ log: (...entry) => logged.push(entry) });
const cookie = uid_cookie_name('shop', 'test');

test('a check waits for the app', () => {
  const checked = vi.fn();
  recheck_uid(checked);
  expect(checked).not.toHaveBeenCalled();
  const app = () => ({ get_public_setting: () => null });
  const names = { appname: () => 'shop', app_version: () => 'test' };
  // Its fields are not asked for here.
  set_global_lib(lib_of({ ...names, app, current_user: () => ({ child: () => null }) as never }));
  // Nothing is awaited in between, so set_global_lib itself must have set off the waiting
  // callback.
  expect(checked).toHaveBeenCalledOnce();
});

test('whoever reads the current user runs again when another one is signed in', async () => {
  const updates = () => new Promise<void>((resolve) => wait_for_updates(resolve));
  const users: string[] = [];
  const reader = autorun(() => users.push(current_user()._id()));
  updateSessionUID('ann');
  recheck_uid();
  await updates();
  // The cookie now names bob while the session still says ann: the cookie wins, and the mismatch
  // is logged.
  createCookie(cookie, 'bob');
  recheck_uid(undefined, 'server://user/hi');
  await updates();
  eraseCookie(cookie);
  updateSessionUID(undefined);
  recheck_uid();
  await updates();
  reader.destroy();
  expect(users).toEqual(['no_user', 'ann', 'bob', 'no_user']);
  const data = { last_request_uri: 'server://user/hi', new_uid: 'bob', kestro_session_uid: 'ann' };
  expect(logged).toContainEqual(['info', 'kestro_session_uid not updated', data]);
});

test('the results of a list that nobody reads any more are gone with the next change', async () => {
  const db = instance();
  const length = Box(2);
  const books = { t: 'Books' };
  const plan = vi.spyOn(db, 'build_query_plan').mockReturnValue(books);
  const execute = vi.spyOn(db, 'execute_plan').mockImplementation(() => Array(length()).fill(0));
  const read = () => db.execute_with_dependency(books, 0, 3);
  const readers = [autorun(read), autorun(read)];
  // Other ranges may be cached too, so only the difference counts.
  const known = db.result_dependency_cache.size;
  for (const reader of readers) reader.destroy();
  length(3);
  await new Promise<void>((resolve) => wait_for_updates(resolve));
  expect(db.result_dependency_cache.size).toBe(known - 1);
  // The call count is taken first: still 1, as the change dropped the range without working it out
  // again. Only then does read() build it anew, with 3 entries.
  expect([execute.mock.calls.length, read().length]).toEqual([1, 3]);
  execute.mockRestore();
  plan.mockRestore();
});

test('listeners hear of each change, in order', () => {
  const heard: string[] = [];
  const first = (uid?: string) => heard.push(`first ${uid}`);
  addSessionListener(first);
  addSessionListener((uid) => heard.push(`second ${uid}`));
  updateSessionUID('ann');
  // The same uid again is no change, so nobody hears of it.
  updateSessionUID('ann');
  removeSessionListener(first);
  updateSessionUID('bob');
  expect(heard).toEqual(['first ann', 'second ann', 'second bob']);
});

test('a temporary database belongs to the app that its value names', () => {
  // A bare value is taken as it is; one with a prefix counts only if that is the app's name. The
  // last value, undefined, leaves the global unset for the instances below.
  const names = ['42', 'shop:42', 'other:42', undefined].map((value) => {
    globalThis.native_temp_db = value;
    return get_temp_db();
  });
  expect(names).toEqual(['42', '42', undefined, undefined]);
  expect(instance()).toBe(instance('shop', 'test'));
  expect(instance()).not.toBe(instance('shop', 'test', '42'));
});
