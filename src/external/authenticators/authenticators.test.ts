/*
 * Runs the authenticators against a local login provider, in a world whose user data, settings and
 * secrets are plain maps and objects. `service_of` ties an authenticator to a new service; the
 * tests then sign requests or make calls, and several also check which paths the provider has
 * seen. `user`, `provider.seen` and the world start anew before each test. `keys`, `kept`,
 * `settings` and `logins` last for the whole run, so a test that changes a key also puts it back.
 */
import { createSign, generateKeyPairSync } from 'node:crypto';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';

// Runs before the imports are evaluated, so a module that looks for `window` while it loads finds
// one.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));

import type { CallHost, CallRequest, LoginTokens } from '@/lang/contracts/service';
import type { AuthorValue } from '@/lang/contracts/values';
import type { WorkflowRunContext } from '@/lang/contracts/workflow_run';
import { or_throw } from '@/lib';
import { register_logger } from '@/logger';
import { register_plugin } from '@/services/shared/plugin_registry';
import { PromiseClass } from '@/u/shared/async/k_async';
import { http_client } from '../../../example/server/runtime/http_request.ts';
import { start_login_provider } from '../../../test/login_provider.ts';
import { open_world } from '../../../test/world.ts';
import { Call, Service } from '..';
import { BasicAuth, BoxAuthentication, JWT, Oauth1, Oauth2, Oauth2PWFlow, PrivateKey } from '.';

/**
 * The provider gets the public half and `keys.private_key` the other, so both have to come from
 * one pair.
 */
const { publicKey, privateKey } = generateKeyPairSync('rsa', {
  modulusLength: 2048,
  publicKeyEncoding: { type: 'spki', format: 'pem' },
  privateKeyEncoding: { type: 'pkcs8', format: 'pem' },
});
/**
 * Two token secrets of OAuth 1: `for now` belongs to the request token `asks`, `of ann` to the
 * access token `ann`.
 */
const provider = await start_login_provider({
  public_key: publicKey,
  secrets: { asks: 'for now', ann: 'of ann' },
});
afterAll(() => provider.close());

/** As far as this test needs the app's server. */
const kept = new Map<string, string>();
const settings = new Map<string, string>();
const logins = new Map<string, LoginTokens>();
const call_host = {
  // Keeps tokens when some are given, and in either case answers with what the account has now.
  login_tokens(account, tokens) {
    if (tokens) logins.set(account, tokens);
    return logins.get(account);
  },
  // The signature is joined to the assertion as it is, so it has to be base64url like the parts
  // before it.
  sign: (text, key) => createSign('RSA-SHA256').update(text).sign(key, 'base64url'),
  // Without a value this only reads; with one it writes first and gives the same value back.
  small(key, value) {
    if (value) kept.set(key, value);
    return kept.get(key);
  },
  set_private_setting: (name, value) => void settings.set(name, value),
} as CallHost;

const keys: Record<string, AuthorValue> = {
  appid: 'app',
  appsecret: 'app secret',
  iss: 'shop',
  private_key: privateKey,
  apikey: 'key',
  enterprise_id: 'firm',
  public_key_id: 'one',
};
/** What the users' data hold of their logins. */
let user: Record<string, AuthorValue> = {};

beforeEach(() => {
  user = {};
  provider.seen.length = 0;
  open_world({
    lib: {
      http_request: http_client(),
      call_host,
      bad_values_in_logs: [],
      make_call: () => ({ ret: null, properties: {} }),
      appname: () => 'test-app',
      // `user` is read only when `get` is called, so a test may fill it after the world is open.
      // Path and name are joined by a dot, as in `authentication.shop.access_token`.
      current_user: () => ({
        child: (path: string) => ({
          child: (name: string) => ({ get: () => user[`${path}.${name}`] }),
        }),
      }),
    } as never,
  });
});

class Me extends Call {
  override human = 'Me';
  override ktype_id = 'text';
  /**
   * With a `user_id` the call goes to an address whose query holds an escaped space, so that a
   * signature has to cope with it; without one it goes to `/me`.
   */
  override build = (_: AuthorValue, properties: AuthorValue): CallRequest => ({
    url: `${provider.url}${properties.user_id ? '/signed?q=a%20b' : '/me'}`,
  });
}
class CreateUser extends Me {
  override build = (): CallRequest => ({ url: `${provider.url}/me` });
}

