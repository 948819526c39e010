/*
 * Plays a phone that acts on the server before the cookie of its first answer has reached it, so
 * that only the name of its run, sent as a header, links its requests. `open` builds a fresh
 * server whose workflows book a thing, sign up, log in and log out. The tests then compare who
 * made the bookings, and look at which answers bring a cookie, to see whom a run's name still
 * stands for after a sign-up or a logout.
 */
import { randomBytes } from 'node:crypto';
import { expect, test } from 'vitest';
import { call, open_server_world } from '../../../test/server_world.ts';
import { tapped } from '../../../test/workflows.ts';
import { is_creator } from '../../app/data.ts';
import type { Stored } from '../../app/stored_forms.ts';
import { referred_id } from '../references.ts';
import { Visit } from '../visit.ts';

const guest = { condition: is_creator, permissions: { view_all: true, search_for: true } };
const account = { email: 'ann@example.com', password: 'correct horse' };
const workflows: Record<string, [string, Stored]> = {
  book: ['NewThing', { thing_type: 'custom.booking' }],
  join: ['SignUp', account],
  enter: ['LogIn', account],
  leave: ['LogOut', {}],
};

/**
 * 16 bytes make 32 hex digits, above the 22 characters that `visitors` asks before it goes by a
 * name.
 */
const name_of_run = () => randomBytes(16).toString('hex');

function open() {
  let taps = 0;
  const server = open_server_world({
    user_types: { booking: { fields: {}, privacy_role: { guest } } },
    workflows: Object.fromEntries(
      Object.entries(workflows).map(([id, action]) => [id, { id, ...tapped(action) }]),
    ),
  });
  const run = name_of_run();
  return {
    ...server,
    run,
    // The seed grows with each tap, so that no two count as one call sent again. `more` replaces
    // the default as a whole: a tap given only a cookie names no run.
    tap: (id: string, more: Parameters<typeof server.start>[1] = { run }) =>
      server.start([call(id, { uid_generator: { timestamp: 1, seed: ++taps } })], more),
    // One entry for each booking, repeats included, so the length of the list counts the bookings
    // too.
    makers: () =>
      server.store
        .things('live', 'custom.booking')
        .map(({ data }) => referred_id(data?.['Created By'])),
  };
}

test('whatever a visitor does before he has heard his name is his, and no other visitor is he', async () => {
  const { tap, makers, hosts, run } = open();
  const [first] = await Promise.all([tap('book'), tap('book'), tap('book')]);
  const { kestro_session_uid: name } = first.answers;
  expect(makers()).toEqual([name, name, name]);
  const asked = new Request('http://shop/user/hi', { headers: { 'x-kestro-pl': run } });
  expect([hosts.sessions.user(asked), hosts.sessions.signed(asked)]).toEqual([
    name,
    { user_id: name },
  ]);
  // The next one holds the same phone.
  await tap('leave', { run, cookie: first.cookie });
  await tap('book');
  // A name that is made of the time is anybody's.
  await tap('book', { run: '1798183807557x2' });
  // At 15 characters this name is too short to be kept, so even two taps that share it have
  // different makers.
  await tap('book', { run: '1798183807557x2' });
  // Six bookings: three by the first visitor, one after the logout and two under the guessable
  // name, which makes 1 + 1 + 2 makers.
  expect(new Set(makers()).size).toBe(4);
});

test('the name of a run opens no account, be it of yesterday', async () => {
  const { start, tap, makers, run } = open();
  // One call sent three times, as by a phone that tries again: a single booking comes of it.
  const booking = call('book');
  await start([booking], { run });
  // The phone has not heard the answer, nor the next one, and was started anew.
  await start([booking], { run });
  const { cookie } = await start([booking], { run: name_of_run() });
  const { answers } = await tap('join', { cookie });
  expect(makers()).toEqual([answers.kestro_session_uid]);
  // This goes by the old run again, without a cookie. Its visitor has signed up by now, so `find`
  // no longer gives him.
  await tap('book');
  expect(new Set(makers()).size).toBe(2);
});

test('who signs up before he has heard his name keeps what he has done, and nothing else opens his account', async () => {
  const { start, tap, makers, run } = open();
  const booking = call('book');
  await start([booking], { run });
  const joined = await tap('join');
  expect(makers()).toEqual([joined.answers.kestro_session_uid]);
  // The same call from another run brings no cookie, since the booking now belongs to an account.
  expect((await start([booking], { run: name_of_run() })).cookie).toBeUndefined();
  expect((await start([booking], { run, cookie: joined.cookie })).cookie).toBeUndefined();
});

test('who has signed in before his first step as a visitor is done, or its answer has left, stays signed in', async () => {
  const { hosts, run, tap, store } = open();
  const visit = () =>
    new Visit(new Request('http://shop', { headers: { 'x-kestro-pl': run } }), hosts.sessions);
  const slow = visit();
  slow.become('visitor', true);
  const { cookie } = await tap('join');
  expect(cookie).toBeDefined();
  // The sign-up came later under the same run, so the slow answer must not replace its cookie with
  // the visitor's.
  expect(slow.reply({}).headers.getSetCookie()).toEqual([]);
  expect((await tap('book')).cookie).toBeUndefined();
  expect(store.things('live', 'user')).toHaveLength(1);
});
