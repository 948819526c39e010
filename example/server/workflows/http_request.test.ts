/*
 * Tries http_request against servers that really listen on the loopback address. The HTTPS server
 * answers with what it saw of its caller: the name in the client certificate, the method, the
 * content type and the body. For redirects two plain servers are started, one as the service and
 * one as a stranger; both note what reaches them and answer as the query of the address tells
 * them. Each question empties both notes, so the expectations don't build on one another.
 */
import { createServer as create_plain_server } from 'node:http';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import type { TLSSocket } from 'node:tls';
import { afterAll, expect, test, vi } from 'vitest';
import { certificate } from '../certificate.ts';
import { http_request } from './http_request.ts';

const host = '127.0.0.1';
const own = await certificate(host);
/**
 * `requestCert` asks callers for a certificate, and without `rejectUnauthorized: false` the
 * handshake would end for those who show none or one that no known authority has signed.
 */
const server = createServer(
  { ...own, requestCert: true, rejectUnauthorized: false },
  async (request, reply) => {
    // A caller without a certificate leaves an empty object here, so `subject` is undefined and
    // null is told.
    const { subject } = (request.socket as TLSSocket).getPeerCertificate();
    const { 'content-type': type } = request.headers;
    reply.end(JSON.stringify([subject?.CN ?? null, request.method, type, await text(request)]));
  },
);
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
  expect(await told({})).toEqual([200, null, ...sent]);
  vi.unstubAllEnvs();
});

test('keys of a service go with its redirects, but to no other host', async () => {
  const start = async () => {
    const seen: string[] = [];
    const service = create_plain_server(async (request, reply) => {
      const { method, url = '', headers } = request;
      seen.push([method, headers['x-key'], headers.accept, await text(request)].join(' '));
      // `?status=302&to=/there` is answered with 302 and that location. An address without a
      // query, such as `/there` itself, is answered with 200. The base only makes a bare path
      // parseable.
      const { status, to } = Object.fromEntries(new URL(url, 'http://a').searchParams);
      reply.writeHead(Number(status ?? 200), to ? { location: to } : {}).end('reached');
    });
    await new Promise<void>((resolve) => service.listen(0, host, resolve));
    afterAll(() => service.close());
    return { seen, url: `http://${host}:${(service.address() as AddressInfo).port}/` };
  };
  const [own_service, other] = [await start(), await start()];
  const ask = async (status: number, to: string, method: string) => {
    const { statusCode } = await http_request({
      ...{ url: own_service.url, qs: { status, to }, method },
      headers: { 'X-Key': 'secret', Accept: 'text/plain' },
      ...(method === 'post' && { body: 'order' }),
    });
    // `splice(0)` empties a list while reading it. `slice(1)` drops the request that `ask` itself
    // has made, so what remains is what the redirect led to.
    return [statusCode, own_service.seen.splice(0).slice(1), other.seen.splice(0)];
  };
  // A missing key joins as an empty text, hence the two spaces for strangers. The space at the end
  // stands before an empty body.
  const [read, read_by_strangers] = ['GET secret text/plain ', 'GET  text/plain '];
  const order = 'POST secret text/plain order';
  const way_back = `${other.url}?${new URLSearchParams({ status: '302', to: own_service.url })}`;
  expect(await ask(302, '/there', 'get')).toEqual([200, [read], []]);
  // After 302 a POST goes on as a GET without its body; 307 keeps both.
  expect(await ask(302, '/there', 'post')).toEqual([200, [read], []]);
  expect(await ask(307, '/there', 'post')).toEqual([200, [order], []]);
  expect(await ask(302, other.url, 'get')).toEqual([200, [], [read_by_strangers]]);
  expect(await ask(303, other.url, 'post')).toEqual([200, [], [read_by_strangers]]);
  // To follow this one would hand the body to another host, so the 307 itself is the reply and
  // nobody else is asked.
  expect(await ask(307, other.url, 'post')).toEqual([307, [], []]);
  // Strangers don't choose what is asked with the keys.
  expect(await ask(302, way_back, 'get')).toEqual([200, [read_by_strangers], [read_by_strangers]]);
});