let versions = 0;
/**
 * Gives back the very authenticator it was given, changed to know its new service. The name
 * matters: user data and settings are looked up under it.
 */
function service_of<A extends object>(authenticator: A, name = 'shop'): A {
  class Shop extends Service {
    override name = name;
    override human = 'Shop';
    // Calls are kept by it.
    override version = String(versions++);
    override authenticator = authenticator as never;
    override calls = { oauth_user_data_call: Me, create_user: CreateUser };
    override keys = {
      appid: {},
      appsecret: {},
      iss: {},
      private_key: {},
      apikey: {},
      enterprise_id: {},
      public_key_id: {},
      user_id: {},
    };
    override get_key(key: string) {
      // Fixed keys win over settings. A user id that was saved as `box_user_id` is found here when
      // the service named `box` is asked for `user_id`.
      return keys[key] ?? settings.get(`${name}_${key}`);
    }
  }
  if (name === 'box') register_plugin(name, { cls: Shop });
  return Object.assign(authenticator, { _service: new Shop() });
}
/**
 * Some authenticators answer at once and others with a promise. Wrapped, both can be awaited, put
 * into `Promise.all` or checked by `rejects`.
 */
const sign = (
  authenticator: { add_authentication: AuthorValue },
  request: CallRequest,
  given?: AuthorValue,
) => new PromiseClass<CallRequest>(authenticator.add_authentication(request, given));

test('fixed keys go where the service wants them', async () => {
  const key = (params: object) =>
    service_of(new PrivateKey({ token_param_name: 'key', ...params }));
  // No query, a bare question mark and a query with a field: the three cases in which the
  // separator differs.
  for (const [url, expected] of [
    ['https://a', 'https://a?key=app secret'],
    ['https://a?', 'https://a?key=app secret'],
    ['https://a?b=1', 'https://a?b=1&key=app secret'],
  ]) {
    expect(await sign(key({ add_to_url: true }), { url })).toEqual({ url: expected });
  }
  expect(await sign(key({ key_prefix: 'Key ', add_to_header: true }), {})).toEqual({
    headers: { key: 'Key app secret' },
  });
  expect(await sign(key({}), { data: { a: 1 } })).toEqual({ data: { a: 1, key: 'app secret' } });
  const { headers } = await sign(service_of(new BasicAuth()), {});
  expect(headers).toEqual({ Authorization: `Basic ${btoa('app:app secret')}` });
});

test('tokens of the app are got once, as long as they last', async () => {
  const generate_token_from_code_uri = `${provider.url}/token`;
  // The `&` and the spaces would break the form apart if its values were not escaped.
  keys.appsecret = 'pass & word';
  const by_password = service_of(new Oauth2PWFlow({ generate_token_from_code_uri }));
  const by_claim = service_of(new JWT({ generate_token_from_code_uri }));
  for (const _ of [1, 2]) {
    // Both ask at the same time, and the second round comes while the first tokens still last.
    const signed = await Promise.all([sign(by_password, {}), sign(by_claim, {})]);
    expect(signed.map(({ headers }) => headers?.Authorization)).toEqual([
      'Bearer token of app',
      'Bearer token of shop',
    ]);
  }
  // Four signings, but one token request for each of the two authenticators.
  expect(provider.seen).toEqual(['/token', '/token']);
  keys.appsecret = 'wrong';
  // Another password means another key in the token cache, so the good token from above is not
  // found and the provider is asked, which refuses.
  await expect(sign(by_password, {})).rejects.toThrow('Error connecting to Shop (401)');
  keys.appsecret = 'app secret';
});

/** By which tokens the service was asked at last. */
const asked_by = (authenticator: { _service?: AuthorValue }, times = 1) =>
  Promise.all(
    Array.from({ length: times }, () =>
      authenticator._service
        .get_call('oauth_user_data_call')
        ._execute_async({})
        .then(({ ret }: AuthorValue) => ret.by),
    ),
  );

