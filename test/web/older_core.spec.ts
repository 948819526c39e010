import { expect, test } from '../fixtures.ts';
import { web_address } from '../views.ts';

const changes = { title_text: 'Clarissa', author_text: 'Samuel Richardson' };

test('on the older reactive core a web page shows the same, and follows data and window alike', async ({
  page,
  server,
}) => {
  const pages = [];
  for (const is_newer of [true, false]) {
    const id = `17000000000${is_newer ? 8 : 9}0x000000000000000001`;
    const request = page.waitForRequest(/elasticsearch/);
    await page.setViewportSize({ width: 1000, height: 700 });
    await page.goto(`${web_address(server)}/?newautorun=${is_newer}`);
    expect((await request).headers()['x-kestro-newautorun']).toBe(String(is_newer));
    await expect(page.getByText('The Moonstone')).toBeVisible();
    await expect(page.getByText('5 books').first()).toBeVisible();
    const before = await page.locator('body').innerText();

    server.write([{ id, type: 'custom.book', changes }]);
    await expect(page.getByText('Clarissa')).toBeVisible();
    server.write([{ id, type: 'custom.book', changes: null }]);
    await expect(page.getByText('Clarissa')).toHaveCount(0);
    await page.setViewportSize({ width: 390, height: 700 });
    await expect(page.getByText('On a phone')).toBeVisible();
    pages.push([before, await page.locator('body').innerText()]);
  }
  expect(pages[1]).toEqual(pages[0]);
});
