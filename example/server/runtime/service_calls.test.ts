/*
 * Checks calls to outside services from end to end: a view or workflow asks, the running server
 * makes the call, and a small service in this process notes what arrives. `open_shop` starts such
 * a service and `show` puts a text on a page that reads the call. The server's `watch` keeps the
 * bodies that phones send, so tests can wait for one with `last_sent` and send it again under
 * another address or session. One server serves the whole file, while services are opened per
 * test.
 */
import { createServer, type RequestListener, type Server } from 'node:http';
import { createServer as create_secure_server } from 'node:https';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import type { TLSSocket } from 'node:tls';
import { afterAll, expect, test, vi } from 'vitest';

// Hoisted above the imports, because the modules imported below may look for `window` while they
// load.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));

import '@/mobile/prelude';
import type { ApiCallDefinition, ApiDefinition } from '@/lang/contracts/api_definition';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { or_throw } from '@/lib';
import { LocationService } from '@/mobile/services/LocationService';
import { initialize } from '@/services/shared/plugin_loader_init';
import { Watcher } from '@/u/shared/async/autorun';
import { start_login_provider } from '../../../test/login_provider.ts';
import { open_workflows, tapped } from '../../../test/workflows.ts';
import { open_view } from '../../../test/world.ts';
import { NodeXMLHttpRequest } from '../../../test/xml_http_request.ts';
import { value } from '../../app/stored_forms.ts';
import { certificate } from '../certificate.ts';
import { startServer } from '../server.ts';

/*
 * The runtime's own services, called by the running server: its world has only what `runtime` gives it.
 */

vi.stubGlobal('XMLHttpRequest', NodeXMLHttpRequest);
const host = '127.0.0.1';
/** What phones have sent, by the name of the call. */
const sent = new Map<string, object>();
const server = await startServer({
  async watch(request) {
    // Other requests are of no interest here and would not have a `call_name` either.
    if (!request.url.endsWith('/doapicallfromserver')) return;
    const body = (await request.json()) as { call_name: string };
    sent.set(body.call_name, body);
  },
});
afterAll(() => server.close());
initialize();
// It answers once it has built its runtime, which takes a slow machine long.
await fetch(`${server.url}/api/1.1/workflow/none`);

/** Each test has its own: a page of an earlier one may still ask. */
async function open_shop(serve: (answer: RequestListener) => Server = createServer) {
  const seen: string[] = [];
  const service = serve(async (request, reply) => {
    const { method, url = '', headers, socket } = request;
    // Answers before anything is noted in `seen`, and quotes the key that it was sent.
    if (url === '/closed') return void reply.end(JSON.stringify({ no: headers['x-key'] }));
    const body = await text(request);
    // Parts that are missing or empty fall out, so a plain request reads "GET /thanks".
    seen.push([method, url, headers.authorization, body].filter(Boolean).join(' '));
    // The base is there because a request's url is just a path, which `URL` can't parse alone.
    const to = new URL(url, 'http://a').searchParams.get('to');
    // Plain sockets have no such method, so over HTTP this is undefined and the reply says 'done'.
    // Over TLS it is the name in the caller's certificate.
    const caller = (socket as TLSSocket).getPeerCertificate?.().subject?.CN;
    reply.writeHead(to ? 302 : 200, to ? { location: to } : {}).end(caller ?? 'done');
  });
  // Port 0 lets the system choose a free one, which `address()` knows only after listening has
  // begun.
  await new Promise<void>((resolve) => service.listen(0, host, resolve));
  afterAll(() => service.close());
  return { seen, shop: `${host}:${(service.address() as AddressInfo).port}` };
}

/**
 * Gives each call a name of its own. The map `sent` goes by that name, so a used one would find
 * the body of an earlier test.
 */
let calls = 0;

const app_with = (shop: ApiDefinition) => ({
  settings: {
    client_safe: {
      kestro_version: 30,
      plugins: { apiconnector2: true },
      apiconnector2_apis: { shop: { human: 'Shop', ...shop } },
    },
  },
});
const login = { id: '7', access_token: 'token of ann' };
/**
 * What page and workflow code asks of its lib. The query of this address is where the tests that
 * read a parameter find "Oslo".
 */
const lib = () => ({
  location: new LocationService(`${server.url}/page?town=Oslo`),
  appname: () => 'test-app',
  app_version: () => 'test',
  current_timezone: () => 'UTC',
  current_user: () => ({
    // Whatever names are asked for first, the last one picks the id or the token from `login`.
    child: () => ({ child: (name: string) => ({ get: () => login[name as 'id'] }) }),
  }),
  kestro_version: () => 30,
  pageparam: { _dependency: { register() {} } },
});

