import { expect, see_view, test } from '../fixtures.ts';

test('tabs open their views, show which is open, and make way for views without them', async ({
  page,
}) => {
  await page.goto('/elements/TabBar');
  const bar = page.getByRole('tablist');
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
  await expect(bar).not.toBeInViewport();
  await page.evaluate("Lib().native_bridge.currentView.message('go_back')");
  await see_view(page, 'TabBar');
  await expect(bar).toBeInViewport({ ratio: 1 });
});
