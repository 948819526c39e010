/*
 * Checks over HTTP which things each user gets when privacy roles carry conditions. Every test
 * serves its own app, writes things to the store and then searches as several users. The last two
 * tests write once more and search again, so that answers kept from the first round have to give
 * way.
 */
import { afterAll, expect, test } from 'vitest';
import { encipher } from '../../../test/encipher.ts';
import { value } from '../../app/stored_forms.ts';
import { reference } from '../references.ts';
import { startServer } from '../server.ts';

const server = await startServer();
afterAll(() => server.close());

/**
 * A condition that starts at the thing itself and sends it the messages in turn: `injected({ name:
 * 'patient_user' }, is_user)` asks whether the visit's patient is the current user.
 */
const injected = (...messages: object[]) => value('InjectedValue', {}, ...(messages as never[]));
const is_user = { name: 'equals', args: value('CurrentUser') };
const permissions = { view_all: true, search_for: true };
/**
 * Without a user id the cookie is empty, as for a visitor who has not signed in. No sort is asked
 * for, so the ids come in their plain order, on which the expected lists rely.
 */
const seen_of = async (type: string, user_id?: string): Promise<string[]> => {
  const reply = await fetch(`${server.url}/elasticsearch/search`, {
    method: 'POST',
    headers: { cookie: user_id ? server.session(user_id) : '' },
    body: JSON.stringify(encipher({ app_version: 'live', type, n: 5 })),
  });
  return (await reply.json()).hits.hits.map(({ _id }: { _id: string }) => _id);
};

test("staff see a user's addresses and find him by them, and nobody sees his tokens", async () => {
  const role = (field: string, ...more: object[]) =>
    value('CurrentUser', {}, { name: field }, ...(more as never[]));
  // Both roles permit the same, so whatever sue gets beyond tom is due to the condition of
  // `staff`.
  const whole = { permissions: { view_all: true, search_for: true } };
  const staff = { ...whole, condition: role('is_staff_boolean', { name: 'is_true' }) };
  const fields = { is_staff_boolean: { display: 'staff', value: 'boolean' } };
  server.serve({
    _id: 'shop',
    app_version: 'live',
    user_types: { user: { fields, privacy_role: { everyone: whole, staff } } },
  });
  // The capital in the second address matters: the search below asks for it in lower case and
  // still has to find it.
  const authentication = {
    email: { email: 'cleo@example.com', email_confirmed: true },
    readers: { id: '41', email: 'Cleo@readers.example', access_token: 'secret' },
  };
  server.write([
    { id: 'cleo', type: 'user', changes: { authentication } },
    { id: 'sue', type: 'user', changes: { is_staff_boolean: true } },
    { id: 'tom', type: 'user', changes: {} },
  ]);
  const found = async (user_id: string, email: string) => {
    const constraints = [{ key: 'email', constraint_type: 'email_equals', value: email }];
    const reply = await fetch(`${server.url}/elasticsearch/search`, {
      method: 'POST',
      headers: { cookie: server.session(user_id) },
      body: JSON.stringify(encipher({ app_version: 'live', type: 'user', n: 5, constraints })),
    });
    const { hits } = await reply.json();
    return hits.hits.map(({ _source }: { _source: object }) => _source);
  };
  const shown = {
    email: { email: 'cleo@example.com' },
    readers: { email: 'Cleo@readers.example' },
  };
  for (const email of ['cleo@example.com', 'cleo@readers.example']) {
    expect(await found('sue', email)).toMatchObject([{ _id: 'cleo', authentication: shown }]);
    // `toMatchObject` passes over fields that it was not told of, so a token in the reply would go
    // unnoticed without this look at the whole text.
    expect(JSON.stringify(await found('sue', email))).not.toContain('secret');
    // Constraints are tested on the fields as the searcher sees them, so an address that is hidden
    // from tom finds nothing, even when it is right.
    expect(await found('tom', email)).toEqual([]);
  }
  expect(await found('cleo', 'cleo@example.com')).toMatchObject([{ authentication }]);
});

