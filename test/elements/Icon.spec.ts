/*
 * Reads the drawn paths, the colour and the inline transform of icons on the example page.
 */
import { expect, test } from '../fixtures.ts';

test('icons come from the file of their variant, in their colour, and turn', async ({ page }) => {
  await page.goto('/elements/Icon');
  const icon = (name: string) => page.getByTestId(`icon_${name}`);
  const drawn = (name: string) => icon(name).locator('path').getAttribute('d');
  await expect(icon('filled').locator('path')).toHaveCSS('fill', 'rgb(229, 67, 46)');
  expect(await drawn('filled')).not.toBe(await drawn('outlined'));

  // The angle itself doesn't matter: a transform that differs from an earlier one shows that the
  // icon turns.
  const angle = () => icon('spinning').evaluate((view) => view.style.transform);
  const before = await angle();
  await expect.poll(angle).not.toBe(before);
});
