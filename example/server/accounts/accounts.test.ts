/*
 * Checks logins, sessions and mailed links at two levels: over HTTP on one server shared by the
 * tests that need it, and directly on `accounts`, `sessions` and `account_pages` with a store
 * opened for the one test. What is built on the same store sees the same tokens. Some tests move
 * the date by hand, and the real timers are put back after each.
 */
import { afterAll, afterEach, expect, test, vi } from 'vitest';
import { open_store } from '../data/store.ts';
import { example_reader } from '../first_things.ts';
import { startServer } from '../server.ts';
import { account_pages } from './account_pages.ts';
import { accounts } from './accounts.ts';
import { sessions } from './sessions.ts';

const server = await startServer();
afterAll(() => server.close());
afterEach(() => void vi.useRealTimers());
const ask = (path: string, init?: RequestInit) =>
  fetch(server.url + path, { redirect: 'manual', ...init });

test('a user who is deleted is signed out, and can not log in again', async () => {
  const type = 'user';
  server.write([{ id: 'eva', type, changes: { user_signed_up: true } }]);
  const headers = { cookie: server.session('eva') };
  const who = async () => (await ask('/user/hi', { method: 'POST', headers })).json();
  expect(await who()).toEqual({ kestro_session_uid: 'eva' });
  // The same id in the test database is another user: deleting that one leaves the session of the
  // live one as it was.
  server.write([{ id: 'eva', type, changes: { user_signed_up: true } }], 'test');
  server.write([{ id: 'eva', type, changes: null }], 'test');
  expect(await who()).toEqual({ kestro_session_uid: 'eva' });
  server.write([{ id: 'eva', type, changes: null }]);
  expect(await who()).toEqual({});
});

test('what has ended of links and uploads is not kept for ever', () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const store = open_store();
  const count = () => ['token', 'mailed links'].map((kind) => store.kept(kind).under('').length);
  accounts(store).make_mailed_token({ kind: 'log in', user_id: 'ann' }, 60_000);
  // Building the accounts again clears out what has ended. Here nothing has, so both records stay;
  // two hours later the link of one minute is long over and both are gone.
  void accounts(store);
  expect(count()).toEqual([1, 1]);
  vi.setSystemTime(Date.now() + 2 * 60 * 60_000);
  void accounts(store);
  expect(count()).toEqual([0, 0]);
});

test('a session notes only so much of what its user writes before he has shown his code', () => {
  const { open, key_of, note_unsigned, note_code } = sessions(open_store());
  const key = key_of(new Request('http://any.test', { headers: { cookie: open('ann') } })) ?? '';
  const changes = (count: number) =>
    Array(count).fill({ id: 'a', type: 'custom.note', changes: {} });
  // The 999 fit, one of the next five makes it 1000, and the rest are dropped.
  for (const count of [999, 5, 5]) note_unsigned(key, changes(count));
  expect(note_code(key)).toHaveLength(1000);
});

test('while a password is checked, the server has time for others', async () => {
  let is_checked = false;
  const check = accounts(open_store())
    .user_with('live', 'ann@example.com', 'guess', '')
    .then(() => {
      is_checked = true;
    });
  // If the password were hashed in this thread without a pause, the `then` above would run before
  // `setImmediate` comes. The store is empty, so this holds for an address without an account too.
  await new Promise((resolve) => setImmediate(resolve));
  expect(is_checked).toBe(false);
  await check;
});

