import type { Page } from '@playwright/test';
import type { Definition } from '../../example/app/ship.ts';
import { ship } from '../../example/app/ship.ts';
import { by_id, on_tap, text, value } from '../../example/app/stored_forms.ts';
import { translation_data } from '../../example/app/texts.ts';
import { expect, test } from '../fixtures.ts';
import { read } from '../page_data.ts';
import { host_gives } from '../start.ts';
import { element, view } from '../views.ts';

test.use({ https: true });

const typed = value('GetElement', { element_id: 'note' }, { name: 'get_data' });

/** A notebook, whose every version says its number, and writes it beside each note. */
function notebook(last_change: number): Definition {
  const note = { 0: { key: 'text_text', value: text(typed, ` by ${last_change}`) } };
  const elements = [
    element('Text', 'number', { text: `Version ${last_change}`, order: 1 }),
    element('Input', 'note', { placeholder: 'Your note', order: 2 }),
    element('Button', 'Save', { text: 'Save', order: 3 }),
  ];
  const save = on_tap(
    'Save',
    ['NewThing', { thing_type: 'custom.note', initial_values: note }],
    ['ResetInputs', { unused: typed }],
  );
  const notes = view('notes', { view_type: 'scrollable' }, { elements, workflows: [save] });
  const client_safe = {
    kestro_version: 30,
    app_language: 'en_us',
    initial_mobile_view: 'notes',
    project: { mobile_app_editor: true, web_app_editor: false },
  };
  return {
    _id: 'example',
    app_version: 'live',
    last_change,
    settings: { client_safe },
    mobile_views: by_id(notes) as never,
    user_types: { note: { fields: { text_text: { display: 'text', value: 'text' } } } },
  };
}

const see_version = (page: Page, number: number) =>
  expect(page.getByText(`Version ${number}`)).toBeVisible();

test('a new version of the app comes by itself, but never takes away what somebody types', async ({
  page,
  server,
  baseURL,
}) => {
  server.serve(notebook(1));
  await host_gives(page, {
    originallyBundledAppData: { ...ship(notebook(1)), base_url: String(baseURL), translation_data },
    originallyBundledMetadata: { timestamp: Date.now() },
    runtimeVersion: '7',
  });
  const told = page
    .waitForEvent('websocket')
    .then((socket) =>
      socket.waitForEvent('framereceived', ({ payload }) =>
        String(payload).includes('last-change'),
      ),
    );
  await page.goto('/index.html');
  await see_version(page, 1);
  await told;
  server.serve(notebook(2));
  await see_version(page, 2);

  const field = page.getByPlaceholder('Your note');
  await field.fill('Half a');
  server.serve(notebook(3));
  await page.waitForResponse(/user-assets/);
  server.serve(notebook(4));
  await page.waitForResponse(/user-assets/);
  await page.waitForTimeout(2000);
  await see_version(page, 2);
  await field.pressSequentially(' sentence');
  await expect(field).toHaveValue('Half a sentence');
  await page.getByText('Save').click();
  await see_version(page, 4);
  // The server's share was that of the version on the phone.
  const notes = `db.find('custom.note').all().map((note) => note.child('text_text').get())`;
  await expect.poll(() => read(page, notes)).toEqual(['Half a sentence by 2']);
});
