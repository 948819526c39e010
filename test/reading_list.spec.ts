/*
 * Plays two stories through the example's pages in a real browser, against a running server. In
 * the first, two readers with a browser context each add and finish books while connections drop,
 * replies are late and a page is reloaded; in the end both must see the same lists, and no error
 * may have been told. The second follows a forgotten password from the mail to signing in with a
 * new one. Steps wait for the view that they lead to, since the next step acts on it.
 */
import type { Browser, Page } from '@playwright/test';
import { example_reader } from '../example/server/first_things.ts';
import type { RunningServer } from '../example/server/server.ts';
import { expect, see_view, test } from './fixtures.ts';
import { read } from './page_data.ts';

const ida = '1700000000010x000000000000000001';
const jonas = '1700000000010x000000000000000002';

/** What goes wrong on a phone, as it tells its owner and the server. */
const told: string[] = [];

/**
 * Each reader has a context of their own, so cookies and being offline touch only that one. The
 * session cookie is set before the first page loads, which therefore opens signed in.
 */
async function phone_of(browser: Browser, server: RunningServer, reader: string): Promise<Page> {
  const context = await browser.newContext({ baseURL: server.url });
  const [name = '', value = ''] = server.session(reader).split('=');
  await context.addCookies([{ name, value, url: server.url }]);
  const page = await context.newPage();
  page.on('request', (request) => {
    const { level, message } = request.url().endsWith('client_log') ? request.postDataJSON() : {};
    if (level === 'error') told.push(message);
  });
  page.on('pageerror', (error) => told.push(error.message));
  await page.goto('/');
  await see_view(page, 'Home');
  return page;
}

const open_list = async (page: Page) => {
  await page.getByRole('tab', { name: 'My list' }).click();
  await see_view(page, 'My list');
};

/** On the newest view that has it: those that it covers keep their texts. */
const seen = (page: Page, text: string) => page.getByText(text, { exact: true }).last();

/**
 * Starts from the list and returns right after the last tap, without waiting for the server. The
 * caller may look for the result, or reload before the reply has come.
 */
async function add(page: Page, title: string): Promise<void> {
  await page.getByRole('button', { name: 'Add', exact: true }).click();
  await see_view(page, 'Add a book');
  await page.getByPlaceholder('What is it called?').fill(title);
  await seen(page, 'Tales').click();
  await page.getByText('Add to my list').click();
}

/** Title and state of the reader's books, in the order of their titles. */
const books_of = (page: Page, reader: string) =>
  read(
    page,
    `db.find('custom.book', [
      { key: 'Created By', constraint_type: 'equals', value: db.get('${reader}') },
    ], [{ sort_field: 'title_text' }]).all().map((book) =>
      [book.child('title_text').get(), book.child('state_option_state').get()])`,
  );

test('two readers keep their lists, whatever happens to the connection', async ({
  browser,
  server,
}) => {
  // The list belongs to the whole module, so whatever was told earlier is cleared.
  told.length = 0;
  const [hers, his] = [
    await phone_of(browser, server, ida),
    await phone_of(browser, server, jonas),
  ];

  await open_list(hers);
  await add(hers, 'Evelina');
  await see_view(hers, 'My list');
  await expect(seen(hers, 'Evelina')).toBeVisible();
  // The newest of all books.
  await expect(seen(his, 'Tales, from Ida')).toBeVisible();
  await expect(seen(his, 'Evelina')).toBeVisible();

  // In a tunnel she finishes a book.
  await seen(hers, 'Treasure Island').click();
  await see_view(hers, 'Book');
  await hers.context().setOffline(true);
  await hers.getByText('I’ve finished it').click();
  await seen(hers, 'Back').click();
  await see_view(hers, 'My list');
  await expect(seen(hers, 'No connection. Your list as last seen.')).toBeVisible();
  await hers.context().setOffline(false);
  await expect(seen(hers, 'No connection. Your list as last seen.')).toBeHidden();

  // He closes the app between the tap and the reply.
  await open_list(his);
  server.misbehave({ path: '/workflow/start', delay: 1500 });
  // Listens before the tap, as the request could otherwise be gone before anyone waits for it.
  // Once it is sent, the reload falls within the 1500 ms by which the reply is held back.
  const asked = his.waitForRequest('**/workflow/start');
  await add(his, 'Camilla');
  await asked;
  await his.reload();
  await see_view(his, 'Home');

  // Both readers' books as this one page finds them, Ida's first.
  const lists = async (page: Page) =>
    (await Promise.all([books_of(page, ida), books_of(page, jonas)])) as string[][][];
  await expect
    .poll(async () => {
      const all = (await lists(hers)).flat();
      // Leaves out the books that the story doesn't touch. Titles are sorted within each reader's
      // list only, so Camilla, which is his, comes after Treasure Island.
      return all.filter(([title = '']) => /Camilla|Evelina|Treasure/.test(title));
    })
    .toEqual([
      ['Evelina', 'to_read'],
      ['Treasure Island', 'was_read'],
      ['Camilla', 'to_read'],
    ]);
  // What one page knows must reach the other as well, which may take a moment.
  await expect.poll(async () => lists(his)).toEqual(await lists(hers));
  expect(told).toEqual([]);
});

test('who forgot the password gets a link by mail, and chooses another one', async ({
  page,
  server,
}) => {
  // Fills in the form but doesn't send it, so that the way to a forgotten password can start from
  // here with just the address.
  const sign_in = async (password: string) => {
    await page.getByRole('tab', { name: 'You' }).click();
    await page.getByRole('button', { name: 'Sign in' }).click();
    await see_view(page, 'Sign in');
    await page.getByPlaceholder('you@example.com').fill(example_reader.email);
    if (password) await page.getByPlaceholder('Your password').fill(password);
  };
  await page.goto('/');
  await see_view(page, 'Home');
  await sign_in('');
  await page.getByText('Forgot password').click();
  await expect(page.getByText('a link for a new password is on its way')).toBeVisible();
  await expect.poll(() => server.mails).toHaveLength(1);

  // Takes everything from "http" up to the next blank or line break.
  const [link = ''] = /http\S+/.exec(server.mails[0]?.body ?? '') ?? [];
  await page.goto(link);
  await see_view(page, 'New password');
  await page.getByPlaceholder('Your new password').fill('a better book');
  await page.getByRole('button', { name: 'Save' }).click();
  await see_view(page, 'My list');
  // Saving the new password has signed the reader in. Without the cookies the new password has to
  // prove itself.
  await page.context().clearCookies();
  await page.goto('/');
  await see_view(page, 'Home');
  await sign_in('a better book');
  // The button that led here has the same name, so the last one is meant, in the newest view.
  await page.getByRole('button', { name: 'Sign in' }).last().click();
  await expect(page.getByText('You like Mystery best.')).toBeVisible();
});
