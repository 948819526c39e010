/*
 * Checks in a browser that a workflow takes effect once even when its request has to be sent
 * twice. The app has one view, which counts the shelves and has a button that makes one. Two pages
 * of the same browser context have it open, so the second shows what the server has stored and not
 * just what the first page expects.
 */
import { text, value } from '../example/app/stored_forms.ts';
import { expect, test } from './fixtures.ts';
import { element, open_app, view } from './views.ts';

const books = value('Search', { type_to_find: 'custom.shelf' }, { name: 'count' });
const form = view(
  'form',
  {},
  {
    elements: [
      element('Text', 'count', { text: text('Books: ', books), order: 1 }),
      element('Button', 'add', { text: 'Add', order: 2 }),
    ],
    workflows: [
      {
        ...{ id: 'add_pressed', type: 'ButtonClicked', properties: { element_id: 'add' } },
        actions: {
          0: { id: 'made', type: 'NewThing', properties: { thing_type: 'custom.shelf' } },
        },
      },
    ],
  },
);
const app = { views: [form], user_types: { shelf: { fields: {} } } };

test('what a press has made is stored once, though the connection breaks before the reply', async ({
  page,
  context,
  server,
}) => {
  const requests: (string | null)[] = [];
  page.on('request', (request) => {
    if (request.url().endsWith('/workflow/start')) requests.push(request.postData());
  });
  await open_app(page, server, app);
  const other = await context.newPage();
  await open_app(other, server, app);
  await expect(other.getByText('Books: 0')).toBeVisible();

  server.misbehave({ path: '/workflow/start', cut: true });
  await page.getByText('Add', { exact: true }).click();
  await expect(page.getByText('Books: 1')).toBeVisible();
  await expect.poll(() => requests).toHaveLength(2);
  // The same body is sent again, and still the count ends at 1 and not at 2.
  expect(requests[0]).toBe(requests[1]);
  await expect(other.getByText('Books: 1')).toBeVisible();
  await other.reload();
  await expect(other.getByText('Books: 1')).toBeVisible();
});
