/*
 * Plays a reader on a phone, and a visitor on a web page, to check what plugins may do and what
 * their failures leave intact. The first three phone tests sign in before the page loads, so that
 * open_book finds the reader's list, and they use the example app. The upload and sign-in tests
 * build a small app of their own and hand it to open_app. What no view shows is read by an
 * expression that runs inside the page, and is polled because changes arrive in their own time.
 */
import type { Page } from '@playwright/test';
import { definition } from '../../example/app/definition.ts';
import { stars, stars_id } from '../../example/app/plugins/stars.ts';
import { ship } from '../../example/app/ship.ts';
import { on_tap, text, value } from '../../example/app/stored_forms.ts';
import { expect, see_view, sign_in, test } from '../fixtures.ts';
import { read } from '../page_data.ts';
import { app_data, host_gives } from '../start.ts';
import { element, open_app, readers_login, view } from '../views.ts';

/**
 * Starts from Home, so call it right after the app has loaded; it leaves the page on the view
 * Book. Two visible elements with this exact title would fail the click, as a Playwright locator
 * must match one element there.
 */
async function open_book(page: Page, title: string): Promise<void> {
  await see_view(page, 'Home');
  await page.getByRole('tab', { name: 'My list' }).click();
  await see_view(page, 'My list');
  // The first view has it, too.
  await page.getByText(title, { exact: true }).filter({ visible: true }).click();
  await see_view(page, 'Book');
}

test('a reader gives stars, which the book keeps, and the app learns what she loves', async ({
  page,
  server,
  context,
}) => {
  await sign_in(context, server);
  await page.goto('/');
  await open_book(page, 'Frankenstein');
  const star = (name: string) => page.getByRole('radio', { name });
  await expect(star('4 stars')).toBeChecked();

  // In a tunnel.
  await context.setOffline(true);
  // The tap happens without a connection, so the checked star has to come from the phone itself.
  // The checks after the connection is back then show that the change was kept and sent.
  await star('5 stars').click();
  await expect(star('5 stars')).toBeChecked();
  await context.setOffline(false);
  const favourite = "Lib().current_user().child('favourite_option_genre').get()";
  await expect.poll(() => read(page, favourite)).toBe('mystery');

  const rating =
    "db.find('custom.book', [{ key: 'title_text', constraint_type: 'equals', value: 'Frankenstein' }]).all()[0].child('rating_number').get()";
  // A second page of the same context shares the cookies, and so the reader, but not the first
  // page's memory. A 5 there cannot come from what the first page has merely drawn.
  const other = await context.newPage();
  await other.goto('/');
  await see_view(other, 'Home');
  await expect.poll(() => read(other, rating)).toBe(5);
});

test('a book is handed to the share sheet, its reading time comes from the server, and its author from the catalogue', async ({
  page,
  server,
  context,
}) => {
  await sign_in(context, server);
  // An init script runs before the page's own scripts, so it must be added before goto. The share
  // function keeps what it is given in a global for the test to read, and void makes it resolve to
  // undefined, as the browser's own does.
  await page.addInitScript(() => {
    navigator.share = async (given) => void Object.assign(globalThis, { shared: given });
  });
  await page.goto('/');
  await open_book(page, 'Treasure Island');
  await page.getByText('Tell a friend').click();
  await expect
    .poll(() => page.evaluate('globalThis.shared'))
    .toEqual({ text: 'Treasure Island, by Robert Louis Stevenson' });
  await page.getByText('How long will it take?').click();
  // The hours are fixed by the book, but the day depends on when the test runs, so the pattern
  // takes a number and a word, such as "3 May.".
  await expect(page.getByText(/^About 7 hours\. .* done on \d+ \w+\.$/)).toBeVisible();
  await expect(page.getByText('How long will it take?')).toBeHidden();
  await expect(page.getByText('The catalogue has 1 book by Robert Louis Stevenson.')).toBeVisible();
});

test('faulty code of a plugin takes neither the app nor the view with it', async ({
  page,
  server,
  context,
}) => {
  const { rating, ...others } = stars.plugin_elements ?? {};
  // The component fails in two ways. A press looks up a name that nobody declares, which throws in
  // an event handler and not while drawing. A rating above 4 throws while React draws: with the
  // book's 4 stars the element appears, with 5 it does not.
  const rn_component = {
    fn: `function(props) {
      const { Pressable } = ReactNative;
      const onPress = () => missing.stars;
      if (props.autobinding > 4) throw new Error('So many stars');
      const style = { width: 40, height: 40 };
      return props.context.libraries.react.createElement(Pressable, { onPress, style, role: 'radio' });
    }`,
  };
  const faulty = {
    ...stars,
    plugin_elements: { ...others, rating: { ...rating, code: { rn_component } } },
  };
  const told: string[] = [];
  page.on('request', (request) => {
    // The body is parsed for client_log requests; other requests give an empty object, whose level
    // is undefined, and so add nothing to the list.
    const { level, message } = request.url().endsWith('client_log') ? request.postDataJSON() : {};
    if (level === 'error') told.push(message);
  });
  await sign_in(context, server);
  // The faulty plugin comes after the spread under the same key, so it replaces the good one while
  // the other plugins stay.
  const { plugins } = ship({
    ...definition,
    plugins: { ...definition.plugins, [stars_id]: faulty },
  });
  await host_gives(page, { originallyBundledAppData: app_data(server.url, 'Home', { plugins }) });
  await page.goto('/');
  await open_book(page, 'Frankenstein');
  await page.getByRole('radio').click();
  // The id is taken from the book that the open view shows. Raising its rating from 4 to 5 on the
  // server makes the component throw when it is drawn again.
  server.write([
    {
      id: (await read(page, "Lib().native_bridge.currentView.state('param_book')._id()")) as string,
      type: 'custom.book',
      changes: { rating_number: 5 },
    },
  ]);
  await expect(page.getByRole('radio')).toHaveCount(0);
  // Zero radios would also be true of an app that has crashed altogether. This text shows that the
  // rest of the view still stands.
  await expect(page.getByText('How was it?')).toBeVisible();
  await expect.poll(() => told).toContain('plugin evaluation error');
});

