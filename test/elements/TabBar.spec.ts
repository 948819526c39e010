/*
 * Checks which view and tab are open after taps and messages, and whether the bar is there. The
 * later tests build apps whose settings name a global bar by its id, and turn the phone by
 * swapping the width and height of the window. They compare places on the screen, since what
 * floats must move together with the bar.
 */
import { expect, see_view, test } from '../fixtures.ts';
import { element, open_app, view } from '../views.ts';

test('tabs open their views, show which is open, and make way for views without them', async ({
  page,
}) => {
  await page.goto('/elements/TabBar');
  const bar = page.getByRole('tablist');
  // Looked up anew at each use, so it follows the selection, and the text check fails if two tabs
  // are selected.
  const open_tab = page.getByRole('tab', { selected: true });
  await expect(open_tab).toHaveText('First');
  await expect(page.getByText('First')).toHaveCSS('color', 'rgb(106, 44, 85)');

  await page.getByRole('tab', { name: 'Second' }).click();
  await see_view(page, 'other_tab');
  await expect(open_tab).toHaveText('Second');

  await page.getByRole('tab', { name: 'First' }).click();
  await see_view(page, 'TabBar');
  await page.getByText('To a view without tabs').click();
  await see_view(page, 'Button');
  await expect(bar).toBeHidden();
  await page.evaluate("Lib().native_bridge.currentView.message('go_back')");
  await see_view(page, 'TabBar');
  await expect(bar).toBeInViewport({ ratio: 1 });
});

test('what floats at the bottom stays above the tabs when the phone is turned, and when it tells its margins', async ({
  page,
  server,
}) => {
  const tabs = [element('TabItem', 'tab', { target_view: 'shelf' })];
  const at_the_bottom = { floating_reference: 'bottom', fit_height: true, min_height_css: '0px' };
  const floating = element(
    'FloatingGroup',
    'floating',
    { container_layout: 'column', ...at_the_bottom },
    { elements: [element('Text', 'text', { text: 'Floats' })] },
  );
  await open_app(page, server, {
    views: [view('shelf', {}, { elements: [floating] })],
    settings: { global_tab_bar: 'bar' },
    global_elements: [element('TabBar', 'bar', {}, { elements: tabs })],
  });
  // The gap from the lower edge of the text to the upper edge of the bar: with a text at 700 that
  // is 80 high and a bar at 780 it is 0. It is null while either has no box.
  const room_between = async () => {
    const above = await page.getByText('Floats').boundingBox();
    const below = await page.getByRole('tablist').boundingBox();
    return above && below && below.y - above.y - above.height;
  };
  await expect.poll(room_between).toBe(0);
  const top = async () => (await page.getByRole('tablist').boundingBox())?.y;
  const upright = await top();
  await page.setViewportSize({ width: 844, height: 390 });
  // Waits until the bar has moved, because the gap of 0 from before the turn would otherwise
  // satisfy the next check too early.
  await expect.poll(top).not.toBe(upright);
  await expect.poll(room_between).toBe(0);

  const turned = await top();
  const browser = await page.context().newCDPSession(page);
  // Sets the margin that a phone keeps free at its bottom, through the browser's debugging
  // protocol, which Playwright offers for Chromium alone. The bar must rise by the same 34.
  await browser.send('Emulation.setSafeAreaInsetsOverride', { insets: { bottom: 34 } });
  await expect.poll(top).toBe((turned ?? 0) - 34);
  await expect.poll(room_between).toBe(0);
});

test('an app that opens without its tabs keeps them, once they are there, when the phone is turned', async ({
  page,
  server,
}) => {
  const tabs = [element('TabItem', 'tab', { target_view: 'shelf' })];
  // The app opens with `plain`, for which there is no tab.
  await open_app(page, server, {
    views: [view('plain'), view('shelf')],
    settings: { global_tab_bar: 'bar' },
    global_elements: [element('TabBar', 'bar', {}, { elements: tabs })],
  });
  await see_view(page, 'plain');
  const bar = page.getByRole('tablist');
  await expect(bar).toBeHidden();
  await page.evaluate("Lib().native_bridge.currentView.message('push_page', 'shelf')");
  await expect(bar).toBeInViewport({ ratio: 1 });
  await page.setViewportSize({ width: 844, height: 390 });
  // The bar is in sight already, so the check below would pass at once. The pause gives it time to
  // vanish wrongly.
  await page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 300)));
  await expect(bar).toBeInViewport({ ratio: 1 });
});
