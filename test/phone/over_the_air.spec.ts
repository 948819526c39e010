/*
 * Checks which app data the page opens with after newer data has been published. In the first test
 * `publish` puts data on the server and starts the app, which still shows the old view while it
 * stores the new; the next start shows whether the new data is used or given up. The second test
 * gives the app another name, with which the newest data has to be seen at the same start, unless
 * the server fails.
 */
import type { Page } from '@playwright/test';
import type { AppData } from '../../src/mobile/App.tsx';
import { expect, see_view, test } from '../fixtures.ts';
import { app_data, host_gives } from '../start.ts';

test.use({ https: true });

const runtimeVersion = '7';

/** Opens the app anew, and waits until it has heard of the newest data. */
async function start(page: Page, first_view: string): Promise<void> {
  // Listens before the page is opened, as the answer may come before the view is seen and would
  // then be missed.
  const news = page.waitForResponse(/app-metadata/);
  await page.goto('/index.html');
  await see_view(page, first_view);
  await news;
}

const stored_timestamp = (page: Page) =>
  page.evaluate(async () => {
    // The app's files are kept in the browser's cache storage. Without the file this gives
    // undefined, so polling goes on until it is written.
    const files = await caches.open('document-directory');
    const metadata = await files.match('/assetMetadata.txt');
    return (await metadata?.json())?.timestamp;
  });

test('newer app data is seen at the next start, and broken data never stays', async ({
  page,
  request,
  server,
  baseURL,
}) => {
  await host_gives(page, {
    originallyBundledAppData: app_data(baseURL, 'Shipped'),
    originallyBundledMetadata: { timestamp: 100 },
    runtimeVersion,
  });
  let timestamp = 100;
  /** The app that is opened next shows what it has, and fetches this meanwhile. */
  const publish = async (jsonAsset: AppData, first_view: string) => {
    // Each publication has to be newer than the last, broken ones too: 200 is 'Newer', 300 to 500
    // are broken, and 600 is 'Repaired'.
    timestamp += 100;
    const data = { runtimeVersion, jsonAsset, jsonMetadata: { timestamp } };
    await request.post(`${server.url}/publish`, { data });
    await start(page, first_view);
    // The next start can only use what has been stored completely, so a test must not go on
    // before.
    await expect.poll(() => stored_timestamp(page)).toBe(timestamp);
  };

  await publish(app_data(baseURL, 'Newer'), 'Shipped');
  await start(page, 'Newer');

  const optional_code = 'throw new Error("Broken package")';
  await publish(app_data(baseURL, 'Broken', { optional_code }), 'Newer');
  await start(page, 'Newer');
  // Started twice, to see that the broken data does not come back after it has been given up once.
  await start(page, 'Newer');

  // This one can be applied, but has no view to open on.
  const settings = { initial_mobile_view: '' };
  await publish(app_data(baseURL, 'Broken', { settings }), 'Newer');
  await start(page, 'Newer');

  // And this one fails while its view is drawn.
  const no_layout = 'ResizeObserver = class { observe() { throw new Error("No layout"); } }';
  await publish(app_data(baseURL, 'Broken', { optional_code: no_layout }), 'Newer');
  await start(page, 'Newer');

  await publish(app_data(baseURL, 'Repaired'), 'Newer');
  // Without a network the view can only come from what is stored. `start` would wait in vain here
  // for an answer about the metadata.
  await page.route(/\/(api|user|bug)\//, (route) => route.abort('internetdisconnected'));
  await page.goto('/index.html');
  await see_view(page, 'Repaired');
});

test('one app is shown with its newest data at once, or with what there is', async ({
  page,
  request,
  server,
  baseURL,
}) => {
  const named = (view: string): AppData => {
    const data = app_data(baseURL, view);
    // Copies the two levels that it changes, and leaves what `app_data` gave as it was.
    return { ...data, appjson: { ...data.appjson, appname: 'quentar' } };
  };
  await host_gives(page, {
    originallyBundledAppData: named('Shipped'),
    originallyBundledMetadata: { timestamp: 100 },
    runtimeVersion,
  });
  await start(page, 'Shipped');

  const jsonMetadata = { timestamp: 200 };
  const data = { runtimeVersion, jsonAsset: named('Newer'), jsonMetadata };
  await request.post(`${server.url}/publish`, { data });
  // An answer with status 500 is still a response, so `start` does not hang. First the metadata
  // fails, then the assets, and the third start gets both.
  server.misbehave({ path: '/api/1.1/mobile/app-metadata', status: 500 });
  await start(page, 'Shipped');
  server.misbehave({ path: '/api/1.1/mobile/user-assets', status: 500 });
  await start(page, 'Shipped');
  await start(page, 'Newer');
});
