/*
 * Runs the storage functions first as a phone does, on the store that the prelude installs, and at
 * the end as a browser does. The prelude has to be imported before the storage module, which
 * otherwise puts in a fallback that throws. The log backend collects entries in one array, and
 * that array, the environment and the fallback store are reset after each test.
 */
import '@/mobile/prelude';
import { afterEach, expect, test, vi } from 'vitest';
import client_config from '@/client_config';
import { LocalStorageKey } from '@/constants/local_storage_keys';
import { type LogBackend, register_logger } from '@/logger';
import * as storage from './client_storage';

const entries: Parameters<LogBackend['log']>[] = [];
register_logger({ log: (...entry) => entries.push(entry) });

afterEach(() => {
  client_config.env = 'prod';
  // Emptied in place, since the registered backend keeps pushing to this very array.
  entries.length = 0;
  for (const key of local_storage_fallback('allKeys') as string[]) {
    local_storage_fallback('remove', key);
  }
});

test('values are kept as JSON', () => {
  for (const value of [1.5, 'text', null, { a: [true] }]) {
    storage.local_storage_put('key', value);
    expect(storage.local_storage_get('key')).toEqual(value);
  }
  expect(storage.get_all_keys()).toEqual(['key']);
  expect(storage.local_storage_get('never written')).toBeNull();
});

test('what others wrote as text reads as nothing, and is noted', () => {
  // Written past the storage functions, so the text isn't JSON: the parser fails at the x, and the
  // reader turns the error into null and a log entry.
  local_storage_fallback('set', 'uid', '1700x');
  expect(storage.local_storage_get('uid')).toBeNull();
  expect(entries).toMatchObject([['info', 'cannot read local storage', {}]]);
});

test('a one-shot value is read once', () => {
  const key = storage.local_data_store({ a: 1 });
  expect(storage.local_data_retrieve(key)).toEqual({ a: 1 });
  expect(storage.local_data_retrieve(key)).toBeNull();
});

test('development builds insist on known keys', () => {
  client_config.env = 'dev';
  expect(() => storage.local_storage_put('mine', 1)).toThrow('Invalid storage key: mine');
  storage.local_storage_put('mine', 1, false, false, true);
  // The entry exists by now. The key check throws inside the guarded read, so a reader sees null
  // where a writer gets the error.
  expect(storage.local_storage_get('mine')).toBeNull();
  expect(storage.local_storage_get('mine', true)).toBe(1);
  storage.local_storage_put(LocalStorageKey.LAST_VISIT_DATE_MS, 2);
});

test("a phone's cookies live in memory", () => {
  expect([storage.readCookie('a'), storage.get_all_cookies()]).toEqual([null, []]);
  expect(storage.cookies_enabled()).toBe(true);
  storage.createCookie('a', '1', 7);
  storage.createCookie('b', '2');
  // On a phone this must keep the jar that is there, or b would be lost; the number of days given
  // for a is ignored.
  storage.rebuild_cookies();
  storage.eraseCookie('a');
  expect([storage.readCookie('a'), storage.readCookie('b')]).toEqual([null, '2']);
});

test('a full browser store is wiped, after a warning to those who keep something', async () => {
  // The static import has already run as a phone. A fresh copy of the modules is loaded below,
  // with its own emitter, so the listeners must go on `browser.events`.
  vi.resetModules();
  vi.stubGlobal('isNativeRuntime', false);
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const kept = new Map([['old', 'x'.repeat(100)]]);
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    removeItem: (key: string) => kept.delete(key),
    clear: () => kept.clear(),
    setItem(key: string, text: string) {
      // An overwritten key doesn't count with its old text, only with the new one.
      const others = [...kept].filter(([name]) => name !== key);
      const size = others.reduce((sum, [name, value]) => sum + name.length + value.length, 0);
      if (size + key.length + text.length > 120) throw new Error('exceeded the quota');
      kept.set(key, text);
    },
  });
  const browser = await import('./client_storage');
  const heard: string[] = [];
  browser.events.on('pre_clear', () => heard.push('pre_clear'));
  browser.events.on('clear', () => heard.push('clear'));
  // The old entry takes 3 + 100 characters and the new one 3 + 52, quotes included. Together that
  // is 158, above 120, so the first write fails; after the wipe 55 fit.
  browser.local_storage_put('new', 'y'.repeat(50));
  expect([[...kept.keys()], heard]).toEqual([['new'], ['pre_clear', 'clear']]);
  // At 505 characters the entry doesn't fit even into an emptied store. The warning flag then
  // chooses the error meant for the user.
  expect(() => browser.local_storage_put('new', 'y'.repeat(500), true)).toThrow(
    expect.objectContaining({ args: { display: expect.stringContaining('does not support') } }),
  );
  vi.unstubAllGlobals();
});
