/*
 * Sends requests with the client from `http_client` to real servers on the loopback interface, and
 * checks both the reply and what arrived. One TLS server, opened while the module loads, echoes
 * the certificate's name, the method, the content type and the body. Plain services mostly come
 * from `start`, where the query of a request chooses the reply and `seen` records what was asked.
 * A failed call is expected to give a reply with status code 0, not a rejected promise.
 */
import { once } from 'node:events';
import { createServer as create_plain_server, globalAgent } from 'node:http';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import type { TLSSocket } from 'node:tls';
import { promisify } from 'node:util';
import { gzipSync } from 'node:zlib';
import { afterAll, expect, test, vi } from 'vitest';
import { certificate } from '../certificate.ts';
import { http_client } from './http_request.ts';
import { hosts_in } from './reach.ts';

const http_request = http_client();
const host = '127.0.0.1';
const own = await certificate(host);
/**
 * With `rejectUnauthorized` off, the handshake also succeeds for a client that shows no
 * certificate, or one that nobody vouches for, so the handler can report either case.
 */
const server = createServer(
  { ...own, requestCert: true, rejectUnauthorized: false },
  async (request, reply) => {
    // Without a client certificate this is an object that has no subject, hence the null in the
    // echo.
    const { subject } = (request.socket as TLSSocket).getPeerCertificate();
    const { 'content-type': type } = request.headers;
    reply.end(JSON.stringify([subject?.CN ?? null, request.method, type, await text(request)]));
  },
);
// Port 0 lets the system pick a free one, which `address()` can tell only once the server listens.
await new Promise<void>((resolve) => server.listen(0, host, resolve));
afterAll(() => server.close());

test('a service is shown the certificate that its calls name', async () => {
  // Nobody vouches for the server of a test.
  vi.stubEnv('NODE_TLS_REJECT_UNAUTHORIZED', '0');
  const url = `https://${host}:${(server.address() as AddressInfo).port}/orders`;
  const shown = await certificate('127.0.0.2');
  const order = { url, method: 'post', data: { book: 'Emma' } };
  const told = async (more: object) => {
    const { statusCode, body } = await http_request({ ...order, ...more });
    return [statusCode, ...JSON.parse(String(body))];
  };
  const sent = ['POST', 'application/json', '{"book":"Emma"}'];
  expect(await told({ cert: shown.cert, key: shown.key })).toEqual([200, '127.0.0.2', ...sent]);
  // Same address, but no certificate: a connection reused from the call before would still show
  // its name.
  expect(await told({})).toEqual([200, null, ...sent]);
  vi.unstubAllEnvs();
});

const ZEROS = 1_000_000;
const packed_zeros = gzipSync(Buffer.alloc(ZEROS));

/** A plain service that redirects, and gives packed zeros, as it is asked to. */
async function start() {
  const seen: string[] = [];
  const service = create_plain_server(async (request, reply) => {
    const { method, url = '', headers } = request;
    // `join` writes a missing header as an empty string, so a request without a key has two spaces
    // after its method, and one without a body ends in a space.
    seen.push([method, headers['x-key'], headers.accept, await text(request)].join(' '));
    const { status, to, zeros } = Object.fromEntries(new URL(url, 'http://a').searchParams);
    if (zeros) {
      // Gzip parts joined end to end unpack as one: 200_000_000 takes 200 copies of the packed
      // million. `zeros` must be a multiple of `ZEROS`, as `Array` throws for a fraction.
      const packed = Buffer.concat(Array(Number(zeros) / ZEROS).fill(packed_zeros));
      reply.writeHead(200, { 'content-encoding': 'gzip' }).end(packed);
    } else reply.writeHead(Number(status ?? 200), to ? { location: to } : {}).end('reached');
  });
  // It closes no connection by itself.
  service.keepAliveTimeout = 0;
  await new Promise<void>((resolve) => service.listen(0, host, resolve));
  afterAll(() => service.close());
  const { port } = service.address() as AddressInfo;
  const count_connections = promisify(service.getConnections.bind(service));
  return { seen, port, url: `http://${host}:${port}/`, count_connections };
}

test('an answer without content frees its connection for the next call', async () => {
  const { url, count_connections } = await start();
  for (const _ of [1, 2, 3]) {
    const reply = await http_request({ url, qs: { status: 204 }, cert: own.cert, key: own.key });
    expect(reply.statusCode).toBe(204);
    // The agent lists sockets in use here and moves idle ones to `freeSockets`, so an empty list
    // means that the next call needn't wait for this one's connection.
    await expect.poll(() => Object.keys(globalAgent.sockets)).toEqual([]);
  }
  // On a slow machine the client may have closed it.
  expect(await count_connections()).toBeLessThan(2);
});

test('a service that changes to another protocol has failed', async () => {
  const service = create_plain_server().listen(0, host);
  await once(service, 'listening');
  service.on('connection', (socket) => {
    socket.write('HTTP/1.1 101 Switching Protocols\r\nConnection: Upgrade\r\nUpgrade: a\r\n\r\n');
  });
  const { port } = service.address() as AddressInfo;
  const url = `http://${host}:${port}/`;
  expect(await http_request({ url, cert: own.cert, key: own.key })).toMatchObject({
    statusCode: 0,
  });
  service.close();
});

