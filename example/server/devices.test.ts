/*
 * Checks that noting a changed push token updates the phone's stored thing in place instead of
 * adding a second one.
 */
import { expect, test } from 'vitest';
import { DEVICE, devices } from './devices.ts';
import { open_store } from './store.ts';

test('a phone with a new token stays the same thing, whichever request tells the token first', () => {
  const store = open_store();
  const { note } = devices(store);
  const ann = { database: 'live', signed: () => ({ user_id: 'ann' }) };
  const type = 'ios';
  note({ token: 'A', type }, ann);
  const [{ id } = { id: '' }] = store.things('live', DEVICE);
  note({ token: 'B', type }, ann);
  // The old token is told only now, after B was noted without it.
  note({ token: 'B', type }, ann, 'A');
  expect(store.things('live', DEVICE)).toMatchObject([
    { id, data: { push_notification_token: 'B' } },
  ]);
});
