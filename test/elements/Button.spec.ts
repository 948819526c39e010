/*
 * Opens the example page of buttons and checks where their icons and labels stand, by comparing
 * boxes, and how their colour answers the mouse.
 */
import { expect, test } from '../fixtures.ts';

test('buttons show their label, their icon or both, in the order of their placement', async ({
  page,
}) => {
  await page.goto('/elements/Button');
  const buttons = page.getByRole('button');
  const icons = (name: string) => buttons.filter({ hasText: name }).locator('svg path');
  await expect(icons('Icon on the left')).toBeVisible();
  await expect(icons('Label')).toHaveCount(0);
  // The pattern matches a button without a single character, so this is the one that has just an
  // icon.
  await expect(buttons.filter({ hasNotText: /./ }).locator('svg path')).toBeVisible();

  // Height is compared first, and `right` is what remains. An icon that ends at 40 over a label
  // that begins at 44 is `above`, whatever their x.
  const place = async (name: string) => {
    const icon = await icons(name).boundingBox();
    const label = await page.getByText(name, { exact: true }).boundingBox();
    if (!icon || !label) throw new Error(`${name} is not all there`);
    if (icon.y + icon.height < label.y) return 'above';
    return icon.x + icon.width < label.x ? 'left' : 'right';
  };
  expect([
    await place('Icon on the left'),
    await place('Icon on the right'),
    await place('Icon above'),
  ]).toEqual(['left', 'right', 'above']);
});

test('a button feels the finger', async ({ page }) => {
  await page.goto('/elements/Button');
  const button = page.getByRole('button', { name: 'Feels the finger' });
  await button.hover();
  await page.mouse.down();
  await expect(page.getByRole('button', { name: 'Pressed' })).toHaveCSS(
    'background-color',
    'rgb(40, 80, 106)',
  );
  // Also of one that slides off it.
  await page.mouse.move(5, 5, { steps: 5 });
  // The mouse button is still down here, so the colour must go back because of the move and not of
  // the release.
  await expect(button).toHaveCSS('background-color', 'rgb(127, 149, 235)');
  await page.mouse.up();
});
