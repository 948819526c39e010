/*
 * Checks the data layer in the page itself, without looking at the screen. Queries are kept as
 * source text and evaluated in the page through read, so each read asks for the list again. Where
 * data has to come from the server the tests poll; where an answer must be there already they read
 * once.
 */
import type { Page } from '@playwright/test';
import { expect, test } from '../fixtures.ts';
import { read } from '../page_data.ts';

/**
 * The page has loaded before its runtime is ready, and expressions that use these globals would
 * fail until then.
 */
async function open(page: Page): Promise<void> {
  await page.goto('/');
  await page.waitForFunction('globalThis.client_db && globalThis.Lib?.()?.location');
}

const novels = `db.find('custom.book', [
  { key: 'genre_option_genre', constraint_type: 'equals', value: 'novel' },
], [{ sort_field: 'pages_number' }])`;
const long = `db.find('custom.book', [
  { key: 'pages_number', constraint_type: 'greater than', value: 600 },
], [{ sort_field: 'title_text' }])`;

test('lists are live: an edit shows in each at once, and so does what others write', async ({
  page,
  server,
}) => {
  await open(page);
  await expect
    .poll(() => read(page, `titles(${long})`))
    .toEqual(['Middlemarch', 'Moby-Dick', 'The Mysterious Island']);
  await expect.poll(() => read(page, `titles(${novels})[0]`)).toBe('The Time Machine');
  // The first novel by pages is The Time Machine. With 1000 pages it passes the limit of 600 and
  // joins the long books, and it moves from the first to the last of the novels.
  const edit = `${novels}.get_children(0, 1)[0].child('pages_number').set(1000)`;
  await read(page, edit);
  // One read without a poll: both lists must have the edit at once.
  expect(await read(page, `[titles(${long}), titles(${novels}).at(-1)]`)).toEqual([
    ['Middlemarch', 'Moby-Dick', 'The Mysterious Island', 'The Time Machine'],
    'The Time Machine',
  ]);
  const changes = { title_text: 'Clarissa', pages_number: 1534, genre_option_genre: 'novel' };
  server.write([{ id: '1700000000009x000000000000000009', type: 'custom.book', changes }]);
  await expect.poll(() => read(page, `titles(${long})[0]`)).toBe('Clarissa');
});

test('without a connection the app shows what it last knew, and then what has changed', async ({
  page,
  server,
}) => {
  // An init script runs again at each load, so the answer also holds for the second opening.
  await page.addInitScript('globalThis.device_answers = { works_offline: () => true }');
  await open(page);
  // Gives the list an owner whose root has the id "home", as if an element of that view had asked
  // for it.
  const in_view = `((list) => Object.assign(list, {
    _creation_eval_node: { owner: { root: () => ({ id: () => 'home' }) }, serialize: () => '' },
  }))(${long})`;
  const all = ['Middlemarch', 'Moby-Dick', 'The Mysterious Island'];
  await expect.poll(() => read(page, `titles(${in_view})`)).toEqual(all);
  // The device's store is written a moment later. The list on the view may serve for both.
  const stored = `Object.keys(localStorage).some((key) => /res_cache_.*"CallSearch"/.test(key))`;
  await page.waitForFunction(stored);

  // Cuts off searches and user data, while the app itself can still load.
  await page.route(/elasticsearch|user/, (route) => route.abort());
  await open(page);
  expect(await read(page, `titles(${in_view})`)).toEqual(all);
  // Time for the cut-off requests to fail. Their failure must not empty the list.
  await page.waitForTimeout(1500);
  expect(await read(page, `titles(${in_view})`)).toEqual(all);
  // Removes Middlemarch while searches still fail, so the app has to catch up on it afterwards.
  server.write([{ id: '1700000000020x000000000000000005', type: 'custom.book', changes: null }]);
  await page.unroute(/elasticsearch|user/);
  await expect.poll(() => read(page, `titles(${in_view})`)).toEqual(all.slice(1));
});

test('whoever has a session is known by name, and sees what is his alone', async ({
  page,
  context,
  server,
}) => {
  const [name = '', value = ''] = server.session('1700000000010x000000000000000001').split('=');
  await context.addCookies([{ name, value, url: server.url }]);
  await open(page);
  const user = 'client_db.current_user()';
  await expect.poll(() => read(page, `${user}.child('name_text').get()`)).toBe('Ida');
  expect(await read(page, `${user}.get_email()`)).toBe('ida@example.com');
  // Somebody else's record: the name can be read, the e-mail address comes as null.
  const other = `db.get('1700000000010x000000000000000002')`;
  await expect
    .poll(() => read(page, `[${other}.child('name_text').get(), ${other}.get_email()]`))
    .toEqual(['Jonas', null]);
});
