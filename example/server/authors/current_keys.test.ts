/*
 * Builds two versions of one app that differ in a key, a place or both, and checks which strings
 * the older takes over from the newest. `key` fills the secrets, `place` what is the version's own
 * matter.
 */
import { expect, test } from 'vitest';
import { with_current_rights } from './current_rights.ts';

const app = (key: string, place: string, more = {}) => ({
  _id: 'shop',
  app_version: 'live',
  settings: {
    client_safe: {
      apiconnector2_apis: {
        bank: { human: place, private_key: key, calls: { pay: { url: `https://${place}/pay` } } },
      },
    },
    secure: {
      plugin_appsecret: key,
      apiconnector2_apis: {
        bank: {
          calls: {
            rate: { url: `https://bank.test/[${place}]` },
            find: { url: `https://bank.test/find?key=${key}` },
            list: { url: `https://${place}/list?key=${key}` },
            pay: { body: `{"as": "${place}"}`, headers: { 0: { key: 'x-key', value: key } } },
          },
        },
      },
      ...more,
    },
  },
});

test('an older version asks outside services with the newest keys, and else as it did', () => {
  const [older, newest] = [app('old key', 'here'), app('new key', 'there', { mail_key: 'new' })];
  const { settings } = with_current_rights(older, newest);
  const expected = app('new key', 'here', { mail_key: 'new' });
  // It leads elsewhere, so its key may be one for that place.
  const { list } = older.settings.secure.apiconnector2_apis.bank.calls;
  // `find` leads to bank.test in both versions and gets the new key; `list` leads to "here" in one
  // and "there" in the other, so it keeps the old.
  expected.settings.secure.apiconnector2_apis.bank.calls.list = list;
  expect(settings).toEqual(expected.settings);
  expect(with_current_rights(older, app('old key', 'there'))).toBe(older);
  // An empty key in the newest replaces nothing.
  expect(with_current_rights(older, app('', 'there')).settings).toMatchObject({
    client_safe: { apiconnector2_apis: { bank: { private_key: 'old key' } } },
  });
});
