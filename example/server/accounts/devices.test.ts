/*
 * Notes phones in a fresh store, without a session and then in sessions of one user, and judges by
 * the things left there, as `note` returns nothing.
 */
import { expect, test, vi } from 'vitest';
import { open_store } from '../data/store.ts';
import { reference } from '../references.ts';
import { DEVICE, devices } from './devices.ts';
import { key_of_cookie, sessions } from './sessions.ts';

test('a phone with a new token stays the same thing, whichever request tells the token first', () => {
  const store = open_store();
  const { note } = devices(store);
  const ann = { database: 'live', session: undefined, signed: () => ({ user_id: 'ann' }) };
  const type = 'ios';
  note({ token: 'A', type }, ann);
  const [{ id } = { id: '' }] = store.things('live', DEVICE);
  // Nothing links B to A yet, so B gets a second thing with an id of its own.
  note({ token: 'B', type }, ann);
  // Told of both tokens, `note` keeps the id found under A, gives it B, and deletes the newer
  // thing.
  note({ token: 'B', type }, ann, 'A');
  expect(store.things('live', DEVICE)).toMatchObject([
    { id, data: { push_notification_token: 'B' } },
  ]);
});

test('a phone gets no more messages for whoever has ended its session elsewhere', () => {
  const store = open_store();
  const { note, session_ends } = devices(store);
  const all = sessions(store);
  all.on_end(session_ends);
  const sign_in = (user_id: string) => ({
    database: 'live',
    session: key_of_cookie(all.open(user_id)),
    signed: () => ({ user_id }),
  });
  const [own, lost] = [sign_in('ann'), sign_in('ann')];
  const holders = () => store.things('live', DEVICE).map(({ data }) => data?.current_user);
  note({ token: 'own', type: 'ios' }, own);
  note({ token: 'lost', type: 'ios' }, lost);
  all.close_all('ann', own.session);
  expect(holders().toSorted()).toEqual([reference('ann'), null]);
  // Somebody else has the phone by the time that its old session ends.
  note({ token: 'own', type: 'ios' }, sign_in('bob'));
  // This ends the session that noted "own", but bob holds that phone now, so `session_ends` passes
  // it over.
  all.close_all('ann');
  expect(holders().toSorted()).toEqual([reference('bob'), null]);
  // Nobody ends a session that has grown too old.
  vi.useFakeTimers({ now: Date.now() + 400 * 24 * 60 * 60_000 });
  // Opening any session at this later time is enough to end bob's old one.
  sign_in('ann');
  vi.useRealTimers();
  expect(holders()).toEqual([null, null]);
});