/** What a text shows that reads a call, on a page whose address has a query. */
function show(api: ApiDefinition, call: ApiCallDefinition, properties: object = {}) {
  const name = `order_${calls++}`;
  const definitions = {
    [name]: {
      name: 'Order',
      initialized: true,
      no_types: true,
      data_type: 'text' as const,
      ...call,
    },
  };
  const provider = `apiconnector2.shop.${name}`;
  const page = open_view(
    {
      text: {
        type: 'Text',
        properties: { text: value('GetDataFromAPI', { provider, ...properties }) },
      },
    },
    {
      app: app_with({ ...api, calls: definitions }),
      serve: server.serve,
      lib: lib(),
    },
  );
  // Collects the values in the order in which the text shows them, so a test sees a wrong one that
  // came in between.
  const shown: unknown[] = [];
  Watcher(() => evaluate_property(page.children[0], 'text')).on_value((one) => shown.push(one));
  return shown;
}

/** What the phone has sent for the last call that was shown. */
async function last_sent(): Promise<string> {
  // `show` has counted on already, so the last call has the number before.
  const name = `shop.order_${calls - 1}`;
  // The page sends on its own time, so this waits until the server has seen the request.
  await expect.poll(() => sent.has(name)).toBe(true);
  return JSON.stringify(sent.get(name));
}

test('an order that is confirmed on another host has been placed', async () => {
  const [{ shop, seen }, other] = [await open_shop(), await open_shop()];
  // The service reads `to` from its query and answers with a 302 to the other host.
  const url = `http://${shop}/?to=http://${other.shop}/thanks`;
  const shown = show({}, { method: 'post', url, params: { 0: { key: 'book', value: 'Emma' } } });
  await expect.poll(() => shown).toEqual(['done']);
  // One POST with its body at the first host, then a GET without a body at the second: the order
  // is not placed twice.
  expect(seen).toEqual([`POST ${new URL(url).search.replace('?', '/?')} {"book":"Emma"}`]);
  expect(other.seen).toEqual(['GET /thanks']);
});

test('content goes also to a service that wants to see a certificate', async () => {
  // Lets the calling side accept the service's certificate, which no known authority has signed.
  // It holds for the whole process, so it is undone at the end.
  vi.stubEnv('NODE_TLS_REJECT_UNAUTHORIZED', '0');
  const identity = await certificate(host);
  // Asks for a certificate but doesn't turn away an unknown one; the service just reads the name
  // in it.
  const { shop, seen } = await open_shop((answer) =>
    create_secure_server({ ...identity, requestCert: true, rejectUnauthorized: false }, answer),
  );
  // Has another name than the service's own certificate, so the reply proves that the caller
  // showed this one.
  const { cert, key } = await certificate('127.0.0.2');
  const shown = show(
    { auth: 'cert_key', cert_file: cert, key_file: key },
    { method: 'post', url: `https://${shop}/`, body: '{"book":"Emma"}' },
  );
  await expect.poll(() => shown).toEqual(['127.0.0.2']);
  expect(seen).toEqual(['POST / {"book":"Emma"}']);
  vi.unstubAllEnvs();
});

test('a call reads the address of its page', async () => {
  const { shop, seen } = await open_shop();
  // The parameter has no value in the call's definition; the property `params_town` supplies it
  // from the page's address.
  const town = value('GetParamFromUrl', { parameter_name: 'town' });
  const call = { method: 'get', url: `http://${shop}/`, params: { 0: { key: 'town' } } } as const;
  const shown = show({}, call, { params_town: town });
  await expect.poll(() => shown).toEqual(['done']);
  expect(seen[0]).toBe('GET /?town=Oslo');
});

test('a user who chooses the address does not reach the server’s own network', async () => {
  const { shop, seen } = await open_shop();
  const address = value('GetParamFromUrl', { parameter_name: 'address' });
  // The whole url is a parameter, so whoever writes the page's address chooses where the call
  // goes.
  const call = { method: 'get', url: '[address]', url_params: { 0: { key: 'address' } } } as const;
  show({}, call, { url_params_address: address });
  const body = await last_sent();
  // Sends the page's own request again with another page address in the header, which is where the
  // server reads the parameter from.
  const ask = async (chosen: string) => {
    const reply = await fetch(`${server.url}/apiservice/doapicallfromserver`, {
      method: 'POST',
      body,
      headers: { 'x-kestro-r': `${server.url}/page?address=${encodeURIComponent(chosen)}` },
    });
    return reply.text();
  };
  // The same machine by number and by name, since a check on the text of the address alone would
  // miss the second.
  for (const name of ['127.0.0.1', 'localhost']) {
    const chosen = shop.replace(host, name);
    expect(await ask(`http://${chosen}/`)).toContain(`${chosen} is not a public address`);
  }
  // The refusal comes before any connection: the service has noted no request.
  expect(seen).toEqual([]);
  expect(await ask(`http://${shop}/storage/letter`)).toContain('done');
});

