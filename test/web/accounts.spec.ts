/*
 * Tries accounts on web pages in a browser: a password reset by mail, and signing in, out and up
 * as seen from two tabs. Each test builds a small app from stored forms and opens it with
 * `open_page`, which has the server run it first. The tabs come from one browser context and so
 * share their cookies, while each has a page state of its own that must follow the other.
 */
import { is_creator } from '../../example/app/data.ts';
import { on_tap, told_by, value } from '../../example/app/stored_forms.ts';
import { example_reader } from '../../example/server/first_things.ts';
import { expect, test } from '../fixtures.ts';
import { element, open_page, web_address, web_page } from '../views.ts';

const size = { single_height: true, min_height_css: '40px' };
const button = (id: string) => element('Button', id, { text: id, ...size });

test('who has forgotten his password chooses a new one on the web page to which his mail leads', async ({
  page,
  server,
}) => {
  const { email } = example_reader;
  const input = element('Input', 'secret', { content_format: 'password', ...size });
  const welcome = element('Text', 'welcome', {
    text: 'welcome',
    is_visible: false,
    fit_height: true,
  });
  // What stands in the input serves as the new password, as its repetition and for signing in, so
  // 'welcome', shown last, comes after a `LogIn` with the new password.
  const typed = told_by('secret', 'get_data');
  const pages = [
    web_page(
      'index',
      {},
      {
        elements: [button('forgotten')],
        workflows: [
          on_tap('forgotten', [
            'SendPasswordResetEmail',
            { to: email, subject: 'New', body: 'Here: ' },
          ]),
        ],
      },
    ),
    web_page(
      'reset_pw',
      {},
      {
        elements: [input, button('choose'), welcome],
        workflows: [
          on_tap(
            'choose',
            ['ResetPassword', { new_password: typed, new_password_again: typed }],
            ['LogIn', { email, password: typed }],
            ['ShowElement', { element_id: 'welcome' }],
          ),
        ],
      },
    ),
  ];
  await open_page(page, server, { pages });
  await page.getByText('forgotten').click();
  await expect.poll(() => server.mails.length).toBe(1);
  // The mail's body has the workflow's 'Here: ' before the link, which goes up to the next white
  // space. Without a match `link` is empty and the next check fails.
  const [, link = ''] = /Here: (\S+)/.exec(server.mails[0]?.body ?? '') ?? [];
  expect(link).toContain(`${web_address(server, 'small-app')}/reset_pw?`);
  await page.goto(link);
  await page.locator('input').fill('battery staple horse');
  await page.getByText('choose').click();
  await expect(page.getByText('welcome')).toBeVisible();
});

test('who signs in or out in one tab does so in the others', async ({ page, context, server }) => {
  const { email, password } = example_reader;
  const is_in = element('Text', 'is_in', {
    text: value('CurrentUser', {}, { name: 'logged_in' }),
    fit_height: true,
  });
  const elements = [button('come'), button('go'), is_in];
  const workflows = [on_tap('come', ['LogIn', { email, password }]), on_tap('go', ['LogOut'])];
  const app = { pages: [web_page('index', {}, { elements, workflows })] };
  const other = await context.newPage();
  for (const tab of [page, other]) await open_page(tab, server, app);
  // Signing in goes from the first tab to the second and signing out the other way, so both
  // directions are tried.
  await page.getByText('come').click();
  await expect(other.locator('.is_in')).toHaveText('true');
  await other.getByText('go').click();
  await expect(page.locator('.is_in')).toHaveText('false');
});

test('who signs up in one tab is known in the others, where he was a visitor', async ({
  page,
  context,
  server,
}) => {
  const account = { email: 'gus@example.com', password: 'correct horse' };
  const address = element('Text', 'address', {
    text: value('CurrentUser', {}, 'email'),
    fit_height: true,
  });
  const elements = [button('book'), button('join'), address];
  const workflows = [
    on_tap('book', ['NewThing', { thing_type: 'custom.booking' }]),
    on_tap('join', ['SignUp', account]),
  ];
  const guest = { condition: is_creator, permissions: { view_all: true, search_for: true } };
  const user_types = { booking: { fields: {}, privacy_role: { guest } } };
  const app = { pages: [web_page('index', {}, { elements, workflows })], user_types };
  const other = await context.newPage();
  for (const tab of [page, other]) await open_page(tab, server, app);
  await other.getByText('book').click();
  const known = `Lib().current_user()._id() !== 'no_user'`;
  // Both tabs have to know the visitor by an id before he signs up; otherwise the test could pass
  // with a tab that starts from nobody.
  for (const tab of [page, other]) await tab.waitForFunction(known);
  // The other tab hears of it before the browser has the new cookie.
  const cookie = (await context.cookies()).map(({ name, value }) => `${name}=${value}`).join('; ');
  // The second tab's first 'mget' request goes out with the visitor's cookies, copied before
  // 'join' is pressed. `times: 1` lets later requests pass as they are, so one of them can bring
  // the address.
  await other.route(
    /mget/,
    async (route) => {
      const url = server.url + new URL(route.request().url()).pathname;
      const headers = { ...route.request().headers(), cookie };
      await route.fulfill({ response: await route.fetch({ url, headers }) });
    },
    { times: 1 },
  );
  await page.getByText('join').click();
  await expect(other.locator('.address')).toHaveText(account.email);
});
