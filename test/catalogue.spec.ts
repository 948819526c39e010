/*
 * Follows one reader through a single page: to the catalogue, a lookup that finds nothing, one
 * that finds a book, a summary that arrives in pieces, and a recommendation answered with a
 * receipt. Each step starts from what the last one left on the page, so their order matters.
 */
import { expect, see_view, test } from './fixtures.ts';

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
  // Taken while the summary may still be growing. The closing full stop awaited next marks its
  // end, and the text must have become longer in between, so a summary shown all at once fails
  // here.
  const first = await summary.textContent();
  await expect(summary).toHaveText(/\.$/);
  expect((await summary.textContent())?.length).toBeGreaterThan(first?.length ?? 0);

  await page.getByPlaceholder('A line for other readers').fill('Clever, handsome, and rich');
  await page.getByText('Recommend', { exact: true }).click();
  await expect(page.getByText(/Your receipt is R-\d+\./)).toBeVisible();
});
