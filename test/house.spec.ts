/*
 * Opens the example app in a browser and judges its start by what the page shows, logs and
 * requests, then asks the server directly for an address it doesn't know. Listeners and waits are
 * set up before the page is opened, since they tell nothing of earlier events.
 */
import { expect, test } from './fixtures.ts';

test('the page opens on the first view of the example app, and nothing is reported', async ({
  page,
}) => {
  const reports: string[] = [];
  page.on('pageerror', ({ message }) => reports.push(message));
  page.on('console', (entry) => {
    if (['error', 'warning'].includes(entry.type())) reports.push(entry.text());
  });
  const logged = new Set<string>();
  page.on('request', (request) => {
    if (request.url().endsWith('/bug/client_log')) logged.add(request.postDataJSON().level);
  });
  // Awaited before the reports are compared: until this entry has been sent, later log entries of
  // the start could still be missed.
  const last_entry = page.waitForRequest(
    (request) => !!request.postData()?.includes('Hiding splash screen'),
  );
  await page.goto('/');
  await expect(page.getByText('Home')).toBeVisible();
  await last_entry;
  expect([...logged]).toEqual(['info']);
  expect(reports).toEqual([]);
});

test('what is decided while the runtime loads is decided for a phone', async ({ page }) => {
  const heartbeat = page.waitForRequest('**/user/hi');
  await page.goto('/');
  expect((await heartbeat).headers()['x-kestro-newautorun']).toBe('true');
});

test('an unknown address is answered with a clear 404 in JSON', async ({ request }) => {
  const reply = await request.post('/no/such/thing');
  expect(reply.status()).toBe(404);
  expect(await reply.json()).toEqual({ message: 'Nothing answers POST /no/such/thing' });
});