test('a small reply that unpacks into a huge one is cut off, and not asked for again', async () => {
  const { url, seen } = await start();
  const ask = (zeros: number) => http_request({ url, qs: { zeros }, max_retries: 2 });
  expect(await ask(ZEROS)).toMatchObject({ statusCode: 200 });
  expect(await ask(200_000_000)).toMatchObject({ statusCode: 0, code: 'EFBIG' });
  // One request for each call: a retry of the reply that was cut off would add a third, as
  // `max_retries` allows.
  expect(seen).toHaveLength(2);
});

// Each character of a body stands for one byte. The XML row names its charset only inside the
// document, and the unheard-of charset falls back to UTF-8, where the bytes C3 BC are ü.
test.each([
  ['text/plain; charset=ISO-8859-1', 'M\xfcnchen', 'München'],
  ['text/plain; charset="windows-1251"', '\xcc\xee\xf1\xea\xe2\xe0', 'Москва'],
  ['text/xml', '<?xml version="1.0" encoding="ISO-8859-1"?><a>\xe9</a>', /<a>é</],
  ['application/json', 'M\xc3\xbcnchen', 'München'],
  ['text/plain; charset=unheard-of', 'M\xc3\xbcnchen', 'München'],
])('a reply of %s keeps its letters', async (type, body, read) => {
  const service = create_plain_server((_, reply) =>
    reply.writeHead(200, { 'content-type': type }).end(Buffer.from(body, 'latin1')),
  );
  await new Promise<void>((resolve) => service.listen(0, host, resolve));
  const { port } = service.address() as AddressInfo;
  const reply = await http_request({ url: `http://${host}:${port}/` });
  service.close();
  expect(reply.body).toEqual(read instanceof RegExp ? expect.stringMatching(read) : read);
});

test('a user who chooses the address reads nothing in the server’s own network', async () => {
  const [named, other] = [await start(), await start()];
  // The app's text names the first service with its port, which permits that one alone: the second
  // has the same host but another port.
  const ask_for_user = http_client(
    hosts_in(JSON.stringify({ url: `${named.url}[page]`, x: 'db' })),
  );
  const ask = async (url: string) => (await ask_for_user({ url })).statusCode;
  expect(await ask(named.url)).toBe(200);
  // All spell the loopback address or lead to it; the number, for one, is 127 × 2^24 + 1. Pairing
  // each with its status shows which spelling failed.
  for (const spelled of [host, '2130706433', '0x7f.1', '[::ffff:7f00:1]', 'localhost']) {
    expect([spelled, await ask(`http://${spelled}:${other.port}/`)]).toEqual([spelled, 0]);
  }
  expect(await ask(`${named.url}?${new URLSearchParams({ status: '302', to: other.url })}`)).toBe(
    0,
  );
  // Status 0 alone could hide a request that was sent and its reply dropped. This has to come
  // before the storage call, which does arrive.
  expect(other.seen).toEqual([]);
  // The app keeps its files there.
  expect(await ask(`http://localhost:${other.port}/storage/a/letter.pdf`)).toBe(200);
  // Parsing the URL resolves the dots, so the path is `/devices`, outside of the storage.
  expect(await ask(`http://localhost:${other.port}/storage/../devices`)).toBe(0);
  expect(hosts_in('{"type":"db"}')(new URL('http://db/'))).toBe(false);
});

test('keys of a service go with its redirects, but to no other host', async () => {
  const [own_service, other] = [await start(), await start()];
  const ask = async (status: number, to: string, method: string) => {
    const { statusCode } = await http_request({
      url: own_service.url,
      qs: { status, to },
      method,
      headers: { 'X-Key': 'secret', Accept: 'text/plain' },
      ...(method === 'post' && { body: 'order' }),
    });
    // `splice(0)` empties both lists for the next case, and `slice(1)` drops the first request,
    // which `ask` itself has made.
    return [statusCode, own_service.seen.splice(0).slice(1), other.seen.splice(0)];
  };
  const [read, read_by_strangers] = ['GET secret text/plain ', 'GET  text/plain '];
  const order = 'POST secret text/plain order';
  // Leads from the own service to the other and back again: the last request must arrive there
  // without the key, though the host is the first one.
  const way_back = `${other.url}?${new URLSearchParams({ status: '302', to: own_service.url })}`;
  expect(await ask(302, '/there', 'get')).toEqual([200, [read], []]);
  expect(await ask(302, '/there', 'post')).toEqual([200, [read], []]);
  // Unlike 302, which turned the post into a get without a body, 307 repeats method and body.
  expect(await ask(307, '/there', 'post')).toEqual([200, [order], []]);
  expect(await ask(302, other.url, 'get')).toEqual([200, [], [read_by_strangers]]);
  expect(await ask(303, other.url, 'post')).toEqual([200, [], [read_by_strangers]]);
  // Following this would hand the order's body to another host, so the caller gets the 307 itself.
  expect(await ask(307, other.url, 'post')).toEqual([307, [], []]);
  // Strangers don't choose what is asked with the keys.
  expect(await ask(302, way_back, 'get')).toEqual([200, [read_by_strangers], [read_by_strangers]]);
});