test('by HTTPS a browser is known by the cookie that this server has set, and for a year', () => {
  const store = open_store();
  const { open, user } = sessions(store);
  const address = 'https://shop.example/';
  const [own, others] = [open('ann', address), open('thief', 'http://shop.example')];
  const asks = (cookie: string, headers = {}) =>
    user(new Request(address, { headers: { cookie, ...headers } }));
  const browser = { 'sec-fetch-site': 'same-origin' };
  // Another app may set this one for the domain that both share.
  expect(own).toMatch(/^__Host-/);
  // The cookie without the prefix stands first and still does not count. Browsers accept a
  // `__Host-` cookie only from the host itself over HTTPS. Without `sec-fetch-site` the other
  // cookie is still taken, as the last of these lines shows.
  expect(asks(`${others}; ${own}`, browser)).toBe('ann');
  expect(asks(others, browser)).toBeUndefined();
  expect(asks(others)).toBe('thief');

  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 366 * 24 * 60 * 60_000 });
  expect(asks(own, browser)).toBeUndefined();
});

test('strangers have a few links an hour mailed to a user', () => {
  const { make_mailed_token, use_token } = accounts(open_store());
  const ask = (user_id: string) => make_mailed_token({ kind: 'new password', user_id }, 60_000);
  const links = Array.from({ length: 200 }, () => ask('ann')).filter((link) => link !== undefined);
  // Of 200 requests five get a link and the others undefined. Reaching the limit does not spoil
  // the links already given, and it is counted for each user: bob still gets his.
  expect(links).toHaveLength(5);
  expect(use_token('new password', links[0] ?? '')?.user_id).toBe('ann');
  expect(ask('bob')).toBeDefined();
});

test('mailed links still work when a mail program has looked at them, or a text shows them as a picture', async () => {
  const store = open_store();
  const own = accounts(store);
  const world = { store, accounts: own, sessions: sessions(store), schemes: () => [] };
  const pages = account_pages(world);
  const open = async (route: string, token: string) =>
    pages[route]?.(new Request(`http://shop.example/?token=${token}`), '') as Response;

  const key = own.make_token({ kind: 'log in', user_id: 'ann' }, 60_000);
  expect((await open('GET /log_in', key)).headers.get('set-cookie')).toBeNull();
  expect((await open('POST /log_in', key)).headers.get('set-cookie')).toMatch(/=[\w-]{32}/);
  // Logging in uses the token up, so the same one gives 410 the second time, whereas the GET
  // before had left it as it was.
  const again = await open('POST /log_in', key);
  expect([again.status, await again.text()]).toEqual([410, expect.stringContaining('too old')]);

  const address = own.make_token({ kind: 'confirm address', user_id: 'ann' }, 60_000);
  // This page keeps the token until it expires; a used one would give 410 at the second opening.
  for (const _ of ['program', 'user']) {
    expect((await open('GET /confirm_email', address)).status).toBe(302);
  }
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
  expect((await log_in('https://elsewhere.example', password)).status).toBe(400);
});

test('who comes from a provider that knows only the server is sent on to the app, and nowhere else', async () => {
  const sent_on = async (state: string) => {
    const told = new URLSearchParams({ code: 'c+d', state });
    const { status, headers } = await ask(`/api/1.1/oauth_redirect?${told}`);
    // The query is replaced as a whole, so a match also shows that the code arrives encoded as it
    // was sent, `c%2Bd`.
    return [status, headers.get('location')?.replace(`${told}`, 'TOLD')];
  };
  const state_for = (used_redirect_url: string) => JSON.stringify({ used_redirect_url });
  const page = `${server.url}/shelf?debug_mode=true`;
  expect(await sent_on(state_for(page))).toEqual([302, `${page}&TOLD`]);
  // Phones encode it once more.
  const from_phone = encodeURIComponent(state_for('app-example://auth'));
  expect(await sent_on(from_phone)).toEqual([302, 'app-example://auth?TOLD']);
  // The first has another origin, the second a scheme that is not the app's, and the last two are
  // no full URLs, so `URL.parse` gives null.
  for (const address of ['https://elsewhere.example', 'javascript:alert(1)', '//elsewhere', '%']) {
    expect(await sent_on(state_for(address))).toEqual([400, undefined]);
  }
  // Here the state itself can not be decoded. `return_address` catches that, and the request ends
  // in the same 400.
  expect(await sent_on('%')).toEqual([400, undefined]);
});