test('a token of the app that its service ends early is replaced', async () => {
  const params = { generate_token_from_code_uri: `${provider.url}/token` };
  const by_claim = service_of(new JWT(params));
  expect(await asked_by(by_claim)).toEqual(['Bearer token of shop']);
  // From here on the provider refuses the token, while the app still keeps it as unexpired.
  provider.end('token of shop');
  provider.seen.length = 0;
  expect(await asked_by(by_claim, 2)).toEqual(Array(2).fill('Bearer new token of shop'));
  // Two refused calls, one new token for both, and two repeated calls. They are sorted because the
  // order of simultaneous requests may vary.
  expect(provider.seen.toSorted()).toEqual(['/me', '/me', '/me', '/me', '/token']);
});

test('the app makes itself a user where it needs one', async () => {
  const params = { generate_token_from_code_uri: `${provider.url}/token`, claims_aud: 'box' };
  const box = service_of(new BoxAuthentication(params), 'box');
  expect((await sign(box, {})).headers).toEqual({ Authorization: 'Bearer token of 7' });
  expect(settings.get('box_user_id')).toBe(7);
  // The order counts: a token to create the user with, the creation at `/me`, then a token for the
  // new user 7.
  expect(provider.seen).toEqual(['/token', '/me', '/token']);
});

test('a user signs in by OAuth 1, and his requests are signed for him', async () => {
  const oauth = service_of(
    new Oauth1({
      request_token_url: `${provider.url}/request_token`,
      access_token_url: `${provider.url}/access_token`,
      token_param_name: 'oauth_token',
      data_type: 'querystring',
    }),
  );
  // The answer is the request token. Its secret is not returned, but the exchange below needs it.
  expect(await oauth.get_request_token('https://shop.test/back?a=1')).toBe('asks');
  const login = oauth.get_data_for_login({ oauth_token: 'asks', oauth_verifier: 'allowed' });
  const known = await oauth.get_oauth_user_data(login);
  expect(known).toEqual({
    id: '42',
    user_id: '42',
    oauth_token: 'ann',
    oauth_token_secret: 'of ann',
    signed: 'a b',
  });
  // Being signed in is judged by the user's data, not by a login that has just succeeded, so this
  // changes only once the loop has written the fields.
  expect(oauth.is_authenticated()).toBe(false);
  for (const [name, value] of Object.entries(known)) user[`authentication.shop.${name}`] = value;
  expect(oauth.is_authenticated()).toBe(true);
  const validity = oauth.generate_validity_object(known);
  expect(await oauth.is_still_valid(validity)).toBe(true);
  // A wrong secret brings a refusal that a repeat would not cure, hence false. A failure that may
  // pass would count as still valid.
  expect(await oauth.is_still_valid({ ...validity, oauth_token_secret: 'other' })).toBe(false);

  user['authentication.shop.oauth_token_secret'] = 'of yesterday';
  const call = oauth._service?.get_call('oauth_user_data_call');
  // The stale secret spoils the signature. The user is told to sign in again instead of seeing the
  // provider's bare 401.
  await expect(call?._execute_async({ properties: { user_id: '42' } })).rejects.toMatchObject({
    args: { display: 'Your login at Shop has ended. Please sign in there again.' },
  });
});

test('a user’s own token goes where the provider wants it', async () => {
  const oauth = (params: object) =>
    service_of(new Oauth2({ token_param_name: 'access_token', ...params }));
  // A plus sign shows where escaping happens: in a query it would be read as a space, so it
  // becomes `%2B`, while headers and data keep it.
  const token = { access_token: 'a+b' };
  for (const [params, expected] of [
    [{ add_to_url: true }, { url: 'https://a?access_token=a%2Bb' }],
    [{ add_to_header: true }, { url: 'https://a', headers: { Authorization: 'Bearer a+b' } }],
    [
      { add_to_header: true, header_key: 'X-Key' },
      { url: 'https://a', headers: { 'X-Key': 'a+b' } },
    ],
    [{}, { url: 'https://a', data: token }],
  ]) {
    expect(await sign(oauth(params as object), { url: 'https://a' }, token)).toEqual(expected);
  }
  // With no token handed in, the one in the user's data is taken.
  user['authentication.shop.access_token'] = 'mine';
  expect(await sign(oauth({}), {})).toEqual({ data: { access_token: 'mine' } });
  // An access token alone does not make the user count as signed in.
  expect(oauth({}).is_authenticated()).toBe(false);
  const params = { generate_token_from_code_uri: `${provider.url}/token`, add_to_header: true };
  expect(
    await oauth(params).get_oauth_user_data({ code: 'code for me', code_verifier: 'me' }),
  ).toMatchObject({ id: '7', by: 'Bearer token of ann', access_token: 'token of ann' });
});

