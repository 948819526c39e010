import { test as base, expect } from '@playwright/test';
import { type RunningServer, startServer } from '../example/server/server.ts';

/** Each test gets a server of its own, and relative addresses lead there. */
export const test = base.extend<{ server: RunningServer }>({
  // biome-ignore lint/correctness/noEmptyPattern: the test runner reads the pattern.
  server: async ({}, use) => {
    const server = await startServer();
    await use(server);
    await server.close();
  },
  baseURL: async ({ server }, use) => use(server.url),
});

export { expect };
