import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as after } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { fetch_whole } from './silence';

const LIMIT_MS = 400;

/** Sends ten letters, one at a time; asked for "/stuck", it stops in the middle. */
const server = createServer(async (request, response) => {
  for (const letter of request.url === '/stuck' ? 'abcde' : 'abcdefghij') {
    response.write(letter);
    await after(LIMIT_MS / 5);
  }
  if (request.url !== '/stuck') response.end();
});
const get = (path: string) =>
  fetch_whole(`http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`, {}, LIMIT_MS);

beforeAll(() => new Promise<void>((done) => server.listen(0, '127.0.0.1', done)));
afterAll(() => {
  server.closeAllConnections();
  server.close();
});

test('a transfer may take longer than its limit as long as something moves', async () => {
  expect(await new Blob((await get('/slow')).parts).text()).toBe('abcdefghij');
});

test('a transfer that has stopped ends', async () => {
  await expect(get('/stuck')).rejects.toThrow('Nothing was received for 400 ms');
});
