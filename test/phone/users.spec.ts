/*
 * Checks what a phone shows and keeps when its user changes: by logging out, signing up, logging
 * in again or failing to. Most tests open the same diary view, whose buttons each run one workflow
 * and whose texts show the user's name, a book that everybody may read, and the notes that only
 * their writer may. Searches are held back, slowed or counted on their way, so that a test can
 * tell what the phone does by itself from what an answer brings.
 */
import type { Page, Request } from '@playwright/test';
import { is_creator } from '../../example/app/data.ts';
import { its } from '../../example/app/parts/basics.ts';
import { type Action, on_tap, text, value } from '../../example/app/stored_forms.ts';
import { example_reader } from '../../example/server/first_things.ts';
import { reference } from '../../example/server/references.ts';
import { expect, seen, sign_in, test } from '../fixtures.ts';
import { element, open_app, view } from '../views.ts';

const me = value('CurrentUser', {}, { name: 'name_text' });

const any_book = value(
  'Search',
  { type_to_find: 'custom.book' },
  { name: 'first_element' },
  { name: 'title_text' },
);

/** A diary: what somebody writes there only he reads. */
const user_types = {
  user: { fields: { name_text: { display: 'name', value: 'text' } } },
  book: { fields: { title_text: { display: 'title', value: 'text' } } },
  note: {
    fields: { text_text: { display: 'text', value: 'text' } },
    privacy_role: {
      everyone: { permissions: {} },
      writer: { condition: is_creator, permissions: { view_all: true, search_for: true } },
    },
  },
};
/**
 * The writer's name goes into the text itself, so that a note left over from another user can be
 * found by that name.
 */
const write = { 0: { key: 'text_text', value: text(me, ' was here') } };
const name = { 0: { key: 'name_text', value: 'Ann' } };
const sign_up: Action = [
  'SignUp',
  { email: 'ann@example.com', password: 'correct horse', changes: name },
];
/**
 * The address is that of a real user and only the password is wrong, so this login is refused.
 */
const guess: Action = ['LogIn', { email: example_reader.email, password: 'secret' }];
/**
 * The label of a button is also its id, by which `on_tap` finds it. Orders of 4 to 4.5 put the six
 * buttons between the input at 3 and the list at 9. "Join" runs a sign-up and then a failing login
 * within one workflow.
 */
const diary = view(
  'diary',
  { view_type: 'scrollable' },
  {
    elements: [
      element('Text', 'who', { text: text('You: ', me), order: 1 }),
      element('Text', 'shelf', { text: text('Read by all: ', any_book), order: 2 }),
      element('Input', 'name', { placeholder: 'Your name', content: me, order: 3 }),
      ...['Write', 'Log out', 'Sign up', 'Log in', 'Guess', 'Join'].map((label, at) =>
        element('Button', label, { text: label, order: 4 + at / 10 }),
      ),
      element(
        'ShortList',
        'notes',
        {
          group_type: 'custom.note',
          data_source: value('Search', { type_to_find: 'custom.note' }),
          order: 9,
        },
        {
          elements: [
            element(
              'ShortListItem',
              'row',
              { container_layout: 'column', group_type: 'custom.note' },
              { elements: [element('Text', 'line', { text: text(its('text_text')), order: 1 })] },
            ),
          ],
        },
      ),
    ],
    workflows: [
      on_tap('Write', ['NewThing', { thing_type: 'custom.note', initial_values: write }]),
      on_tap('Log out', ['LogOut']),
      on_tap('Log in', [
        'LogIn',
        { email: example_reader.email, password: example_reader.password },
      ]),
      on_tap('Sign up', sign_up),
      on_tap('Guess', guess),
      on_tap('Join', sign_up, guess),
    ],
  },
);

/** Data come when they are let through. */
async function hold_data(page: Page): Promise<() => void> {
  let release = () => {};
  // The function given to a promise runs at once, so `release` is already the real one when it is
  // returned.
  const held = new Promise<void>((resolve) => {
    release = resolve;
  });
  // The route stays after the release, but then lets requests through without waiting. When data
  // are held a second time, the newer route is asked first, so the old one doesn't let them slip
  // by.
  await page.route(/elasticsearch/, async (route) => {
    await held;
    await route.continue();
  });
  return release;
}

test('nothing of a user is left on the phone for the next one, however slow the server', async ({
  page,
  context,
  server,
}) => {
  const tap = (label: string) => seen(page, label).click();
  // The dot asks for at least one character of a title: the label alone, with no book loaded,
  // doesn't count as the shelf.
  const shelf = page.getByText(/Read by all: ./);
  await sign_in(context, server);
  await page.addInitScript('globalThis.device_answers = { works_offline: () => true }');
  await open_app(page, server, { views: [diary], user_types });
  await expect(page.getByText('You: Ida')).toBeVisible();
  await expect(shelf).toBeVisible();
  await tap('Write');
  await expect(page.getByText('Ida was here')).toBeVisible();

  // Searches are held before the tap, so what vanishes next does so without any answer from the
  // server. The shelf goes too, though a visitor may read it, and comes back only with the
  // release.
  let release = await hold_data(page);
  await tap('Log out');
  await expect(page.getByText('Ida')).toHaveCount(0);
  await expect(page.getByPlaceholder('Your name')).toHaveValue('');
  await expect(shelf).toHaveCount(0);
  release();
  await expect(shelf).toBeVisible();

  // A visitor goes on seeing what he saw.
  release = await hold_data(page);
  await tap('Sign up');
  await page.waitForFunction(`Lib().current_user()._id() !== 'no_user'`);
  await page.waitForTimeout(300);
  // This looks once, without the waiting of `toBeVisible`: the shelf has to be there while the new
  // user's searches are still held.
  expect(await shelf.isVisible()).toBe(true);
  release();
  await expect(page.getByText('You: Ann')).toBeVisible();
  await tap('Write');
  await expect(page.getByText('Ann was here')).toBeVisible();
  await expect(page.getByText('Ida')).toHaveCount(0);
  // The whole storage is searched as one string, because what is no longer on the screen could
  // still be kept there.
  expect(await page.evaluate('JSON.stringify(localStorage)')).not.toContain('Ida');
});

