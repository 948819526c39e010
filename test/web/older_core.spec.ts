/*
 * Runs the app with the newer reactive core switched off by the newautorun parameter and checks
 * that it behaves as expected. The first test goes through the same steps on both cores and
 * compares the texts they leave; the second opens an older page on the older core alone and
 * measures whether the page comes to rest.
 */
import { flowing } from '../../example/app/older_layout.ts';
import { value } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { drawn, older_page } from '../older_pages.ts';
import { open_page, web_address } from '../views.ts';

const changes = { title_text: 'Clarissa', author_text: 'Samuel Richardson' };

test('on the older reactive core a web page shows the same, and follows data and window alike', async ({
  page,
  server,
}) => {
  const pages = [];
  // The newer core goes first and gives the texts to compare with. Each round uses its own id for
  // the book and sets the wide window again, because the round before ended at 390 pixels.
  for (const is_newer of [true, false]) {
    const id = `17000000000${is_newer ? 8 : 9}0x000000000000000001`;
    await page.setViewportSize({ width: 1000, height: 700 });
    // The page before may still ask for something.
    await page.goto('about:blank');
    const request = page.waitForRequest(/elasticsearch/);
    await page.goto(`${web_address(server)}/?newautorun=${is_newer}`);
    expect((await request).headers()['x-kestro-newautorun']).toBe(String(is_newer));
    await expect(page.getByText('The Moonstone')).toBeVisible();
    await expect(page.getByText('5 books').first()).toBeVisible();
    const before = await page.locator('body').innerText();

    server.write([{ id, type: 'custom.book', changes }]);
    await expect(page.getByText('Clarissa')).toBeVisible();
    // Writing null takes the book away again, so the second round starts from the same data as the
    // first.
    server.write([{ id, type: 'custom.book', changes: null }]);
    await expect(page.getByText('Clarissa')).toHaveCount(0);
    await page.setViewportSize({ width: 390, height: 700 });
    await expect(page.getByText('On a phone')).toBeVisible();
    pages.push([before, await page.locator('body').innerText()]);
  }
  expect(pages[1]).toEqual(pages[0]);
});

test('on the older reactive core an older page with a picture of the app is drawn, and then rests', async ({
  page,
  server,
}) => {
  // Both the image and the picture input take their source from the address, so it is encoded
  // below to pass as a single parameter.
  const src = value('GetParamFromUrl', { parameter_name: 'picture' });
  const elements = {
    title: drawn('Text', [20, 20, 300, 30], { text: 'A title' }),
    cover: drawn('Image', [20, 60, 100, 80], { src, stretch_or_rescale: 'rescale' }),
    own: drawn('PictureInput', [20, 160, 100, 80], { src }),
  };
  const data = flowing(390, elements, [[Object.keys(elements)]]);
  const picture = encodeURIComponent(`${server.url}/covers/mystery/tea/Ann.svg`);
  const index = older_page({}, elements, data);
  await open_page(page, server, { pages: [index] }, `index?newautorun=false&picture=${picture}`);
  await expect(page.getByText('A title')).toBeVisible();
  await expect(page.locator('.Image img')).toHaveAttribute('src', /tea/);
  // Milliseconds until the page has time: one that draws without end has none.
  const wait = await page.evaluate(async () => {
    const start = performance.now();
    // An idle page needs little more than 20 times 10 ms. Drawing without pause would hold up the
    // timers, so the generous 5000 still tells the two apart.
    for (let turn = 0; turn < 20; turn++) await new Promise((resolve) => setTimeout(resolve, 10));
    return performance.now() - start;
  });
  expect(wait).toBeLessThan(5000);
});
