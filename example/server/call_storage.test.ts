/*
 * Puts a login's secret away on fake timers: it can still be read after ten minutes and is gone an
 * hour later, from the store's own list as well as from the lookup.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { call_storage } from './call_storage.ts';
import type { Files } from './files.ts';
import { open_store } from './store.ts';

afterEach(() => void vi.useRealTimers());

test('the secret of a login is gone when nobody has come back for it', () => {
  vi.useFakeTimers();
  const store = open_store();
  const { small } = call_storage({ store, files: {} as Files, url: () => '' });
  small('token', 'secret');
  vi.advanceTimersByTime(10 * 60_000);
  expect(small('token')).toBe('secret');
  vi.advanceTimersByTime(60 * 60_000);
  expect(small('token')).toBeUndefined();
  expect(store.kept('login').under('')).toEqual([]);
});