test('on web pages a plugin draws with the document, and follows what is shown', async ({
  page,
  server,
}) => {
  // Chromium resolves names under localhost to the own machine, so the same server and port
  // answer, but under another host name.
  await page.goto(server.url.replace('127.0.0.1', 'example.apps.localhost'));
  await expect(page.getByText('The Moonstone')).toBeVisible();
  // This comes after a title is visible, since a page that has drawn nothing would have no stars
  // either.
  await expect(page.getByRole('img', { name: /of 5 stars/ })).toHaveCount(0);
  for (let book = 0; book < 7; book++) await page.getByText('Older').click();
  await expect(page.getByText('Emma', { exact: true })).toBeVisible();
  const shown = page.getByRole('img', { name: '3 of 5 stars' });
  await expect(shown).toHaveText('★★★☆☆');
  // Its part of the page's head is there.
  await expect(shown).toHaveCSS('letter-spacing', '2px');
});

test('what code uploads has an address, and is sent but once', async ({
  page,
  server,
  context,
}) => {
  // The component is source text that runs inside the app, so it can use nothing from this test's
  // scope. Replies come one by one, and the updater function adds each to the latest list; a list
  // remembered from the first drawing would lose earlier replies. An error takes the address's
  // place and so shows up in the text.
  const fn = `function(props) {
    const { instance, context } = props;
    const { createElement, useState } = context.libraries.react;
    const [addresses, tell] = useState([]);
    const add = (error, address) => tell((before) => [...before, error || address]);
    const send = () => {
      context.uploadContent('a.txt', btoa('first'), add);
      instance.uploadFile(new File(['second'], 'b.txt'), add, context.currentUser);
      context.uploadContent('a.txt', btoa('first'), add);
    };
    return createElement(ReactNative.Text, { onPress: send }, 'Sent: ' + addresses.join(' '));
  }`;
  const rating = {
    display: 'Rating',
    platform_type: 'mobile',
    add_is_visible: true,
    add_large_file_upload_properties: true,
    code: { rn_component: { fn } },
  };
  await sign_in(context, server);
  await open_app(page, server, {
    plugins: { stars: { human: 'Stars', plugin_elements: { rating } } },
    views: [view('home', {}, { elements: [element('stars-rating', 'rating')] })],
  });
  const sent = page.getByText('Sent:');
  await sent.click();
  await expect(sent).toHaveText(/a\.txt .*b\.txt .*a\.txt$/);
  // "Sent: A B C" splits into four parts, and slice drops the label. This needs addresses without
  // spaces.
  const [first = '', second = '', third] = ((await sent.textContent()) ?? '').split(' ').slice(1);
  // The same name and content, sent twice, must give the same address. That is how the test sees
  // that the file is kept once.
  expect(third).toBe(first);
  expect(await (await fetch(first)).text()).toBe('first');
  expect(await page.evaluate(async (url) => (await fetch(url)).text(), second)).toBe('second');
});

test('a plugin signs readers in at its service, which tells who they are', async ({
  page,
  server,
}) => {
  const number = value('CurrentUser', {}, { name: 'oauth_user_data_call' }, { name: 'id' });
  const home = view(
    'home',
    {},
    {
      elements: [
        element('Text', 'enter', { text: 'Enter' }),
        element('Text', 'who', { text: text('Reader ', number) }),
      ],
      workflows: [on_tap('enter', ['OAuthLogin', { oauth_provider: 'readers' }])],
    },
  );
  await open_app(page, server, {
    views: [home],
    ...readers_login(server),
  });
  // The function runs in the test's process and is a global in the page, so it must exist before
  // device_answers refers to it. It follows the app's address to the sign-in form and posts the
  // name and password there. The redirect is not followed, because its location is the way back
  // into the app, which the phone's browser session would report.
  await page.exposeFunction('sign_in_there', async (address: string) => {
    const body = new URLSearchParams({ name: 'Clara', password: 'wuthering' });
    const { url } = await fetch(address);
    const reply = await fetch(url, { method: 'POST', body, redirect: 'manual' });
    return { type: 'success', url: reply.headers.get('location') };
  });
  await page.evaluate('globalThis.device_answers = { openAuthSessionAsync: sign_in_there }');
  // A view that opens takes no taps yet.
  await page.waitForTimeout(500);
  await page.getByText('Enter').click();
  await expect(page.getByText('Reader 41')).toBeVisible();
});