test('who signs in again as the same user sees all that is his', async ({
  page,
  context,
  server,
}) => {
  await sign_in(context, server);
  await open_app(page, server, { views: [diary], user_types });
  await seen(page, 'Write').click();
  await expect(page.getByText('Ida was here')).toBeVisible();
  // The server ends her last session before it looks for her notes.
  server.misbehave({ path: '/elasticsearch/search', delay: 3000 });
  await page.reload();
  await expect(page.getByText('You: Ida')).toBeVisible();
  // The wait begins before the tap, since an answer that came in between would be missed.
  const answered = page.waitForResponse(/workflow.start/);
  await seen(page, 'Log in').click();
  await answered;
  await expect(page.getByText('Ida was here')).toBeVisible();
});

test('a wrong password has nothing loaded anew, unless somebody has signed up just before', async ({
  page,
  server,
}) => {
  await open_app(page, server, { views: [diary], user_types });
  // It gives the visitor a name, which he keeps.
  await seen(page, 'Write').click();
  // The visitor's new id is a change of user as well. It has to be over before counting begins, or
  // its searches could be taken for those of the wrong password.
  await page.waitForFunction(`Lib().current_user()._id() !== 'no_user'`);
  await expect(page.getByText('was here')).toBeVisible();
  // Counts the searches from a tap until one second after the first answer to its workflow. The
  // second before the tap keeps out stragglers of earlier steps, the one after it lets late
  // searches still be counted.
  const searches = async (label: string) => {
    // What the last tap has changed is settled.
    await page.waitForTimeout(1000);
    let count = 0;
    const look = (request: Request) => {
      // Both `elasticsearch/search` and `elasticsearch/msearch` match.
      if (/elasticsearch.m?search/.test(request.url())) count++;
    };
    page.on('request', look);
    const answered = page.waitForResponse(/workflow.start/);
    await seen(page, label).click();
    await answered;
    await page.waitForTimeout(1000);
    page.off('request', look);
    return count;
  };
  expect(await searches('Guess')).toBe(0);
  // The login fails here too, but the sign-up before it has changed the user, so what he may see
  // has to be asked for again.
  expect(await searches('Join')).toBeGreaterThan(0);
});

test('a list that was scrolled begins at its top for the next user', async ({
  page,
  context,
  server,
}) => {
  const other = 'another reader';
  const { id, email, password } = example_reader;
  // Numbers run from 10 to 69: with two digits each, sorting them as text gives the same order as
  // counting. The creator decides which of the two readers sees a note.
  const notes_of = (reader: string, name: string) =>
    Array.from({ length: 60 }, (_, at) => ({
      id: `${name} ${at}`,
      type: 'custom.note',
      changes: { text_text: `${name} ${at + 10}`, 'Created By': reference(reader) },
    }));
  server.write([
    { id: other, type: 'user', changes: { user_signed_up: true } },
    ...notes_of(other, 'Hers'),
    ...notes_of(id, 'His'),
  ]);
  const line = element('Text', 'line', { text: text(its('text_text')), min_height_css: '60px' });
  const row = element(
    'VerticalListItem',
    'row',
    { container_layout: 'column', group_type: 'custom.note', fit_height: true },
    { elements: [line] },
  );
  const notes = {
    group_type: 'custom.note',
    data_source: value('Search', { type_to_find: 'custom.note', sort_field: 'text_text' }),
  };
  // A tap on any line changes the user within one workflow and opens no other view, so the list
  // itself has to go back to its top.
  const parts = {
    elements: [element('VerticalList', 'notes', notes, { elements: [row] })],
    workflows: [on_tap('line', ['LogOut'], ['LogIn', { email, password }])],
  };
  // The session comes as a cookie's name and value joined by "=". This reader was written without
  // a password and so can't log in through the app.
  const [name = '', session = ''] = server.session(other).split('=');
  await context.addCookies([{ name, value: session, url: server.url }]);
  const views = [view('list', { view_type: 'vertical_list' }, parts)];
  await open_app(page, server, { views, user_types });
  await expect(page.getByText('Hers 10')).toBeInViewport();
  // The wheel scrolls what is under the mouse.
  await page.mouse.move(200, 400);
  // "Hers 50" is forty lines of at least 60 pixels down, that is 2400 or more, so it takes several
  // turns of 600. The short timeout keeps each try brief.
  await expect(async () => {
    await page.mouse.wheel(0, 600);
    await expect(page.getByText('Hers 50')).toBeInViewport({ timeout: 200 });
  }).toPass();
  await page.getByText('Hers 50').click();
  await expect(page.getByText('His 10')).toBeInViewport();
});