test('a login leaves the app, and goes on with what it brings back', async () => {
  const oauth = service_of(
    new Oauth2({
      authentication_url: 'https://a.test/[tenant]/login',
      scope: 'books',
      prompt: '',
      auth_url_params: { t: { key: 'tenant', value: 'main' } },
    }),
  );
  const happened: unknown[] = [];
  const note =
    (what: string) =>
    (...given: unknown[]) =>
      void happened.push([what, ...given]);
  const lib = or_throw() as AuthorValue;
  const brought = { code: 'c', redirect_uri: 'app://auth', code_verifier: 'v' };
  // Taken one by one: the first login brings a code, the second brings nothing and so has to
  // resume as aborted.
  const results = [brought, null];
  lib.native_bridge = {
    oauthLogin(...given: unknown[]) {
      note('browser')(...given);
      return Promise.resolve(results.shift());
    },
  };
  lib.workflow = {
    resume_local: note('resumed'),
    make_resume_key: () => 'run 1',
    // Calls back at once, so on the web the address is already set when `login` returns.
    wait_for_safe: (_: unknown, callback: () => void) => callback(),
  };
  lib.location = { my_location: () => 'https://shop.test/page?a=1', get_query: () => ({ a: '1' }) };
  const context = {} as WorkflowRunContext;

  vi.stubGlobal('isNativeRuntime', true);
  for (const told of [{ ...brought, oauth_provider: 'shop' }, { aborted: true }]) {
    happened.length = 0;
    oauth.login(context, null, null, note('called back'));
    // The browser answers by a promise, so the resumption comes after `login` has returned.
    await expect.poll(() => happened).toHaveLength(3);
    const asked = { client_id: 'app', response_type: 'code', scope: 'books' };
    // The run is first stopped with `aborted`, and only a later resumption carries the outcome.
    // `[tenant]` has become `main`, and the empty prompt is not sent.
    expect(happened).toEqual([
      ['called back', 'aborted'],
      ['browser', 'https://a.test/main/login', asked, { useServerSideRedirect: false }],
      ['resumed', context, null, told],
    ]);
  }

  vi.stubGlobal('isNativeRuntime', false);
  // A plain object records the address instead of leaving the page. `window` is the global object
  // here, so `window.location` finds it too.
  const page = { href: '' };
  vi.stubGlobal('location', page);
  oauth.login(context, null, null, note('called back'));
  const { searchParams } = new URL(page.href);
  // The redirect address goes without its query; `a=1` travels in the state instead, next to the
  // key that resumes the run.
  expect(searchParams.get('redirect_uri')).toBe('https://shop.test/page');
  expect(JSON.parse(searchParams.get('state') ?? '')).toEqual({
    a: '1',
    oauth_provider: 'shop',
    resume: 'run 1',
    used_redirect_url: 'https://shop.test/page',
  });
  vi.unstubAllGlobals();
});

