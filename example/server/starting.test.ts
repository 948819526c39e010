import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, expect, test } from 'vitest';
import { startServer } from './server.ts';

const folder = mkdtempSync(join(tmpdir(), 'starting-'));
afterAll(() => rmSync(folder, { recursive: true }));

test('who starts a server twice changes nothing of the app that the first one serves', async () => {
  const first = await startServer();
  const store = join(folder, 'things.sqlite');
  const port = Number(new URL(first.url).port);
  await expect(startServer({ port, store })).rejects.toMatchObject({ code: 'EADDRINUSE', port });
  expect(existsSync(store)).toBe(false);
  await first.close();
});

test('a server whose data can not be read leaves its port to the next one', async () => {
  const { url, close } = await startServer();
  await close();
  const port = Number(new URL(url).port);
  await expect(startServer({ port, store: folder })).rejects.toThrow('unable to open');
  await (await startServer({ port })).close();
});

test('a phone that has waited for the server is answered, however early it comes', async () => {
  const { url, close } = await startServer();
  await close();
  const come_back = async (): Promise<number> => {
    try {
      return (await fetch(`${url}/user/hi`, { method: 'POST' })).status;
    } catch {
      await pause(1);
      return come_back();
    }
  };
  const answered = come_back();
  const server = await startServer({ port: Number(new URL(url).port) });
  expect(await answered).toBe(200);
  await server.close();
});
