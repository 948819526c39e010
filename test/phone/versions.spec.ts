/*
 * Checks when a phone or browser takes up a newly published version of the app, and when it has to
 * wait. `notebook` builds versions that differ only in the number they show and write, so the
 * screen tells which one runs and a saved note tells which one wrote it. Tests for the phone give
 * the page a bundled version first and then publish others through the server; the last group
 * opens the app in a browser without HTTPS, where nothing is bundled.
 */
import type { Page } from '@playwright/test';
import type { Definition } from '../../example/app/ship.ts';
import { ship } from '../../example/app/ship.ts';
import {
  by_id,
  on_tap,
  open_view,
  set_states,
  text,
  value,
} from '../../example/app/stored_forms.ts';
import { translation_data } from '../../example/app/texts.ts';
import { type RunningServer, startServer } from '../../example/server/server.ts';
import { expect, see_view, seen, test } from '../fixtures.ts';
import { read } from '../page_data.ts';
import { host_gives } from '../start.ts';
import { element, view } from '../views.ts';

test.use({ https: true });

/**
 * Reads what stands in the input when the workflow runs, not when the notebook is built.
 */
const typed = value('GetElement', { element_id: 'note' }, { name: 'get_data' });

/** A notebook, whose every version says its number, and writes it beside each note. */
function notebook(version: number): Definition {
  const note = { 0: { key: 'text_text', value: text(typed, ` by ${version}`) } };
  const elements = [
    element('Text', 'number', { text: `Version ${version}`, order: 1 }),
    element('Input', 'note', { placeholder: 'Your note', order: 2 }),
    ...['Save', 'Fill', 'Empty', 'Pay'].map((label, at) =>
      element('Button', label, { text: label, order: 3 + at }),
    ),
  ];
  // The note is made before the input is emptied: the other way round there would be no text left
  // to save.
  const save = on_tap(
    'Save',
    ['NewThing', { thing_type: 'custom.note', initial_values: note }],
    ['ResetInputs', { unused: typed }],
  );
  // "Fill" and "Empty" set and clear a state of the view, and "Pay" opens another view: two ways
  // of being in the middle of something.
  const workflows = [
    save,
    on_tap('Fill', set_states('notes', { basket_: 'Bread' })),
    on_tap('Empty', set_states('notes', { basket_: null })),
    on_tap('Pay', open_view('pay')),
  ];
  const custom_states = { basket_: { display: 'basket', value: 'text' } };
  const notes = view('notes', { view_type: 'scrollable' }, { elements, workflows, custom_states });
  const back = { elements: [element('Button', 'Back', { text: 'Back' })] };
  const pay = view('pay', {}, { ...back, workflows: [on_tap('Back', ['GoPrevious'])] });
  const client_safe = {
    kestro_version: 30,
    app_language: 'en_us',
    initial_mobile_view: 'notes',
    project: { mobile_app_editor: true, web_app_editor: false },
  };
  return {
    _id: 'example',
    app_version: 'live',
    settings: { client_safe },
    mobile_views: by_id(notes, pay) as never,
    user_types: { note: { fields: { text_text: { display: 'text', value: 'text' } } } },
  };
}

const see_version = (page: Page, number: number) =>
  expect(page.getByText(`Version ${number}`)).toBeVisible();

/** Opens the first version, and waits until the phone will hear of the next. */
async function open_notebook(page: Page, server: RunningServer, base_url = ''): Promise<void> {
  // Server and bundle begin with the same version, so nothing newer is there until a test
  // publishes it.
  server.serve(notebook(1));
  await host_gives(page, {
    originallyBundledAppData: { ...ship(notebook(1)), base_url, translation_data },
    originallyBundledMetadata: { timestamp: Date.now() },
    runtimeVersion: '7',
  });
  // Listening begins before the page opens, because the socket is made while it loads. A version
  // published before this message arrives might go unnoticed by the phone.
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
}

