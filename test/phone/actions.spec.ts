/*
 * Drives two small apps in a browser page. A test puts elements and workflows together, has
 * open_app serve them, and then works by visible labels and placeholders. The first follows
 * scrolling, focus and typed text through parts of the view that are shown and hidden in turn. The
 * second takes one account through sign-up, changed credentials and logins, so its steps build on
 * each other and cannot be reordered.
 */
import type { Page } from '@playwright/test';
import { on_tap, text, value } from '../../example/app/stored_forms.ts';
import { expect, seen, test } from '../fixtures.ts';
import { element, group, open_app, view } from '../views.ts';

const button = (label: string, order: number) => element('Button', label, { text: label, order });
const tap = (page: Page, label: string) => seen(page, label).click();
/**
 * Gives an expression to store in the app and reads nothing itself. The app works it out where it
 * is used, so one expression serves texts and action parameters alike.
 */
const typed = (element_id: string) => value('GetElement', { element_id }, { name: 'get_data' });

test('what a workflow has shown takes the place at the top, or the keyboard, at once', async ({
  page,
  server,
}) => {
  const [answer, note] = [{ element_id: 'answer' }, { element_id: 'note' }];
  const workflows = [
    on_tap('Answer', ['ShowElement', answer], ['ScrollToElement', answer]),
    on_tap('Close', ['HideElement', answer]),
    on_tap('Note', ['ShowElement', { element_id: 'sheet' }], ['SetFocusToElement', note]),
    on_tap('Done', ['HideElement', { element_id: 'sheet' }]),
  ];
  // The answer comes after the buttons and the question group, so its reply gets near the top of
  // the screen by scrolling alone.
  const elements = [
    button('Answer', 1),
    button('Note', 2),
    element('Text', 'noted', { text: text('Noted: ', typed('note')), order: 3 }),
    group('question', 900, { order: 4 }),
    group(
      'answer',
      1000,
      { order: 5, is_visible: false },
      { elements: [element('Text', 'reply', { text: 'Reply', order: 1 }), button('Close', 2)] },
    ),
    element(
      'Sheet',
      'sheet',
      { container_layout: 'column', default_snap_layout: 'fit_content', order: 6 },
      {
        elements: [
          element('Input', 'note', { placeholder: 'Your note', order: 1 }),
          button('Done', 2),
        ],
      },
    ),
  ];
  // Filled from before the app opens until the last line, so an uncaught error at any step fails
  // the test even if the screen looks right.
  const failures: Error[] = [];
  page.on('pageerror', (failure) => failures.push(failure));
  await open_app(page, server, {
    views: [view('quiz', { view_type: 'scrollable' }, { elements, workflows })],
  });
  // The second time its component comes back.
  for (const _time of ['first', 'second']) {
    await tap(page, 'Answer');
    // A function, so that the poll measures anew while the view scrolls. boundingBox gives null
    // for what is not visible, hence the optional y.
    const top = async () => (await page.getByText('Reply').boundingBox())?.y;
    await expect.poll(top).toBeLessThan(50);
    await tap(page, 'Close');
    // Waits until the button has left the document, not just the screen. The next round then has
    // to build the group again before it can scroll to it.
    await expect(page.getByText('Close')).toHaveCount(0);
  }
  for (const note of ['ask Ida', 'ask Jonas']) {
    await tap(page, 'Note');
    // Nobody taps the input, so the focus can come from the workflow alone. The keys below go to
    // whatever has the focus, which is why this has to hold first.
    await expect(page.getByPlaceholder('Your note')).toBeFocused();
    // Selects what the input may still hold, so that "ask Jonas" replaces "ask Ida" and is not
    // added to it.
    await page.keyboard.press('ControlOrMeta+A');
    await page.keyboard.type(note);
    await tap(page, 'Done');
    await expect(page.getByPlaceholder('Your note')).toHaveCount(0);
    // The text stands outside the sheet and must keep the typed value after the input is gone.
    await expect(page.getByText(`Noted: ${note}`)).toBeVisible();
  }
  expect(failures).toEqual([]);
});

