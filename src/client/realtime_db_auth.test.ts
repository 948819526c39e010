/*
 * Plays the sign-in through with a false `firebase` and a map for cookies: first without a token,
 * then with one that is refused, then with the same one accepted. `found` is asked for before all
 * this and must get the root only after the success.
 */
import { expect, test, vi } from 'vitest';
import { lib_of } from '../../test/lib';
import { set_global_lib } from '../lib';
import { get_firebase, reauth } from './realtime_db_auth';

/**
 * Hoisted above the imports, since `realtime_db_auth` reads the global `firebase` once, while it
 * loads.
 */
const { cookies, signInWithCustomToken, root } = vi.hoisted(() => {
  const signInWithCustomToken = vi.fn();
  const root = {};
  vi.stubGlobal('firebase', {
    initializeApp() {},
    database: () => ({ ref: () => root }),
    auth: () => ({ signInWithCustomToken }),
  });
  return { cookies: new Map<string, string>(), signInWithCustomToken, root };
});
vi.mock('@/u/client_storage', () => ({
  cookies_enabled: () => true,
  readCookie: (name: string) => cookies.get(name) ?? null,
}));
set_global_lib(lib_of({ appname: () => 'shop' }));

test('the server signs a page in at its realtime database, by a cookie', async () => {
  const found = vi.fn();
  get_firebase().then(found);
  await expect(reauth()).rejects.toThrow('did not contain a valid token');

  cookies.set('shop-firebase_workflow', 'a-token');
  // A refused token must not be remembered, or the next calls would get the old failure.
  signInWithCustomToken.mockRejectedValueOnce(new Error('refused'));
  await expect(reauth()).rejects.toThrow('refused');
  expect(found).not.toHaveBeenCalled();

  signInWithCustomToken.mockResolvedValue(undefined);
  await Promise.all([reauth(), reauth()]);
  await reauth();
  // Four calls had the token, but only two reached the library: the refused one, and one that the
  // last three share.
  expect(signInWithCustomToken.mock.calls).toEqual([['a-token'], ['a-token']]);
  expect(found).toHaveBeenCalledWith(root);
});
