/*
 * Follows one workflow each way between two views and checks that saving asks the server to start
 * exactly one call, that of the pressed item.
 */
import { expect, see_view, test } from './fixtures.ts';

test('a press opens the view that its workflow names, and a press there goes back', async ({
  page,
}) => {
  await page.goto('/');
  await see_view(page, 'Home');
  await page.getByText('Add a book').click();
  await see_view(page, 'Add a book');
  const started = page.waitForRequest('**/workflow/start');
  await page.getByText('Save').click();
  expect((await started).postDataJSON().calls).toMatchObject([{ item_id: 'book_save_pressed' }]);
  await see_view(page, 'Home');
});
