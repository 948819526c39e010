/*
 * Pins the exact cookie names for test and live versions, with and without a database.
 */
import { expect, test } from 'vitest';
import { get_sid_cookie_regex, sid_cookie_name, uid_cookie_name } from './cookie_names';

test.each([
  [uid_cookie_name('shop', 'test'), 'shop_u1_testmain'],
  [uid_cookie_name('shop', 'live.7'), 'shop_u1main'],
  [uid_cookie_name('shop', 'live', '42'), 'shop_u1main_42'],
  [sid_cookie_name('shop', 'test'), 'shop_test_u2main'],
  [sid_cookie_name('shop', 'live.7', '42'), 'shop_live_u2main_42'],
])('%s', (name, expected) => {
  expect(name).toBe(expected);
  // The pattern is built without a database, so only session names without one are held against
  // it.
  if (!name.includes('u1') && !name.endsWith('42')) {
    expect(name).toMatch(new RegExp(get_sid_cookie_regex('shop')));
  }
});
