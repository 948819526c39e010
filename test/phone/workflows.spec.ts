/*
 * Follows a book from the form to the phone's own data, to the server and to a second phone. Each
 * test starts signed in, and `open` makes sure that no copy of the book exists yet. What must be
 * there at once is read a single time; what has to travel is polled for. Exact lists of page
 * numbers also reveal a copy too many.
 */
import type { Page } from '@playwright/test';
import { expect, see_view, sign_in, test } from '../fixtures.ts';
import { read } from '../page_data.ts';

/** Of each book of that title the number of pages: a new one begins with a hundred. */
const copies = (page: Page, title: string) =>
  read(
    page,
    `db.find('custom.book', [{ key: 'title_text', constraint_type: 'equals', value: '${title}' }])
      .all().map((book) => book.child('pages_number').get())`,
  );

test.beforeEach(({ context, server }) => sign_in(context, server));

async function open(page: Page): Promise<void> {
  await page.goto('/');
  await page.getByRole('tab', { name: 'My list' }).click();
  await see_view(page, 'My list');
  await expect.poll(() => copies(page, 'Evelina')).toEqual([]);
}

async function add_book(page: Page, title: string): Promise<void> {
  await page.getByRole('button', { name: 'Add', exact: true }).click();
  await see_view(page, 'Add a book');
  await page.getByPlaceholder('What is it called?').fill(title);
  await page.getByText('Add to my list').click();
  await see_view(page, 'My list');
}

test('a book that somebody adds is there at once, and on another phone a moment later', async ({
  page,
  context,
}) => {
  // Both pages share one context and so one session: the same user with two phones.
  const other = await context.newPage();
  await open(other);
  await open(page);
  await add_book(page, 'Evelina');
  expect(await copies(page, 'Evelina')).toEqual([100]);
  await expect.poll(() => copies(other, 'Evelina')).toEqual([100]);
});

test('without a title there is no book: the form stays open', async ({ page }) => {
  await open(page);
  await page.getByRole('button', { name: 'Add', exact: true }).click();
  await see_view(page, 'Add a book');
  await page.getByText('Add to my list').click();
  // Gives the form time to close wrongly; without the wait the check could pass too early.
  await page.waitForTimeout(500);
  await see_view(page, 'Add a book');
});

test('a book that is added without a connection reaches the server once', async ({
  page,
  context,
}) => {
  const other = await context.newPage();
  await open(other);
  await open(page);
  // Only this page is cut off, and only from starting workflows; the other one still hears from
  // the server.
  await page.route('**/workflow/start', (route) => route.abort());
  await add_book(page, 'Evelina');
  expect(await copies(page, 'Evelina')).toEqual([100]);
  await page.unroute('**/workflow/start');
  // Nothing is tapped again: the phone repeats the request by itself. If it had counted twice,
  // this would be [100, 100].
  await expect.poll(() => copies(other, 'Evelina')).toEqual([100]);
  expect(await copies(page, 'Evelina')).toEqual([100]);
});

test('a book that the server refuses goes again, and the user is told', async ({
  page,
  server,
}) => {
  const alerts: string[] = [];
  // Once there is a listener, Playwright no longer closes dialogs itself, so each has to be
  // accepted here or the page would hang.
  page.on('dialog', (dialog) => {
    alerts.push(dialog.message());
    dialog.accept();
  });
  await open(page);
  const body = { error_class: 'UserError', message: 'The shelf is full' };
  server.misbehave({ path: '/workflow/start', status: 400, body });
  await add_book(page, 'Evelina');
  await expect.poll(() => alerts).toEqual(['The shelf is full']);
  // The book was shown before the server had answered, so the refusal has to take it back.
  await expect.poll(() => copies(page, 'Evelina')).toEqual([]);
});
