import { expect, test } from '../fixtures.ts';

test('a picture is as high as its proportions or those of its element ask', async ({ page }) => {
  await page.goto('/elements/Image');
  const size = async (name: string) => {
    const box = await page.getByTestId(`image_${name}`).boundingBox();
    return box && [Math.round(box.width), Math.round(box.height)];
  };
  await expect.poll(() => size('whole')).toEqual([350, 175]);
  expect(await size('contained')).toEqual([100, 100]);
  await expect(page.getByRole('img', { name: 'The sun over hills' }).first()).toBeVisible();
});
