/*
 * Tests what the phone and the server do together: a workflow whose reply is cut off, a picture
 * upload that breaks or is refused, and a password reset that goes through a mail. Each test
 * builds a small app of views and workflows, opens it, presses its buttons and reads the outcome
 * from texts bound to data. Reloads and a second page show that the outcome is stored and not
 * merely displayed. Faults are set just before the press they are meant for, since they touch
 * later requests.
 */
import type { FileChooser } from '@playwright/test';
import { text, value } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { element, open_app, view } from '../views.ts';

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
        id: 'add_pressed',
        type: 'ButtonClicked',
        properties: { element_id: 'add' },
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
  // The cut reply makes the app send again. Equal bodies show that the repeat is the same request
  // and not a second press, and the count has to be 1 rather than 2 in both pages.
  await expect.poll(() => requests).toHaveLength(2);
  expect(requests[0]).toBe(requests[1]);
  await expect(other.getByText('Books: 1')).toBeVisible();
  await other.reload();
  await expect(other.getByText('Books: 1')).toBeVisible();
});

test('a picture from the phone becomes part of a thing, whose workflow went on when it was there', async ({
  page,
  context,
  server,
}) => {
  const picture = value('PreviousStep', { action_id: 'picked' });
  // Sorted by creation, newest first, so the text shows the cover of the last shelf made; a new
  // upload has to replace the former name.
  const newest = value(
    'Search',
    { type_to_find: 'custom.shelf', sort_field: 'Created Date', descending: true },
    { name: 'first_element' },
    { name: 'cover_image' },
  );
  const album = view(
    'album',
    {},
    {
      elements: [
        element('Text', 'cover', { text: text('Cover: ', newest), order: 1 }),
        element('Button', 'pick', { text: 'Pick', order: 2 }),
      ],
      workflows: [
        {
          id: 'pick_pressed',
          type: 'ButtonClicked',
          properties: { element_id: 'pick' },
          actions: {
            0: { id: 'picked', type: 'LaunchImageLibrary', properties: {} },
            1: {
              id: 'made',
              type: 'NewThing',
              properties: {
                thing_type: 'custom.shelf',
                initial_values: { 0: { key: 'cover_image', value: picture } },
              },
            },
          },
        },
      ],
    },
  );
  const user_types = { shelf: { fields: { cover_image: { display: 'cover', value: 'image' } } } };
  await open_app(page, server, { views: [album], user_types });
  // Waited for before the press, as the event could otherwise pass unheard.
  const chooser = page.waitForEvent('filechooser');
  await page.getByText('Pick', { exact: true }).click();
  await (await chooser).setFiles([
    { name: 'Emma.png', mimeType: 'image/png', buffer: Buffer.from('pixel') },
  ]);
  await expect(page.getByText(/Cover: .*\/storage\/.*\/Emma.png/)).toBeVisible();
  await page.reload();
  await expect(page.getByText(/Cover: .*\/storage\/.*\/Emma.png/)).toBeVisible();

  // On its way the connection breaks off, once before the picture is there and once behind it.
  const tries: string[] = [];
  await page.route('**/storage', async (route) => {
    // The first try is aborted before it reaches the server. The second is fetched, so the server
    // has the picture, and then its answer is thrown away by the same abort. From the third on,
    // requests go through.
    tries.push(route.request().method());
    if (tries.length === 2) await route.fetch();
    if (tries.length > 2) await route.continue();
    else await route.abort('connectionreset');
  });
  const second = page.waitForEvent('filechooser');
  await page.getByText('Pick', { exact: true }).click();
  await (await second).setFiles([
    { name: 'Persuasion.png', mimeType: 'image/png', buffer: Buffer.from('pixel') },
  ]);
  await expect(page.getByText(/Cover: .*\/Persuasion.png/)).toBeVisible();
  await page.unroute('**/storage');

  // Without a connection its user hears so at once, and no dialog opens later.
  const choosers: unknown[] = [];
  // Counted from here on, so that a chooser opened by the offline press would show up beside the
  // one expected after it.
  page.on('filechooser', (opened) => choosers.push(opened));
  const told: string[] = [];
  page.on('dialog', (dialog) => {
    told.push(dialog.message());
    // With a dialog listener in place Playwright leaves the dialog open until it is answered, and
    // the page stands still meanwhile.
    dialog.accept();
  });
  await context.setOffline(true);
  await page.getByText('Pick', { exact: true }).click();
  await expect.poll(() => told).toEqual([expect.stringContaining('connection')]);
  await context.setOffline(false);

  server.misbehave({ path: '/storage', status: 500 });
  await page.getByText('Pick', { exact: true }).click();
  // Two presses, one chooser: the offline one opened none. The refused upload of the file then has
  // to bring the second message.
  await expect.poll(() => choosers).toHaveLength(1);
  await (choosers[0] as FileChooser).setFiles([
    { name: 'Odes.png', mimeType: 'image/png', buffer: Buffer.from('pixel') },
  ]);
  await expect.poll(() => told).toHaveLength(2);
});

test('a mailed link opens the app on the view for a new password, which then logs in', async ({
  page,
  server,
}) => {
  const typed = value('GetElement', { element_id: 'password' }, { name: 'get_data' });
  const who = value('CurrentUser', {}, { name: 'email' });
  const email = 'ida@example.com';
  // Numbers the steps from 0 and names them after the button: the three steps of 'save' become
  // save0, save1 and save2 under the keys 0, 1 and 2. Their order matters, since LogIn needs the
  // password that ResetPassword has just set.
  const on_press = (button: string, ...steps: Array<[type: string, properties: object]>) => ({
    id: `${button}_pressed`,
    type: 'ButtonClicked',
    properties: { element_id: button },
    actions: Object.fromEntries(
      steps.map(([type, properties], at) => [at, { id: `${button}${at}`, type, properties }]),
    ),
  });
  const home = view(
    'home',
    {},
    {
      elements: [
        element('Text', 'who', { text: text('You are ', who), order: 1 }),
        element('Button', 'forgotten', { text: 'Forgotten', order: 2 }),
      ],
      workflows: [on_press('forgotten', ['SendPasswordResetEmail', { to: email }])],
    },
  );
  const reset = view(
    'reset',
    {},
    {
      elements: [
        element('Input', 'password', { placeholder: 'New password', order: 1 }),
        element('Button', 'save', { text: 'Save', order: 2 }),
      ],
      workflows: [
        on_press(
          'save',
          ['ResetPassword', { new_password: typed, new_password_again: typed }],
          ['LogIn', { email, password: typed }],
          ['MobileNavigate', { element_id: 'home', navigation_type: 'stack' }],
        ),
      ],
    },
  );
  const settings = { built_in_mobile_views: { reset_password: 'reset' } };
  await open_app(page, server, { views: [home, reset], settings });
  await page.getByText('Forgotten').click();
  await expect.poll(() => server.mails).toHaveLength(1);
  // Takes the first piece of the mail from http up to the next blank.
  const [link = ''] = /http\S+/.exec(server.mails[0]?.body ?? '') ?? [];
  await page.goto(link);
  await page.getByPlaceholder('New password').fill('nine lives');
  await page.getByText('Save').click();
  await expect(page.getByText(`You are ${email}`)).toBeVisible();
  // A fresh start without the link shows that the log-in outlasts the page it was made in.
  await page.goto('/');
  await expect(page.getByText(`You are ${email}`)).toBeVisible();
});
