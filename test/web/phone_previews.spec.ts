/*
 * Checks in a real browser how elements made for phones are drawn while the address says
 * mode=edit. Two of the tests pick one element type of the 'elements' app through the `view`
 * parameter, by way of small_view. The sheet test builds a view of its own instead, opens it with
 * open_page, and then shows and hides the sheet by calling into the page.
 */
import type { Page } from '@playwright/test';
import { expect, test } from '../fixtures.ts';
import { element, open_page, view, web_address, web_page } from '../views.ts';

const small_view = (page: Page, address: string, type: string, mode = 'edit') =>
  page.goto(`${address}/?mode=${mode}&view=${type}`);

const height = (page: Page, id: string) =>
  page.locator(`[data-element=${id}]`).evaluate((node) => node.getBoundingClientRect().height);

test('the editor shows the lists of a phone with what they repeat', async ({ page, server }) => {
  const address = web_address(server, 'elements');
  await page.setViewportSize({ width: 390, height: 800 });
  await small_view(page, address, 'VerticalList');
  const item = page.locator('#vertical_item');
  await expect(item).toContainText('title');
  await expect(page.locator('.VerticalListItem')).toHaveCount(3);
  await expect(item.locator('button')).toHaveCount(0);
  // Only the first match on each side is read, and allTextContents keeps document order, so
  // 'Later' has to stand before 'Begin'.
  const beside = async (side: string) =>
    page.locator(`.swiped-${side}`).first().locator('button').allTextContents();
  expect([await beside('leading'), await beside('trailing')]).toEqual([
    ['Read'],
    ['Later', 'Begin'],
  ]);

  await small_view(page, address, 'ShortList');
  await expect(page.locator('.ShortListItem')).toHaveCount(3);
  const tops = await page
    .locator('.ShortListItem')
    .evaluateAll((cells) => cells.map((cell) => Math.round(cell.getBoundingClientRect().x)));
  // The values are left edges, rounded to whole pixels. Equal ones for the first and third cells
  // mean that the third starts in the same column as the first.
  expect(tops[0]).toBe(tops[2]);

  await small_view(page, address, 'TabBar');
  await expect(page.locator('#tab_bar button')).toHaveText(['First', 'Second']);
  await expect(page.locator('#tab_bar')).toHaveCSS('padding-bottom', '34px');
});

test('a sheet stands at its first height, over what it covers, once the author wants to see it', async ({
  page,
  server,
}) => {
  const sheet = element('Sheet', 'sheet', { padding_top: 12, default_snap_layout: 'medium' });
  const views = [view('home', {}, { elements: [sheet] })];
  const pages = [web_page('index')];
  await page.setViewportSize({ width: 390, height: 800 });
  await open_page(page, server, { views, pages }, 'index?mode=edit&view=home');
  const backdrop = page.locator('.sheet-backdrop');
  await expect(backdrop).toBeHidden();
  await expect(page.locator('#sheet')).toBeHidden();
  // The string is evaluated in the page, because Lib and appquery are globals there. Until this
  // call both the sheet and its backdrop have to stay hidden.
  await page.evaluate("Lib().design_tab.get_instance(appquery.element('sheet')).do_show()");
  await expect(backdrop).toBeVisible();
  await expect(page.locator('#sheet .drag-handle')).toBeVisible();
  await expect(page.locator('#sheet .sheet')).toHaveCSS('padding-top', '12px');
  // The 320 px go with the 'medium' layout in a window 800 px high, so changing either may need
  // another number here.
  expect(await height(page, 'sheet')).toBe(320);
  await page.evaluate("Lib().design_tab.get_instance(appquery.element('sheet')).do_hide()");
  await expect(backdrop).toBeHidden();
});

test('a web view shows the page that it names', async ({ page, server }) => {
  const address = web_address(server, 'elements');
  await small_view(page, address, 'WebView');
  await expect(page.locator('.page-of-web-view').first()).toHaveText('index');
});
