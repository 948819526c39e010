/*
 * Plays a reader of the example app who uses the catalogue view, both for its answers and as a way
 * to sign in. The first test walks through one visit: a failed lookup, a found book, a summary
 * that grows, a recommendation. The second signs in from three separate browser contexts and
 * compares the user ids that come out.
 */
import type { Page } from '@playwright/test';
import { expect, see_view, test } from '../fixtures.ts';
import { read } from '../page_data.ts';

test('a reader asks the catalogue about a book, which tells word by word, and recommends it', async ({
  page,
}) => {
  await page.goto('/');
  await see_view(page, 'Home');
  await page.getByRole('tab', { name: 'You' }).click();
  await page.getByText('Ask the catalogue').click();
  await see_view(page, 'Catalogue');

  // As fast as people type: a view that opens takes no taps yet.
  await page.getByPlaceholder('Such as 978-08').pressSequentially('978-99', { delay: 100 });
  await page.getByText('Look it up').click();
  await expect(page.getByText('The catalogue has no such book.')).toBeVisible();

  await page.getByPlaceholder('Such as 978-08').fill('978-08');
  await page.getByText('Look it up').click();
  await expect(page.getByText('Emma', { exact: true }).last()).toBeVisible();
  await expect(page.getByText('By Jane Austen, 474 pages')).toBeVisible();

  await page.getByText('What is it about?').click();
  const summary = page.getByText('is by Jane Austen');
  await expect(summary).toBeVisible();
  // Taken as soon as the text appears, then compared with the one that ends in a full stop. A
  // summary that came in one piece would have the same length twice and fail.
  const first = await summary.textContent();
  await expect(summary).toHaveText(/\.$/);
  expect((await summary.textContent())?.length).toBeGreaterThan(first?.length ?? 0);

  await page.getByPlaceholder('A line for other readers').fill('Clever, handsome, and rich');
  await page.getByText('Recommend', { exact: true }).click();
  await expect(page.getByText(/Your receipt is R-\d+\./)).toBeVisible();
});

test('a reader signs in with an account of the catalogue, and is found again by it', async ({
  browser,
  server,
}) => {
  // A context has cookies and storage of its own, so two phones can agree on a user only through
  // the catalogue account.
  const phone = async (password: string) => {
    const page = await (await browser.newContext({ baseURL: server.url })).newPage();
    // Runs in Node, not in the page. The first fetch follows redirects to the login form, and the
    // second posts the name and password there. With redirect set to manual the location header
    // stays readable; without a redirect it is null, which the page below turns into "dismiss".
    await page.exposeFunction('sign_in_there', async (address: string) => {
      const body = new URLSearchParams({ name: 'Clara', password });
      const { url } = await fetch(address);
      const reply = await fetch(url, { method: 'POST', body, redirect: 'manual' });
      return reply.headers.get('location');
    });
    await page.goto('/');
    await see_view(page, 'Home');
    await page.evaluate(`globalThis.device_answers = {
      async openAuthSessionAsync(address) {
        const url = await sign_in_there(address);
        return url ? { type: 'success', url } : { type: 'dismiss' };
      },
    }`);
    await page.getByRole('tab', { name: 'You' }).click();
    await page.getByText('Ask the catalogue').click();
    await see_view(page, 'Catalogue');
    // A view that opens takes no taps yet.
    await page.waitForTimeout(500);
    await page.getByText('Sign in with a catalogue account').click();
    return page;
  };
  const user = (page: Page) => read(page, 'Lib().current_user()._id()');

  const [one, other, stranger] = [
    await phone('wuthering'),
    await phone('wuthering'),
    await phone('wrong'),
  ];
  // Also waits for both logins to finish before the ids are compared.
  for (const page of [one, other]) {
    await expect(page.getByText('Sign in with a catalogue account')).toBeHidden();
  }
  expect(await user(one)).toBe(await user(other));
  expect(await user(stranger)).not.toBe(await user(one));
});