test('roles take what an author can say of the thing, of things behind it, and of the user', async () => {
  const role = { display: 'role', value: 'option.role' };
  server.serve({
    _id: 'clinic',
    app_version: 'live',
    option_sets: {
      role: { display: 'Role', values: { staff: { db_value: 'staff', display: 'Staff' } } },
    },
    user_types: {
      user: { fields: { role_option_role: role }, privacy_role: {} },
      room: { fields: { nurse_user: { display: 'nurse', value: 'user' } }, privacy_role: {} },
      visit: {
        fields: {
          patient_user: { display: 'patient', value: 'user' },
          room_custom_room: { display: 'room', value: 'custom.room' },
        },
        privacy_role: {
          patient: { condition: injected({ name: 'patient_user' }, is_user), permissions },
          nurse: {
            condition: injected({ name: 'room_custom_room' }, { name: 'nurse_user' }, is_user),
            permissions,
          },
          staff: {
            condition: value('CurrentUser', {}, 'role_option_role', {
              name: 'equals',
              args: value('OneOptionValue', { option_set: 'option.role', option_value: 'staff' }),
            }),
            permissions,
          },
        },
      },
    },
  });
  const user = (id: string, changes = {}) => ({ id, type: 'user', changes });
  server.write([
    ...[user('ann'), user('bob'), user('nina'), user('sam', { role_option_role: 'staff' })],
    { id: 'room', type: 'custom.room', changes: { nurse_user: reference('nina') } },
    {
      id: 'first',
      type: 'custom.visit',
      changes: { patient_user: reference('ann'), room_custom_room: reference('room') },
    },
    { id: 'second', type: 'custom.visit', changes: { patient_user: reference('bob') } },
  ]);
  const seen = (user_id?: string) => seen_of('custom.visit', user_id);
  // Ann and bob are patients, nina is the nurse in the room of the first visit, sam is staff. The
  // second visit has no room and so no nurse: a visitor without an account, who is just as empty,
  // must not pass for that nurse.
  expect(await Promise.all(['ann', 'bob', 'nina', 'sam', undefined].map(seen))).toEqual([
    ...[['first'], ['second'], ['first'], ['first', 'second'], []],
  ]);
  // Somebody else's turn of duty begins.
  server.write([{ id: 'room', type: 'custom.room', changes: { nurse_user: reference('bob') } }]);
  // Only the room was written, neither of the visits. Nina's kept answer falls because the room
  // that it rests on has a new version; bob keeps his own visit and gains the one in that room.
  expect(await Promise.all(['bob', 'nina'].map(seen))).toEqual([['first', 'second'], []]);
});

test('whose own team gets another owner sees the teams of that one, and no longer those of the first', async () => {
  const own_owner = value('CurrentUser', {}, 'team_custom_team', 'owner_user');
  // Only `owner_user` is asked of the team itself, so for mia the two teams of ann share one kept
  // answer.
  const condition = injected({ name: 'owner_user' }, { name: 'equals', args: own_owner });
  const field = (type: string) => ({ display: type, value: type });
  server.serve({
    _id: 'club',
    app_version: 'live',
    user_types: {
      user: { fields: { team_custom_team: field('custom.team') }, privacy_role: {} },
      team: {
        fields: { owner_user: field('user') },
        privacy_role: { all: { condition, permissions } },
      },
    },
  });
  const team = (id: string, owner: string) => ({
    id,
    type: 'custom.team',
    changes: { owner_user: reference(owner) },
  });
  server.write([
    { id: 'mia', type: 'user', changes: { team_custom_team: reference('team 1') } },
    ...[team('team 1', 'ann'), team('team 2', 'ann'), team('team 3', 'bob')],
  ]);
  expect(await seen_of('custom.team', 'mia')).toEqual(['team 1', 'team 2']);
  // Teams 2 and 3 are not written, yet both answers turn, since the condition also reads mia's own
  // team 1, whose owner is now bob: his team 3 appears and ann's team 2 goes.
  server.write([team('team 1', 'bob')]);
  expect(await seen_of('custom.team', 'mia')).toEqual(['team 1', 'team 3']);
});