test('a new version of the app comes by itself, but never takes away what somebody types', async ({
  page,
  server,
  baseURL,
}) => {
  await open_notebook(page, server, baseURL);
  server.serve(notebook(2));
  await see_version(page, 2);

  const field = page.getByPlaceholder('Your note');
  await field.fill('Half a');
  server.serve(notebook(3));
  await page.waitForResponse(/user-assets/);
  server.serve(notebook(4));
  await page.waitForResponse(/user-assets/);
  // That nothing happens can't be waited for, so the new versions get two seconds in which they
  // could wrongly appear.
  await page.waitForTimeout(2000);
  await see_version(page, 2);
  // This types on after what is there, where `fill` would replace it. Had the app started anew in
  // between, "Half a" would be missing.
  await field.pressSequentially(' sentence');
  await expect(field).toHaveValue('Half a sentence');
  await page.getByText('Save').click();
  // Saving empties the field and so lets the update through. It goes straight from 2 to 4, the
  // latest.
  await see_version(page, 4);
  // The server's share was that of the version on the phone.
  const notes = `db.find('custom.note').all().map((note) => note.child('text_text').get())`;
  await expect.poll(() => read(page, notes)).toEqual(['Half a sentence by 2']);
});

test('a new version waits for who is in the middle of something', async ({
  page,
  server,
  baseURL,
}) => {
  const tap = (label: string) => seen(page, label).click();
  /** As long as a phone takes that has nothing to wait for. */
  const has_come = async (version: number) => {
    server.serve(notebook(version));
    await page.waitForResponse(/user-assets/);
    await page.waitForTimeout(3000);
  };
  await open_notebook(page, server, baseURL);
  await tap('Pay');
  await see_view(page, 'pay');
  await has_come(2);
  await see_view(page, 'pay');
  await tap('Back');
  // Going back is enough: the version that had to wait comes without being published again.
  await see_version(page, 2);

  // A state that has a value holds up version 3 just as the open view did version 2, until "Empty"
  // sets it to null.
  await tap('Fill');
  await has_come(3);
  await see_version(page, 2);
  await tap('Empty');
  await see_version(page, 3);
});

test('an app that shipped without a view opens by itself as soon as there is one', async ({
  page,
  server,
  baseURL,
}) => {
  server.serve(notebook(2));
  // Takes the views out of the first version. The phone then has nothing of its own to show, and
  // "Version 2" can only have come from the server.
  const { mobile_views: _, ...without_views } = notebook(1);
  await host_gives(page, {
    originallyBundledAppData: { ...ship(without_views), base_url: baseURL ?? '', translation_data },
    originallyBundledMetadata: { timestamp: 1 },
    runtimeVersion: '7',
  });
  await page.goto('/index.html');
  await see_version(page, 2);
});

test('what is done by a version that the server does not know yet is kept until it does', async ({
  page,
  server,
  baseURL,
}) => {
  server.serve(notebook(1));
  // The app was built with a file that the server hasn't been started with.
  const built = { ...ship(notebook(2)), base_url: baseURL ?? '', translation_data };
  await page.addInitScript('globalThis.device_answers = { works_offline: () => true }');
  await host_gives(page, { originallyBundledAppData: built });
  await page.goto('/index.html');
  // The server has announced another one, which no restart brings.
  await page.waitForEvent('load');
  await see_version(page, 2);
  // The dialog has to be awaited before the tap that causes it, and accepted, since an open dialog
  // blocks the page.
  const said = page.waitForEvent('dialog').then(async (dialog) => {
    await dialog.accept();
    return dialog.message();
  });
  await page.getByPlaceholder('Your note').fill('Early');
  await seen(page, 'Save').click();
  expect(await said).toContain('does not know this version');

  // Now the server learns of version 2. Nobody saves again after the reload, so the one note
  // expected below is the one that was kept.
  server.serve(notebook(2));
  await page.reload();
  const notes = `db.find('custom.note').all().map((note) => note.child('text_text').get())`;
  await expect.poll(() => read(page, notes)).toEqual(['Early by 2']);
});

test.describe('without HTTPS', () => {
  test.use({ https: false });

  test('a browser shows what was published last, and what is published while it is open', async ({
    page,
    server,
  }) => {
    server.serve(notebook(1));
    await page.goto('/');
    await see_version(page, 1);
    // By then the phone hears of others.
    await page.waitForTimeout(2000);
    server.serve(notebook(2));
    await see_version(page, 2);
  });

  test('a browser has the app that was built for it, and loads it no second time', async ({
    page,
  }) => {
    const document = await (await page.goto('/'))?.text();
    // If no document came, this compares undefined with false, and the test fails rather than
    // passing unnoticed.
    expect(document?.includes('example_start_properties')).toBe(false);
  });

  test('a browser shows the file with which the server was started, whatever was built last', async ({
    page,
  }) => {
    // This needs a server of its own, since what counts is the app given at its start. The page
    // therefore opens that server's full address.
    const server = await startServer({ app: notebook(3), for_tests: true });
    await page.goto(server.url);
    await see_version(page, 3);
    await server.close();
  });
});