test('a phone reads what the service has said, without the keys that it quotes', async () => {
  const { shop } = await open_shop();
  const headers = { 0: { key: 'x-key', value: 'key-of-the-shop', private: true } };
  // Errors reach the phone in two ways, and the key has to be left out of both.
  for (const wrap_error of [false, true]) {
    const url = `http://${shop}/closed`;
    // The call expects an image but the service answers with JSON, which brings about the error
    // whose text is checked.
    show({}, { method: 'get', url, data_type: 'image', no_types: true, headers, wrap_error });
    const reply = await fetch(`${server.url}/apiservice/doapicallfromserver`, {
      method: 'POST',
      body: await last_sent(),
    });
    const told = await reply.text();
    expect(told).toContain('There was an issue getting the file');
    // Looks for the beginning of the key, so that a shortened quotation would be found as well.
    expect(told).not.toContain('key-of');
  }
});

test('a file is sent in the name of the user who has signed in at the service', async () => {
  const [{ shop, seen }, other] = [await open_shop(), await open_shop()];
  // The user's token for this service, stored under the plugin's name for it. The server has to
  // find it through the session cookie sent below.
  const authentication = { 'apiconnector2-shop': { id: '7', access_token: 'token of ann' } };
  server.write([{ id: 'ann', type: 'user', changes: { authentication } }]);
  // Serves to get a genuine request body; the reply that counts is that of the fetch below.
  show(
    { auth: 'oauth2_user', add_to_header: true },
    {
      method: 'post',
      url: `http://${shop}/`,
      body_type: 'form_data',
      params: { 0: { key: 'letter', value: `http://${other.shop}/letter.txt`, binary_file: true } },
    },
  );
  const reply = await fetch(`${server.url}/apiservice/doapicallfromserver`, {
    method: 'POST',
    body: await last_sent(),
    headers: { cookie: server.session('ann') },
  });
  expect(await reply.json()).toMatchObject({ ret: 'done' });
  // The page's own request may have been noted too, so the last one is looked at. The form's body
  // has several lines, hence the `s` flag, and "done" is the content of the file, fetched from the
  // other service.
  expect(seen.at(-1)).toMatch(/^POST \/ Bearer token of ann .*letter\.txt.*done/s);
});

test('a user who has signed in at a service sees his data also when his token has ended', async () => {
  const provider = await start_login_provider({ secrets: {}, public_key: '' });
  const api: ApiDefinition = {
    auth: 'oauth2_user',
    appid: 'app',
    appsecret: 'app secret',
    add_to_header: true,
    authentication_url: 'https://shop.test/login',
    id_path: 'id',
    generate_token_from_code_uri: `${provider.url}/token`,
    oauth_user_data_call: `${provider.url}/me`,
  };
  const step = ['OAuthLogin', { oauth_provider: 'apiconnector2-shop' }] as const;
  // What the phone's login window would bring back, so no page has to be opened.
  const brought = { code: 'code for me', code_verifier: 'me', redirect_uri: 'app://auth' };
  const phone = open_workflows(
    { login: tapped([...step]) },
    {
      app: app_with(api),
      serve: server.serve,
      lib: {
        ...lib(),
        // Nobody is signed in when the login begins.
        current_user: () => or_throw().db_instance().get('no_user'),
        native_bridge: { oauthLogin: async () => brought },
      },
    },
  );
  await phone.run('login');
  // First the code is exchanged for a token, then the token is used to ask who the user is.
  await expect.poll(() => provider.seen).toEqual(['/token', '/me']);
  const me = { method: 'get', url: `${provider.url}/me` } as const;
  const first = show(api, me);
  await expect.poll(() => first).toEqual([expect.stringContaining('Bearer token of ann')]);
  // The provider refuses this token from now on. The next call has to arrive with a new one,
  // without another login by the user.
  provider.end('token of ann');
  const later = show(api, me);
  await expect.poll(() => later).toEqual([expect.stringContaining('Bearer new token of ann')]);
  provider.close();
});