test('somebody signs up, changes her address and her password, and comes back by them alone', async ({
  page,
  server,
}) => {
  const user = (name: string) => value('CurrentUser', {}, { name });
  // map also hands over the position and the array, which typed ignores.
  const [email, password, changed] = ['email', 'password', 'changed'].map(typed);
  const credentials = { email, password, remember_email: true };
  const name = { 0: { key: 'name_text', value: 'Ann' } };
  // Move and Renew send the password field as the old password. It therefore has to hold "correct
  // horse" until both have run.
  const workflows = [
    on_tap('Sign up', ['SignUp', { ...credentials, changes: name }]),
    on_tap('Log in', ['LogIn', credentials]),
    on_tap('Log out', ['LogOut']),
    on_tap('Move', [
      'UpdateCredentials',
      { old_password: password, change_email: true, email: changed },
    ]),
    on_tap('Renew', [
      'UpdateCredentials',
      { old_password: password, change_password: true, password: changed },
    ]),
  ];
  // Their positions 0 to 4 become the orders 5 to 9, after the text and the three inputs.
  const buttons = ['Sign up', 'Log in', 'Log out', 'Move', 'Renew'];
  const elements = [
    element('Text', 'who', {
      text: text('You: ', user('name_text'), ' ', user('email')),
      order: 1,
    }),
    element('Input', 'email', { placeholder: 'E-mail', content_format: 'email', order: 2 }),
    element('Input', 'password', { placeholder: 'Password', content_format: 'password', order: 3 }),
    element('Input', 'changed', { placeholder: 'New', order: 4 }),
    ...buttons.map((label, at) => button(label, 5 + at)),
  ];
  const user_types = { user: { fields: { name_text: { display: 'name', value: 'text' } } } };
  const alerts: string[] = [];
  // Once there is a listener, a dialog blocks the page until it is answered.
  page.on('dialog', (dialog) => {
    alerts.push(dialog.message());
    void dialog.accept();
  });
  const fill = (placeholder: string, given: string) =>
    page.getByPlaceholder(placeholder, { exact: true }).fill(given);
  // Each poll empties the list, so a message counts for one check and the next starts from
  // nothing. Two messages at once would not match either.
  const told = async (message: string) => {
    await expect.poll(() => alerts.splice(0)).toEqual([expect.stringContaining(message)]);
  };
  // toHaveText evens out white space. For nobody the app shows "You:" and blanks, which equals the
  // expected text for an empty name.
  const sees = (who: string) => expect(page.getByText('You:')).toHaveText(`You: ${who}`);

  await open_app(page, server, {
    views: [view('account', {}, { elements, workflows })],
    user_types,
  });
  await fill('E-mail', 'ann@example.com');
  await fill('Password', 'correct horse');
  await tap(page, 'Sign up');
  await sees('Ann ann@example.com');

  await fill('New', 'ida@example.com');
  await tap(page, 'Move');
  await told('There is an account with this e-mail address already.');
  await fill('New', 'ann@books.example');
  await tap(page, 'Move');
  await told('Your details have been changed.');
  await sees('Ann ann@books.example');
  await fill('New', 'battery staple');
  await tap(page, 'Renew');
  await told('Your details have been changed.');
  await tap(page, 'Log out');
  await sees('');

  // Of the address that she signed up with the phone knows still.
  await page.reload();
  await expect(page.getByPlaceholder('E-mail')).toHaveValue('ann@example.com');
  await fill('E-mail', 'Ann@books.example');
  await fill('Password', 'correct horse');
  await tap(page, 'Log in');
  await told('login credentials');
  await fill('Password', 'battery staple');
  // The login is tapped without a connection and has to finish by itself once there is one: nobody
  // taps again, and no alert may come of it.
  await page.context().setOffline(true);
  await tap(page, 'Log in');
  await sees('');
  await page.context().setOffline(false);
  await sees('Ann ann@books.example');
  expect(alerts).toEqual([]);
});
