/*
 * Checks the limit of silence in two ways: the signal alone on fake timers, and a whole reply from
 * a real server on this machine.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { fetch_whole, limit_silence } from './silence';

/** Sends two parts; asked for "/stuck", only the first. */
const server = createServer((request, response) => {
  response.write('one, ');
  if (request.url !== '/stuck') setTimeout(() => response.end('two'), 20);
});
const address = (path: string) =>
  `http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`;

// Port 0 lets the system choose a free one, which is known once the server listens; `address`
// therefore reads it at each call.
beforeAll(() => new Promise<void>((done) => server.listen(0, '127.0.0.1', done)));
afterAll(() => {
  server.closeAllConnections();
  server.close();
});

test('a transfer may take any time as long as something moves', () => {
  vi.useFakeTimers();
  const { signal, renew } = limit_silence(1000);
  for (let part = 0; part < 5; part++) {
    vi.advanceTimersByTime(900);
    renew();
  }
  // The five parts span 4500 ms, far beyond the limit of 1000, but each `renew` starts the count
  // afresh; 999 ms after the last one is still in time.
  vi.advanceTimersByTime(999);
  expect(signal.aborted).toBe(false);
  vi.advanceTimersByTime(1);
  expect(signal.aborted).toBe(true);
  vi.useRealTimers();
});

test('a reply comes whole, or not at all when it stops in the middle', async () => {
  expect(await new Blob((await fetch_whole(address('/'))).parts).text()).toBe('one, two');
  await expect(fetch_whole(address('/stuck'), {}, 100)).rejects.toThrow(
    'Nothing was received for 100 ms',
  );
});
