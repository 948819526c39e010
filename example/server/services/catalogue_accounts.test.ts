import { afterAll, expect, test } from 'vitest';
import { start_catalogue } from './catalogue.ts';

const catalogue = await start_catalogue();
afterAll(catalogue.close);

test.each([
  ['app-example://login', 200],
  ['http://example.apps.localhost:8400/shelf', 200],
  ['http://example.apps.localhost/shelf', 200],
  ['http://example.apps.localhost:8400@elsewhere.example/', 400],
  ['http://elsewhere.example/', 400],
])('readers who sign in are sent back to the app alone: %s', async (redirect_uri, status) => {
  const query = new URLSearchParams({ client_id: 'reading-list', redirect_uri });
  const reply = await fetch(`http://127.0.0.1:${catalogue.port}/login?${query}`);
  expect(reply.status).toBe(status);
});
