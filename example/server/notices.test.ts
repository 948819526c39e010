/*
 * Checks over a real local WebSocket that the server speaks on connecting and again within a
 * minute of fake time, and that closing leaves no timer behind.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { notices } from './notices.ts';

test('a phone hears from its server at least once a minute: it takes a silent one for lost', async () => {
  // Only intervals are faked, and before notices is called, so that one begun there obeys
  // advanceTimersByTime while the socket's traffic stays real.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const { connect, close } = notices({});
  const server = createServer().on('upgrade', connect);
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const socket = new WebSocket(`ws://127.0.0.1:${(server.address() as AddressInfo).port}`);
  const heard: object[] = [];
  socket.on('message', (text) => heard.push(JSON.parse(String(text))));
  const is_time = { time: expect.any(Number) };
  await vi.waitFor(() => expect(heard).toEqual([is_time]));
  vi.advanceTimersByTime(60_000);
  await vi.waitFor(() => expect(heard).toEqual([is_time, is_time]));
  close();
  server.close();
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});
