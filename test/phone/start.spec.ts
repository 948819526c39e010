/*
 * Tests the start of the app in a browser page, both when it succeeds and when app data, extra
 * code, fonts, the server or a link get in its way. Where a test needs its own data, it hands them
 * over through host_gives before loading the page, and then looks at which view appears and what
 * was logged or shown. Listeners and waits for the start are set up before the load, because what
 * happens meanwhile would otherwise be missed. For links, answers written by the test take the
 * place of the phone's.
 */
import type { Page } from '@playwright/test';
import { platform_apps } from '../../src/constants/build_config.ts';
import { expect, see_view, test } from '../fixtures.ts';
import { app_data, host_gives } from '../start.ts';

test('the page opens on the first view of the example app, and nothing is reported', async ({
  page,
}) => {
  const reports: string[] = [];
  page.on('pageerror', ({ message }) => reports.push(message));
  page.on('console', (entry) => {
    if (['error', 'warning'].includes(entry.type())) reports.push(entry.text());
  });
  const logged = new Set<string>();
  page.on('request', (request) => {
    if (request.url().endsWith('/bug/client_log')) logged.add(request.postDataJSON().level);
  });
  // Waiting for this entry keeps the checks below from being made before the log has been sent.
  const last_entry = page.waitForRequest(
    (request) => !!request.postData()?.includes('Hiding splash screen'),
  );
  await page.goto('/');
  await see_view(page, 'Home');
  await last_entry;
  // A single request with the level 'error' would add a second member to the set and fail this.
  expect([...logged]).toEqual(['info']);
  expect(reports).toEqual([]);
});

test('what is decided while the runtime loads is decided for a phone', async ({ page }) => {
  const heartbeat = page.waitForRequest('**/user/hi');
  await page.goto('/');
  expect((await heartbeat).headers()['x-kestro-newautorun']).toBe('true');
});

test('without app data the start is refused', async ({ page }) => {
  const errors: string[] = [];
  page.on('pageerror', ({ message }) => errors.push(message));
  await host_gives(page, {});
  await page.goto('/');
  await expect.poll(() => errors).toContain('Must be local');
  await expect(page.locator('#root')).toBeEmpty();
});

test('extra code that fails is told to the owner, and the app opens', async ({ page, server }) => {
  const console_text: string[] = [];
  page.on('console', (message) => console_text.push(message.text()));
  // The array is filled before the throw, so it shows that the runtime's globals were there for
  // the extra code and that its failure came afterwards.
  await host_gives(page, {
    originallyBundledAppData: app_data(server.url, 'Shelf'),
    extraBundle: `globalThis.extra = [u.to_num('1'), typeof safe_require.safe_register, typeof appquery];
      throw new Error('No shelf')`,
  });
  await page.goto('/');
  await see_view(page, 'Shelf');
  expect(await page.evaluate('extra')).toEqual([1, 'function', 'function']);
  expect(console_text.join()).toContain("The app's extra code failed: No shelf");
});

test('shipped data that fails leaves a message, and a way to try again', async ({
  page,
  server,
}) => {
  // Fails at each start until the key is set. What localStorage holds outlasts a reload, so the
  // test can mend the app from outside and let 'Try again' succeed.
  const optional_code = 'if (!localStorage.getItem("mended")) throw new Error("Not yet")';
  const originallyBundledAppData = app_data(server.url, 'Shelf', { optional_code });
  await host_gives(page, { originallyBundledAppData });
  await page.goto('/');
  await expect(page.getByText('has run into a problem')).toBeVisible();
  await page.evaluate(() => localStorage.setItem('mended', 'yes'));
  await page.getByText('Try again').click();
  await see_view(page, 'Shelf');
});

test('an initial view that was deleted is told to the owner, and leaves a message', async ({
  page,
  server,
}) => {
  const console_text: string[] = [];
  page.on('console', (message) => console_text.push(message.text()));
  const settings = { initial_mobile_view: 'gone' };
  await host_gives(page, {
    originallyBundledAppData: app_data(server.url, 'Shelf', { settings }),
  });
  await page.goto('/');
  await expect(page.getByText('has run into a problem')).toBeVisible();
  expect(console_text.join()).toContain('Need a mobile view');
});

