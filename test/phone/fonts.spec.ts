/*
 * Starts the app twice with the same font address, answered the first time and aborted the second,
 * and asks the browser which fonts are loaded. The font of the second start must therefore come
 * from what the first one kept. Missing never counts as loaded, and the view shows all the same.
 */
import { globSync, readFileSync } from 'node:fs';
import { expect, see_view, test } from '../fixtures.ts';
import { app_data, host_gives } from '../start.ts';

/** Any font will do, and the browser tool brings one. */
const [font = ''] = globSync('node_modules/playwright-core/lib/**/*.ttf');

test('the fonts of the app are downloaded once, and there without a network', async ({
  page,
  server,
}) => {
  // The browser asks for the space in the file name as %20, so the pattern has to spell it that
  // way.
  const address = '**/brand%20font.ttf';
  const loaded = () =>
    page.evaluate(() =>
      [...(document.fonts as unknown as Iterable<{ family: string; status: string }>)]
        .filter(({ status }) => status === 'loaded')
        .map(({ family }) => family.replaceAll('"', '')),
    );
  await host_gives(page, {
    originallyBundledAppData: app_data(server.url, 'Shelf', {
      app_fonts: {
        'Brand Font:500': `${server.url}/brand font.ttf`,
        Missing: `${server.url}/missing.ttf`,
      },
    }),
  });

  await page.route(address, (route) => route.fulfill({ body: readFileSync(font) }));
  await page.goto('/');
  await see_view(page, 'Shelf');
  expect(await loaded()).toEqual(['Brand Font:500']);

  await page.unroute(address);
  await page.route(address, (route) => route.abort());
  await page.reload();
  await see_view(page, 'Shelf');
  expect(await loaded()).toEqual(['Brand Font:500']);
});
