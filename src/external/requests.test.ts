/*
 * Checks the requests that a phone sends itself, without the app's server in between. Calls are
 * put together from a few members by call and run, go to the example server and are recorded in
 * seen, while misbehave sets what that server replies. Later tests leave the network out and give
 * replies straight to response_to_data. Two things are followed throughout: which error a failure
 * becomes, and that no key gets into it.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import '@/core/core_ktypes';
import type { CallReply, CallRequest } from '@/lang/contracts/service';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw, set_global_lib } from '@/lib';
import { http_request_client } from '@/lib/http_request';
import { handle_request_failures } from '@/shared/external_api_utilities';
import { PromiseClass } from '@/u/shared/async/k_async';
import { UnexpectedError } from '@/u/shared/errors';
import { http_client } from '../../example/server/runtime/http_request.ts';
import { startServer } from '../../example/server/server.ts';
import { lib_of } from '../../test/lib';
import { NodeXMLHttpRequest } from '../../test/xml_http_request.ts';
import { Authenticator, Call, Service } from '.';

vi.stubGlobal('XMLHttpRequest', NodeXMLHttpRequest);
const seen: Request[] = [];
const server = await startServer({ watch: (request) => seen.push(request) });
afterAll(() => server.close());

/** Signs, so that one can see where that happens. */
class Signed extends Authenticator {
  /**
   * Keeps the call on the phone, so that signing and sending both happen here.
   */
  must_proxy = () => false;
  is_authenticated = () => true;
  add_authentication(request: CallRequest) {
    // Gives a copy with one more header. As the header repeats the URL, it shows whether the path
    // had already been made into a URL when the request was signed.
    return new PromiseClass<CallRequest>({
      ...request,
      headers: { ...request.headers, 'X-Signed': request.url as string },
    });
  }
}
class Catalogue extends Service {
  override name = 'catalogue';
  override human = 'Catalogue';
  override authenticator = new Signed();
  base_url = server.url;
  /**
   * Names the call that counts as an action: with nothing to send, order fails where find gives
   * null.
   */
  override action_calls = ['order'];
}

/** A call that a phone makes itself, with the members that the test gives it. */
const call = (members: object, service: Partial<Catalogue> = {}) =>
  Object.assign(new Call(Object.assign(new Catalogue(), service)), {
    name: 'find',
    human: 'Find a book',
    ktype_id: 'text',
    ...members,
  });
const run = (members: object, service?: Partial<Catalogue>) =>
  call(members, service).execute_async(null, {});

beforeEach(() => {
  // Emptied in place, because the server's watch function keeps adding to this same array.
  seen.length = 0;
  // A new lib for each test, so a client that one test puts in does not stay for the next. The
  // fixed text is the beginning of 'No data for Find a book'.
  set_global_lib(lib_of({ http_request: http_request_client, get_text: () => 'No data for ' }));
});

test.each<[string, CallRequest, string, string]>([
  ['a path', { path: '/outside', data: { q: 'a b' } }, 'GET', '/outside?q=a%20b'],
  ['a query of its own', { path: '/outside?a=1', data: { b: 2 } }, 'GET', '/outside?a=1&b=2'],
  ['other fields', { path: '/outside', method: 'DELETE', qs: { a: 1 } }, 'DELETE', '/outside?a=1'],
  ['a body', { path: '/outside', method: 'POST', data: { q: 0.1 + 0.2 } }, 'POST', '/outside'],
])('a request with %s', async (_, built, method, address) => {
  server.misbehave({ path: '/outside', body: { found: 'Emma' } });
  // data_container is the way into the reply: found leads from { found: 'Emma' } to 'Emma'.
  expect(await run({ build: () => built, data_container: ['found'] })).toBe('Emma');
  const [sent] = seen as [Request];
  expect([sent.method, sent.url]).toEqual([method, server.url + address]);
  expect(sent.headers.get('x-signed')).toContain('/outside');
  // 0.1 + 0.2 is 0.30000000000000004 in JavaScript, yet 0.3 is sent. The other methods put their
  // data into the address and leave the body empty.
  expect(await sent.text()).toBe(method === 'POST' ? '{"q":0.3}' : '');
});

const http_request = http_client();

test('what has nothing to send gives nothing, its results, or a word for the user', async () => {
  const stop = (more: object) => ({ build: () => ({ dont_do_call: true, ...more }) });
  expect(await run(stop({}))).toBe(null);
  expect(await run({ build: () => ({ override_output: true, results: 'Emma' }) })).toBe('Emma');
  const missing = (display: string) => ({ message: 'MISSING_INFO', args: { display } });
  await expect(run({ ...stop({}), name: 'order' })).rejects.toMatchObject(
    missing('No data for Find a book'),
  );
  await expect(run(stop({ force_error_message: true, message: 'No ISBN' }))).rejects.toMatchObject(
    missing('No ISBN'),
  );
  // A request may name a url or a path, not both. The reason is found in args.err, inside the
  // error that is thrown.
  await expect(run({ build: () => ({ url: 'https://a', path: '/b' }) })).rejects.toMatchObject({
    args: { err: { message: expect.stringContaining('both a url and a path') } },
  });
  // None of these cases may have reached the server.
  expect(seen).toEqual([]);
});

