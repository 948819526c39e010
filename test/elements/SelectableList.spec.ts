/*
 * Makes choices in the sheet of the example page and reads them from the state of the list's
 * instance.
 */
import { expect, test } from '../fixtures.ts';

test('a choice is made in a sheet that is as high as its list, and stays when the sheet closes', async ({
  page,
}) => {
  await page.goto('/elements/SelectableList');
  await page.getByText('Choose').click();
  const [poems, essays] = [page.getByText('Poems'), page.getByText('Essays')];
  await expect(essays).toBeInViewport({ ratio: 1 });
  const selected = () =>
    page.evaluate("Lib().native_bridge.currentView.find_instance_by_id('choices').state('value')");
  await poems.click();
  await expect.poll(selected).toEqual([2]);
  await essays.click();
  // The second choice replaces the first, so the value is `[4]` and not `[2, 4]`.
  await expect.poll(selected).toEqual([4]);
  // A click high in the window, beside the sheet, closes it.
  await page.mouse.click(200, 100);
  await expect(essays).toHaveCount(0);
  await page.getByText('Choose').click();
  await expect(essays).toBeInViewport({ ratio: 1 });
  expect(await selected()).toEqual([4]);
});
