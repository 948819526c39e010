/*
 * Asks a running example server over HTTP how it treats users and their passwords. One server
 * serves the tests in turn, and `ask` leaves redirects unfollowed, so that a test can read where
 * it would be sent.
 */
import { afterAll, expect, test } from 'vitest';
import { example_reader } from './first_things.ts';
import { startServer } from './server.ts';

const server = await startServer();
afterAll(() => server.close());
const ask = (path: string, init?: RequestInit) =>
  fetch(server.url + path, { redirect: 'manual', ...init });

test('a user who is deleted is signed out, and can not log in again', async () => {
  const type = 'user';
  server.write([{ id: 'eva', type, changes: { user_signed_up: true } }]);
  const headers = { cookie: server.session('eva') };
  const who = async () => (await ask('/user/hi', { method: 'POST', headers })).json();
  expect(await who()).toEqual({ kestro_session_uid: 'eva' });
  // The cookie stays the same; the answer changes because its user is gone.
  server.write([{ id: 'eva', type, changes: null }]);
  expect(await who()).toEqual({});
});

test('while passwords are checked, others are answered', async () => {
  const address = `/api/1.1/mobile/browser-login?redirect_uri=app-example%3A%2F%2Fauth`;
  const log_in = async (name: string) => {
    const body = new URLSearchParams({ email: `${name}@example.com`, password: 'guess' });
    await ask(address, { method: 'POST', body });
    return 'checked';
  };
  const checks = Array.from({ length: 20 }, (_, at) => log_in(`reader${at}`));
  const others = ask('/user/hi', { method: 'POST' }).then(() => 'answered');
  // The race settles with whichever reply comes first, so a single login answered before
  // `/user/hi` would fail the test.
  expect(await Promise.race([...checks, others])).toBe('answered');
  // Waits for the remaining logins, so that none is still under way when the server closes.
  await Promise.all(checks);
});

test('the login page gives its code to the app alone', async () => {
  const { email, password } = example_reader;
  const log_in = (redirect_uri: string, given: string) =>
    ask(`/api/1.1/mobile/browser-login?${new URLSearchParams({ redirect_uri, state: 's' })}`, {
      method: 'POST',
      body: new URLSearchParams({ email, password: given }),
    });
  const reply = await log_in('app-example://auth', password);
  expect(reply.headers.get('location')).toMatch(/^app-example:\/\/auth\?code=[\w-]+&state=s$/);
  expect((await log_in('app-example://auth', 'guess')).headers.get('location')).toBeNull();
  // The password is right here, so the 400 is for the address alone.
  expect((await log_in('https://elsewhere.example', password)).status).toBe(400);
});
