/*
 * Measures pictures on the example page, and then follows one whose address is made from what is
 * typed in an input. The second test answers the requests for the pictures itself, so that it
 * decides when the next one comes.
 */
import { text, value } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { element, open_app, view } from '../views.ts';

test('a picture is as high as its proportions or those of its element ask', async ({ page }) => {
  await page.goto('/elements/Image');
  const size = async (name: string) => {
    const box = await page.getByTestId(`image_${name}`).boundingBox();
    return box && [Math.round(box.width), Math.round(box.height)];
  };
  // At 350 wide, a height of 175 means proportions of two to one.
  await expect.poll(() => size('whole')).toEqual([350, 175]);
  expect(await size('contained')).toEqual([100, 100]);
  await expect(page.getByRole('img', { name: 'The sun over hills' }).first()).toBeVisible();
});

test('a picture of something else goes before the next one has come', async ({ page, server }) => {
  const picture = {
    contentType: 'image/svg+xml',
    body: '<svg xmlns="http://www.w3.org/2000/svg" width="200" height="100"/>',
  };
  // Holds back the answer for `two.svg` until the test resolves it.
  const late = Promise.withResolvers<void>();
  await page.route('**/one.svg', (route) => route.fulfill(picture));
  await page.route('**/two.svg', async (route) => {
    await late.promise;
    await route.fulfill(picture);
  });
  const name = value('GetElement', { element_id: 'name' }, { name: 'get_data' });
  const size = { single_height: true, min_height_css: '50px' };
  const elements = [
    element('Input', 'name', { order: 0, content: 'one', ...size }),
    element('Image', 'image', {
      order: 1,
      src: text(`${server.url}/`, name, '.svg'),
      ...size,
    }),
  ];
  await open_app(page, server, { views: [view('home', {}, { elements })] });
  const shown = page.getByTestId(/image/).locator('img');
  await expect(shown).toHaveAttribute('src', /one/);
  await page.getByRole('textbox').fill('two');
  await page.getByRole('textbox').press('Enter');
  // The old picture must be gone while the new one is still held back. Resolving earlier would let
  // a mere exchange of the two pass as well.
  await expect(shown.and(page.locator('[src*="one"]'))).toHaveCount(0);
  late.resolve();
  await expect(shown).toHaveAttribute('src', /two/);
});
