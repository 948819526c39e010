import { expect, test } from './fixtures.ts';

test('the page opens on the first view of the example app', async ({ page }) => {
  const errors: Error[] = [];
  page.on('pageerror', (error) => errors.push(error));
  await page.goto('/');
  await expect(page.getByText('Home')).toBeVisible();
  expect(errors).toEqual([]);
});

test('an unknown address is answered with a clear 404 in JSON', async ({ request }) => {
  const reply = await request.post('/no/such/thing');
  expect(reply.status()).toBe(404);
  expect(await reply.json()).toEqual({ message: 'Nothing answers POST /no/such/thing' });
});
