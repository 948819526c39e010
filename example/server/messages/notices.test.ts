/*
 * Runs notices behind a real HTTP server on a local port and reads what a phone would hear through
 * a ws client. One test moves a fake interval clock, the other blocks the event loop on purpose.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { notices } from './notices.ts';

async function open(...topics: Parameters<typeof notices>) {
  const { connect, close } = notices(...topics);
  const server = createServer().on('upgrade', connect);
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  // Still connecting when it is returned, so a test can add its listener before the first message
  // comes.
  const socket = new WebSocket(`ws://127.0.0.1:${(server.address() as AddressInfo).port}`);
  const end = () => {
    close();
    server.close();
  };
  return { socket, end };
}

test('a connection is never silent for a minute: proxies would end it, and phones take it for lost', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const { socket, end } = await open({});
  const heard: object[] = [];
  socket.on('message', (text) => heard.push(JSON.parse(String(text))));
  const is_time = { time: expect.any(Number) };
  await expect.poll(() => heard).toEqual([is_time]);
  // The interval is 30,000 ms: within 59,000 it fires once, while 60,000 would bring a third
  // message.
  vi.advanceTimersByTime(59_000);
  await expect.poll(() => heard).toEqual([is_time, is_time]);
  end();
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});

test('others have their turns while a phone asks for all that it holds', async () => {
  let others = 0;
  const { socket, end } = await open({
    slow: () => {
      for (const until = performance.now() + 1; performance.now() < until; );
      setImmediate(() => others++);
      return { subject: 'slow', version: 1, message: String(others) };
    },
  });
  const heard: string[] = [];
  socket.on('message', (text) => heard.push(JSON.parse(String(text)).message));
  await once(socket, 'open');
  socket.send(JSON.stringify(Array.from({ length: 100 }, (_, at) => [['slow', String(at)], 0])));
  // The time comes first, without a message, then 100 answers, as version 1 is newer than the 0
  // held.
  await expect.poll(() => heard).toHaveLength(101);
  // Were all answered in one go, no setImmediate callback could run before the last and it would
  // say 0.
  expect(Number(heard.at(-1))).toBeGreaterThan(0);
  end();
});
