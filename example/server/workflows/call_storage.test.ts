/*
 * Checks how long the server keeps what calls leave behind: the secret of a login for an hour, and
 * the tokens of a service until the last user with that login is gone. Each test opens a fresh
 * store and reads back through the same functions that write.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { accounts } from '../accounts/accounts.ts';
import { type Change, open_store, type Store } from '../data/store.ts';
import { call_storage } from './call_storage.ts';

afterEach(() => void vi.useRealTimers());
const open = (store: Store) => call_storage({ store, accounts: accounts(store), url: '' });

test('the secret of a login is gone when nobody has come back for it', () => {
  vi.useFakeTimers();
  const store = open_store();
  const { small } = open(store);
  small('token', 'secret');
  vi.advanceTimersByTime(10 * 60_000);
  expect(small('token')).toBe('secret');
  // Now 70 minutes have passed since the secret was put. The read at minute 10 gave no value, so
  // it did not extend the hour.
  vi.advanceTimersByTime(60 * 60_000);
  expect(small('token')).toBeUndefined();
  // The read above has also dropped the entry, since `small` clears out what is over before it
  // looks up its key.
  expect(store.kept('login').under('')).toEqual([]);
});

test('what opens a service for somebody goes with the last of his users', () => {
  const store = open_store();
  const { login_tokens } = open(store);
  login_tokens('shop 7', { access_token: 'a' });
  const authentication = { email: { email: 'ann@example.com' }, shop: { id: '7' } };
  const write = (database: string, changes: object | null) =>
    store.write([{ id: 'ann', type: 'user', changes } as Change], database);
  for (const database of ['live', 'test']) write(database, { authentication });
  // Ann still has shop 7 in `live`, so the tokens must outlast this.
  write('test', null);
  expect(login_tokens('shop 7')).toEqual({ access_token: 'a' });
  write('live', null);
  expect(login_tokens('shop 7')).toBeUndefined();
});
