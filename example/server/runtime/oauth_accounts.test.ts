/*
 * Checks what happens when a signed-in user adds an account of an outside service: it joins the
 * user's own account, next to the password, and leaves a second factor that was already shown in
 * force. The provider reports the same outside id, 7, to every phone, so a second phone comes in
 * as the same person. Each test opens a world of its own.
 */
import { expect, test, vi } from 'vitest';
import { server_phone } from '../../../test/server_phone.ts';
import { open_server_world } from '../../../test/server_world.ts';

/** The service answers at once. */
const wait = (_name: string, ask: () => unknown) => ask();
const provider = { id: () => 'readers', get_oauth_user_data: () => ({ id: '7' }) };
// Just the authenticator is replaced; the other services stay real. `provider` is read when the
// function is called, since vitest moves the mock above the imports.
vi.mock('@/services', async (original) => ({
  ...(await original<object>()),
  get_oauth_authenticator: () => provider,
}));

test('who adds an outside account keeps his password, and comes in by both', async () => {
  const { hosts, store } = open_server_world({ user_types: { user: { fields: {} } } });
  const account = { email: 'ann@example.com', password: 'correct horse' };
  const [ann, other] = [server_phone(hosts), server_phone(hosts)];
  await ann.run('sign_up', account);
  const id = ann.user() as string;
  await ann.run('oauth_login_resume', { oauth_provider: 'readers' }, undefined, { wait });
  // The same id as before: no second user was made.
  expect(ann.user()).toBe(id);
  await ann.run('log_in', account);
  await other.run('oauth_login_resume', { oauth_provider: 'readers' }, undefined, { wait });
  expect(other.user()).toBe(id);
  const { email } = account;
  expect(store.thing('live', id)?.data?.authentication).toEqual({
    email: { email, email_confirmed: false },
    readers: { id: '7' },
  });
});

test('who has shown his second factor, and adds an outside account, is not asked again', async () => {
  const settings = { check_2fa_page: 'code' };
  const { hosts } = open_server_world({ settings, user_types: { user: { fields: {} } } });
  const { sessions, second_factors } = hosts;
  const ann = server_phone(hosts);
  await ann.run('sign_up', { email: 'ann@example.com', password: 'correct horse' });
  const user_id = ann.user() as string;
  second_factors.begin(user_id, 'Shop', 'Ann');
  second_factors.turn_on(user_id);
  // Marks this one session as having shown its code, which turning the factor on does not do here.
  sessions.note_code(sessions.key_of(ann.request()) as string);
  await ann.run('oauth_login_resume', { oauth_provider: 'readers' }, undefined, { wait });
  expect(sessions.signed(ann.request())).toEqual({ user_id });
  const other = server_phone(hosts);
  await other.run('oauth_login_resume', { oauth_provider: 'readers' }, undefined, { wait });
  // The outside account alone is not enough on a phone that has shown no code.
  expect(sessions.signed(other.request())).toEqual({ owes_code: user_id });
});
