import { expect, test } from '../fixtures.ts';

test('a reusable element is placed twice, and each placement unfolds by itself', async ({
  page,
}) => {
  await page.goto('/elements/CustomElement');
  const [first, second] = [
    page.getByText('Emma wishes for a book'),
    page.getByText('Bread, butter, paper'),
  ];
  await expect(page.getByText('Shopping')).toBeVisible();
  await expect(first.or(second)).toBeHidden();
  await page.getByText('Birthday').click();
  await expect(first).toBeVisible();
  await expect(second).toBeHidden();
  await page.getByRole('button', { name: 'Unfold the second' }).click();
  await expect(second).toBeVisible();
});

test('the server reads the parameters of the placement on which a workflow began', async ({
  page,
  browser,
  baseURL,
}) => {
  await page.goto('/elements/CustomElement');
  const reply = page.waitForResponse('**/workflow/start');
  await page.getByRole('button', { name: 'Keep as a book' }).last().click();
  expect((await reply).ok()).toBe(true);
  const other = await browser.newPage({ baseURL });
  await other.goto('/');
  await expect(other.getByText('Shopping')).toBeVisible();
  await other.close();
});