test('another request may follow a reply; what the network lost is told as the service wants', async () => {
  // Two replies are lined up for the same path and used in this order.
  for (const body of [{ next: true }, '"Emma"']) server.misbehave({ path: '/outside', body });
  // Sees the body as text. The first, {"next":true}, brings a further request; the second has no
  // next, so undefined ends the chain and its value is the result.
  const modify_and_retry = (_: CallRequest, { body }: CallReply) =>
    String(body).includes('next') ? { url: `${server.url}/outside` } : undefined;
  const build = () => ({ path: '/outside' });
  expect(await run({ build, modify_and_retry })).toBe('Emma');

  // The same 503 each time; only the settings of the service differ, and with them the error.
  const fail = (service: Partial<Catalogue>) => {
    server.misbehave({ path: '/outside', status: 503, body: 'Closed' });
    return run({ build }, service);
  };
  await expect(fail({})).rejects.toMatchObject({
    message: 'Error connecting to Catalogue (503)',
    args: { statusCode: 503, method: 'get', body: 'Closed' },
  });
  await expect(fail({ not_production_critical: true })).rejects.toMatchObject({
    args: { display: 'Sorry, Catalogue is temporarily unavailable' },
  });
  await expect(fail({ get_error_message: () => 'Come back later' })).rejects.toMatchObject({
    message: 'Received error from api',
    args: { display: 'Come back later', statusCode: 503 },
  });
});

test('a service that can’t be reached is told by the network’s word for it', async () => {
  // ECONNREFUSED is Node's own code, so the server's client is used in place of the phone's.
  or_throw().http_request = http_request;
  const closed = createServer().listen(0);
  // Read before closing, since a closed server has no address. The port was free a moment ago, so
  // nobody should be listening there.
  const { port } = closed.address() as AddressInfo;
  await new Promise((resolve) => closed.close(resolve));
  const build = () => ({ url: `http://127.0.0.1:${port}` });
  await expect(run({ build })).rejects.toMatchObject({ args: { code: 'ECONNREFUSED' } });
  await expect(run({ build }, { handle_request_failures })).rejects.toThrow(
    'Could not connect to the remote server',
  );
});

test('an order is placed again only when it can’t have been placed', async () => {
  const url = `${server.url}/outside`;
  // Counts the requests that arrive for one order with one repetition allowed.
  const count = async (status: number, only_once: boolean) => {
    seen.length = 0;
    server.misbehave({ path: '/outside', status });
    await http_request({ url, method: 'post', max_retries: 1, only_once });
    return seen.length;
  };
  // After a 502 the order may have gone through, so with only_once it is sent once. A 503 is
  // repeated even then, and without only_once so is the 502.
  expect([await count(502, true), await count(503, true), await count(502, false)]).toEqual([
    1, 2, 2,
  ]);
});

const reply = (body: AuthorValue, statusCode = 200): CallReply => ({
  body,
  statusCode,
  statusMessage: 'As it is',
  headers: {},
});
const refused = { status_code: 404, status_message: 'As it is' };

// The columns are the name, the reply, the type of data, whether errors are wrapped, and the
// result. With wrapping, a 404 becomes a record with returned_an_error instead of an exception,
// and a good record gets returned_an_error: false, while null stays null.
test.each<[string, CallReply, string | undefined, boolean, unknown]>([
  ['JSON', reply(' {"a": 1} '), undefined, false, { a: 1 }],
  ['blanks', reply('  '), 'json', false, null],
  ['nothing', reply('', 204), 'json', true, null],
  ['a query string', reply('a=1&b=x%20y'), 'querystring', false, { a: '1', b: 'x y' }],
  ['any text', reply('{'), 'raw', false, '{'],
  [
    'a record that may be an error',
    reply('{"a":1}'),
    'json',
    true,
    { a: 1, returned_an_error: false },
  ],
  [
    ...(['a refusal', reply('No', 404), 'json', true] as const),
    {
      body: 'No',
      statusCode: 404,
      statusMessage: 'As it is',
      returned_an_error: true,
      error: { ...refused, body: 'No' },
    },
  ],
  [
    ...(['a refusal without words', reply('', 404), 'json', true] as const),
    {
      body: null,
      statusCode: 404,
      statusMessage: 'As it is',
      returned_an_error: true,
      error: { ...refused, body: null },
    },
  ],
])('a reply of %s', (_, given, type, wraps_errors, expected) => {
  const service = new Catalogue();
  expect(service.response_to_data({}, given, type, undefined, wraps_errors)).toEqual(expected);
});

test('an error tells nothing of the request that holds keys', () => {
  const secret = { headers: { Key: 's3cret' }, url: 'https://a?key=s3cret', data: { k: 's3cret' } };
  // Gives a function, not a result, because toThrow has to make the call itself.
  const read = (given: CallReply) => () => new Catalogue().response_to_data(secret, given);
  try {
    read(reply('No', 500))();
    // Throws as well if nothing was thrown before it, and then fails in the catch below, as it is
    // no UnexpectedError.
    expect.unreachable();
  } catch (error) {
    expect(error).toBeInstanceOf(UnexpectedError);
    expect(JSON.stringify((error as UnexpectedError).args)).not.toContain('s3cret');
  }
  // This reply has status 200, so it is the half-written JSON that fails here.
  expect(read(reply('{"a":'))).toThrow('Error parsing response data');
});

test('an error tells nothing of the credentials that the call was given', async () => {
  // Having both a url and a path makes the call fail before anything is sent.
  const failing = call({ build: () => ({ url: 'https://a', path: '/b' }) });
  const made = failing.execute_async(null, { book: 'Emma' }, { access_token: 's3cret' });
  // If the call did succeed, args would be its result and the next expectation would fail.
  const args = await Promise.resolve(made).catch((error) => error.args);
  // The properties do belong in the error; only the credentials, the third argument, must be left
  // out.
  expect(args).toMatchObject({ properties: { book: 'Emma' } });
  expect(JSON.stringify(args)).not.toContain('s3cret');
});