test('a user’s login is renewed once for all who wait; when that fails, he has to sign in', async () => {
  const oauth = service_of(
    new Oauth2({
      token_param_name: 'access_token',
      add_to_url: true,
      generate_token_from_code_uri: `${provider.url}/token`,
    }),
  );
  const known = await oauth.get_oauth_user_data({ code: 'code for me', code_verifier: 'me' });
  // Stores the tokens for the account `shop 7`, from which a renewal can take the refresh token.
  oauth.keep_tokens(known.id, known);
  for (const name of ['id', 'access_token']) user[`authentication.shop.${name}`] = known[name];
  expect(await asked_by(oauth)).toEqual(['token of ann']);

  provider.end('token of ann');
  provider.seen.length = 0;
  // `user` still holds the ended token, so the new one has to come from the renewal.
  expect(await asked_by(oauth, 3)).toEqual(Array(3).fill('new token of ann'));
  // Three refusals lead to one request, since a refresh token may serve only once.
  expect(provider.seen.filter((path) => path === '/token')).toHaveLength(1);

  provider.end('new token of ann');
  // The refresh token is swapped for one that the provider does not accept, so this time the
  // renewal itself fails.
  logins.set('shop 7', { access_token: 'new token of ann', refresh_token: 'of yesterday' });
  await expect(asked_by(oauth)).rejects.toMatchObject({
    args: { display: 'Your login at Shop has ended. Please sign in there again.' },
  });
});

const oauth2 = (params: object = {}) =>
  service_of(
    new Oauth2({
      generate_token_from_code_uri: `${provider.url}/token`,
      add_to_header: true,
      token_param_name: 'access_token',
      ...params,
    }),
  );
const oauth1 = () =>
  service_of(
    new Oauth1({
      request_token_url: `${provider.url}/request_token`,
      data_type: 'querystring',
      access_token_url: `${provider.url}/access_token`,
    }),
  );
/** What a workflow hears that sends its user to the provider; and the log, once he has left. */
const sent_to_login = (oauth: Oauth2) =>
  new Promise((_, reject) => {
    // Once the run has been stopped, an error can reach only the log, so a logged message also
    // settles the promise.
    register_logger({ log: (_level, message) => reject(new Error(message)) });
    oauth.login({} as WorkflowRunContext, null, null, (error: unknown) => {
      // `aborted` is how a run is stopped on leaving for the browser, not a failure, so the wait
      // goes on.
      if (error !== 'aborted') reject(error);
    });
  });

// Each login is a function, so that it starts only after `beforeEach` and the set-up below have
// run.
test.each<[what: string, login: () => unknown, told: string]>([
  [
    'has no address for it',
    () => sent_to_login(oauth2()),
    'could not find property authentication_url',
  ],
  [
    'can’t open the browser',
    () => sent_to_login(oauth2({ authentication_url: 'https://a.test' })),
    'No browser',
  ],
  [
    'is refused the code',
    () => oauth2().get_oauth_user_data({ code: 'old' }),
    'Error connecting to Shop (401)',
  ],
  [
    'is not told who has signed in',
    () => {
      const access_token = 'token of nobody';
      provider.end(access_token);
      return oauth2().get_oauth_user_data_call().execute_async(null, {}, { access_token });
    },
    'Error connecting to Shop (401)',
  ],
  [
    'may not begin one by OAuth 1',
    () => {
      // Read when the request is signed; the test body puts the right id back afterwards.
      keys.appid = 'unknown';
      return oauth1().get_request_token('https://shop.test');
    },
    'Error connecting to Shop (401)',
  ],
  [
    'has not begun the one that comes back',
    () => oauth1().get_oauth_user_data({ oauth_token: 'other' }),
    'The login is unknown, or took too long',
  ],
  [
    'was not allowed anything by OAuth 1',
    () => oauth1().get_oauth_user_data({ oauth_token: 'asks', oauth_verifier: 'denied' }),
    'Error connecting to Shop (401)',
  ],
])('a workflow hears that a login has failed: the app %s', async (_, login, told) => {
  // Stands for a login begun with `asks`. The row that comes back with `other` finds no secret and
  // is told that the login is unknown.
  kept.set('asks', 'for now');
  vi.stubGlobal('isNativeRuntime', true);
  const lib = or_throw() as AuthorValue;
  lib.native_bridge = { oauthLogin: () => Promise.reject(new Error('No browser')) };
  // The async wrapper turns an error thrown at once into a rejection, so both kinds are checked
  // alike.
  await expect((async () => login())()).rejects.toThrow(told);
  keys.appid = 'app';
  vi.unstubAllGlobals();
});
