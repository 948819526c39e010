import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import type { TLSSocket } from 'node:tls';
import { afterAll, expect, test, vi } from 'vitest';
import { certificate } from '../certificate.ts';
import { http_request } from './http_request.ts';

const host = '127.0.0.1';
const own = await certificate(host);
const server = createServer(
  { ...own, requestCert: true, rejectUnauthorized: false },
  async (request, reply) => {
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
