/*
 * Checks that what a user does in quick succession is stored as he meant it, even when the
 * server's replies are slow. The same suite runs twice, with the app opened as on a phone and as a
 * web page. Each test holds back a server path, acts on the page and then compares the stored
 * things. Notes can be seen by everyone, so a second page reads them; bookings are seen only by
 * their creator, so the visitor's own page does.
 */
import type { Browser } from '@playwright/test';
import { is_creator } from '../../example/app/data.ts';
import { followed_by, on_tap, told_by, value } from '../../example/app/stored_forms.ts';
import { example_reader } from '../../example/server/first_things.ts';
import type { RunningServer } from '../../example/server/server.ts';
import { expect, test } from '../fixtures.ts';
import { read } from '../page_data.ts';
import { element, group, open_app, open_page, view, web_page } from '../views.ts';

const binding = { auto_binding: true, binding_fields: { 0: 'text_text' } };
const everyone = { permissions: { view_all: true, search_for: true, ...binding } };
const fields = { text_text: { display: 'text', value: 'text' } };
const whose = { display: 'Guest', condition: is_creator };
const guest = { ...whose, permissions: { view_all: true, search_for: true } };
const user_types = {
  note: { display: 'Note', fields, privacy_role: { everyone } },
  booking: { display: 'Booking', fields, privacy_role: { everyone: { permissions: {} }, guest } },
};

const notes = value('Search', { type_to_find: 'custom.note', sort_field: 'text_text' });
/**
 * Read from the group's note when the workflow runs, not from the input, so it is the typed text
 * only if the binding has already changed the note in the page.
 */
const shown_text = told_by('box', 'get_group_data', 'text_text');
const box = group(
  'box',
  200,
  { group_type: 'custom.note', data_source: followed_by(notes, { name: 'first_element' }) },
  {
    elements: [
      element('Input', 'text', {
        auto_binding: true,
        bind_field: 'text_text',
        placeholder: 'Amount',
        single_height: true,
        min_height_css: '48px',
      }),
    ],
  },
);
const button = (id: string) =>
  element('Button', id, { text: id, single_height: true, min_height_css: '48px' });
const book = (text: string) =>
  on_tap(text, [
    'NewThing',
    { thing_type: 'custom.booking', initial_values: { 0: { key: 'text_text', value: text } } },
  ]);
const parts = {
  elements: [box, ...['order', 'log_out', 'lunch', 'dinner'].map(button)],
  workflows: [
    book('lunch'),
    book('dinner'),
    on_tap('order', [
      'NewThing',
      { thing_type: 'custom.note', initial_values: { 0: { key: 'text_text', value: shown_text } } },
    ]),
    on_tap('log_out', ['LogOut']),
  ],
};
const app = {
  views: [view('start', {}, parts)],
  pages: [web_page('index', {}, parts)],
  user_types,
};

/** What others see of it. */
async function texts_elsewhere(browser: Browser, server: RunningServer) {
  const page = await browser.newPage();
  await open_page(page, server, app);
  // The page is opened once; the function handed back is what expect.poll calls repeatedly, hence
  // the await at the callers.
  return () =>
    read(
      page,
      "db.find('custom.note', []).all().map((one) => one.child('text_text').get()).sort()",
    );
}

for (const [name, open] of [
  ['a phone', open_app],
  ['a web page', open_page],
] as const) {
  test.describe(name, () => {
    test.beforeEach(async ({ page, server }) => {
      server.write([{ id: 'amount', type: 'custom.note', changes: { text_text: '1' } }]);
      await open(page, server, app);
      // The bound value has to be there before a test types, or its arrival could mix with the
      // typing.
      await expect(page.getByPlaceholder('Amount')).toHaveValue('1');
    });

    test('a button uses what was typed just before', async ({ page, browser, server }) => {
      // Held back for three seconds, the change from 1 to 3 is still under way when the button is
      // pressed. Two notes with 3 are then expected: the changed one and the new one.
      server.misbehave({ path: '/elasticsearch/modify', delay: 3000 });
      await page.getByPlaceholder('Amount').fill('3');
      await page.getByText('order').click();
      await expect.poll(await texts_elsewhere(browser, server)).toEqual(['3', '3']);
    });

    test('a new visitor who books two things at once has both', async ({ page, server }) => {
      const path = '/workflow/start';
      // Both replies are late by 400 ms, so that the second tap can come before the first is
      // answered. As a booking shows only to its creator, finding both after the reload means that
      // one and the same user made them.
      server.misbehave({ path, delay: 400, times: 2 });
      let answers = 0;
      page.on('requestfinished', (request) => {
        if (request.url().endsWith(path)) answers++;
      });
      await page.getByText('lunch').click();
      await page.getByText('dinner').click();
      await expect.poll(() => answers).toBe(2);
      await page.reload();
      const booked = `db.find('custom.booking', []).all().map((one) => one.child('text_text').get())`;
      await expect.poll(() => read(page, `${booked}.sort()`)).toEqual(['dinner', 'lunch']);
    });

    test('who logs out has saved what he typed just before, and what he does next', async ({
      page,
      browser,
      context,
      server,
    }) => {
      // The session comes as name=value and goes into the cookies of the page's origin; the reload
      // then starts the app as the example reader.
      const [name = '', value = ''] = server.session(example_reader.id).split('=');
      await context.addCookies([{ name, value, url: new URL(page.url()).origin }]);
      await page.reload();
      await expect(page.getByPlaceholder('Amount')).toHaveValue('1');
      await expect.poll(() => read(page, 'Lib().current_user().is_logged_in()')).toBe(true);
      server.misbehave({ path: '/elasticsearch/modify', delay: 3000 });
      await page.getByPlaceholder('Amount').fill('3');
      await page.getByText('log_out').click();
      // Tapped straight behind the log-out, with the typed 3 still held back; the new note has to
      // carry that 3 too.
      await page.getByText('order').click();
      await expect.poll(() => read(page, 'Lib().current_user().is_logged_in()')).toBe(false);
      await expect.poll(await texts_elsewhere(browser, server)).toEqual(['3', '3']);
    });
  });
}