test('fonts that can not be had do not keep the app from opening', async ({ page, server }) => {
  // The reply is held for 600,000 ms, which is ten minutes, so the view can only appear in time if
  // the start does not wait for this font.
  server.misbehave({ path: '/hangs.ttf', delay: 600_000 });
  const app_fonts = {
    Hanging: `${server.url}/hangs.ttf`,
    Lost: `${server.url}/lost.ttf`,
    'Un:reachable': 'http://127.0.0.1:1/a.ttf',
  };
  const originallyBundledAppData = app_data(server.url, 'Shelf', { app_fonts });
  await host_gives(page, { originallyBundledAppData });
  // The answer for this font proves that fonts were asked for, so the view does not appear merely
  // because loading them was left out.
  const tried = page.waitForResponse('**/lost.ttf');
  await page.goto('/');
  await tried;
  await see_view(page, 'Shelf');
});

test('the user is known from the next start on, before the server says so', async ({
  page,
  server,
}) => {
  const user = () => page.evaluate('Lib().current_user()._id()');
  server.misbehave({ path: '/user/hi', body: { kestro_session_uid: 'ann' } });
  await page.goto('/');
  await see_view(page, 'Home');
  // Polled, since the id comes with the server's answer, which may arrive after the view.
  await expect.poll(user).toBe('ann');

  // From here on the server cannot tell who the user is. The id is then read once and without
  // polling, as it has to be there with the first view.
  await page.route('**/user/hi', (route) => route.abort());
  await page.reload();
  await see_view(page, 'Home');
  expect(await user()).toBe('ann');
});

test('a test app gets a new database at each start, other apps none', async ({ page, server }) => {
  // Starts the app anew at each call and gives the header of its request, or undefined if the
  // request does not carry it.
  const database = async () => {
    const request = page.waitForRequest('**/user/hi');
    await page.goto('/');
    return (await request).headers()['x-kestro-temp-db'];
  };
  expect(await database()).toBeUndefined();
  const data = app_data(server.url, 'Shelf');
  // This id makes the sample a test app. The data stay in place for both starts below, so a
  // difference between the two names comes from the start itself.
  data.appjson._id = platform_apps.run_mode_tests;
  await host_gives(page, { originallyBundledAppData: data });
  const first = await database();
  expect(first).toMatch(/\d+$/);
  expect(await database()).not.toBe(first);
});

test.describe('a link for a new password', () => {
  const link = 'example://reset_pw?reset=T0K3N&email=a%40b.c&viewId=home';

  async function open_with(page: Page, base_url: string, getInitialURL: string): Promise<void> {
    const settings = { built_in_mobile_views: { reset_password: 'add_book' } };
    const originallyBundledAppData = app_data(base_url, 'Shelf', { settings });
    await host_gives(page, { originallyBundledAppData });
    // An init script runs before the page's own scripts. getInitialURL arrives as source text and
    // is pasted in as code, so a caller can hand over a function that answers with a link, with
    // null or by throwing. The listener is kept as open_link, for sending a link later.
    await page.addInitScript(`device_answers = {
      getInitialURL: ${getInitialURL},
      onURL(listener) { globalThis.open_link = listener; return () => {}; },
    }`);
    await page.goto('/');
  }

  test('opens the view for it, and keeps the token', async ({ page, server }) => {
    await open_with(page, server.url, `async () => '${link}'`);
    await see_view(page, 'Add a book');
    expect(await page.evaluate('Lib().native_bridge.mobilePasswordResetToken')).toBe('T0K3N');
  });

  test('does so too while the app runs; other links change nothing', async ({ page, server }) => {
    await open_with(page, server.url, 'async () => null');
    await see_view(page, 'Shelf');
    // The view has to stay although this link has a reset value too: that value alone is not
    // enough.
    await page.evaluate('open_link("example://elsewhere?reset=no")');
    await see_view(page, 'Shelf');
    await page.evaluate(`open_link('${link}')`);
    await see_view(page, 'Add a book');
  });

  test('that can not be read does not keep the app from opening', async ({ page, server }) => {
    await open_with(page, server.url, 'async () => { throw new Error("No links today") }');
    await see_view(page, 'Shelf');
  });
});
