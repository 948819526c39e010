/*
 * Drives upload fields in a browser page: files get stored, refused, held back or kept across a
 * change of page. The first three tests read the outcome from texts bound to the field's value or
 * to the thing that holds the file, so they see what the rest of the page sees. Where timing
 * matters, `server.misbehave` is set before the file is chosen, and the next press comes while the
 * upload still runs. The last test stores nothing and only looks at which elements lie under a
 * point.
 */
import {
  followed_by,
  on_tap,
  told_by,
  value,
  text as words,
} from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { element, group, open_page, web_page } from '../views.ts';

const size = { single_height: true, min_height_css: '60px' };
const pixel = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
);
const file = { name: 'my notes.txt', mimeType: 'text/plain', buffer: Buffer.from('tea') };
const told = (id: string, order: number) =>
  element('Text', `told_${id}`, {
    order,
    fit_height: true,
    text: words(`${id} is <`, told_by(id, 'get_data'), '>'),
  });

test('a file and a picture are stored, and one that belongs to nobody is refused', async ({
  page,
  server,
}) => {
  const elements = [
    element('FileInput', 'notes', { order: 0, ...size }),
    told('notes', 1),
    element('PictureInput', 'cover', { order: 2, ...size }),
    told('cover', 3),
    element('PictureInput', 'secret', {
      order: 4,
      private: true,
      src: 'https://x.example/old.png',
      ...size,
    }),
    told('secret', 5),
  ];
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  // The inputs are told apart only by their place on the page, which follows `order` 0, 2 and 4. A
  // file field put between them would shift these indexes.
  const [notes, cover, secret] = [0, 1, 2].map((at) => page.locator('input[type=file]').nth(at));
  await expect(page.getByText('Click to upload a file')).toBeVisible();
  await notes?.setInputFiles(file);
  await expect(page.getByText('my notes.txt', { exact: true })).toBeVisible();
  // The pattern fixes only the end of the value and leaves open what stands before the file's
  // name.
  await expect(page.getByText(/notes is <.*notes.txt>/)).toBeVisible();

  await cover?.setInputFiles({ name: 'cover.png', mimeType: 'image/png', buffer: pixel });
  await expect(page.getByText(/cover is <.*cover.png>/)).toBeVisible();
  await expect(page.locator('.PictureInput img').first()).toHaveAttribute('src', /cover.png/);

  // The wait starts before the file is set, since a dialog that opens earlier than its listener
  // would be missed. Once somebody listens, the dialog has to be answered or the page stays
  // blocked.
  const refused = page.waitForEvent('dialog');
  await secret?.setInputFiles({ name: 'mine.png', mimeType: 'image/png', buffer: pixel });
  await (await refused).accept();
  // A refusal leaves the value the field had before, here its `src`.
  await expect(page.getByText('secret is <https://x.example/old.png>')).toBeVisible();
});

test('a form that is sent while its file is on the way has it, and else stays as it is', async ({
  page,
  server,
}) => {
  // The tap copies the field's value into a state of the page. The text below therefore shows what
  // the workflow got at that moment, not what the field holds later.
  const send = on_tap('send', [
    'SetCustomState',
    { element_id: 'index', custom_state: 'custom.sent_', value: told_by('notes', 'get_data') },
  ]);
  const elements = [
    element('FileInput', 'notes', { order: 0, ...size }),
    element('Button', 'send', { order: 1, text: 'Send', ...size }),
    element('Text', 'state', {
      order: 2,
      fit_height: true,
      text: words('sent: ', told_by('index', 'custom.sent_')),
    }),
  ];
  const custom_states = { sent_: { display: 'sent', value: 'text' } };
  const index = web_page('index', {}, { elements, workflows: [send], custom_states });
  await open_page(page, server, { pages: [index] });
  const field = page.locator('input[type=file]');
  // Goes through the browser's own chooser, unlike the first test, so that the field can be looked
  // at between the click and the choice.
  const choose = async () => {
    const opened = page.waitForEvent('filechooser');
    await field.click();
    const chooser = await opened;
    // Of the same file as before a browser would tell nobody.
    await expect(field).toHaveValue('');
    await chooser.setFiles(file);
  };
  const path = '/fileupload/geturl';
  // The delay leaves time to press Send before the refusal arrives.
  server.misbehave({ path, delay: 1000, status: 400, body: { class: 'UserError', message: 'NO' } });
  const told = page.waitForEvent('dialog');
  await choose();
  await page.getByRole('button', { name: 'Send' }).click();
  await (await told).accept();
  await expect(field).toBeFocused();
  // An empty state adds nothing after the colon, which proves that the workflow did not store a
  // value. The blank at the end does not count in this comparison.
  await expect(page.getByText('sent:')).toHaveText('sent:');

  // What only the network has kept back is sent again with the form.
  await page.route('**/storage*', (route) => route.abort(), { times: 1 });
  const failed = page.waitForEvent('dialog');
  await choose();
  await (await failed).accept();
  // No file is chosen again here. The aborted route was good for one request, so the second
  // attempt gets through.
  await page.getByRole('button', { name: 'Send' }).click();
  await expect(page.getByText(/sent: .*notes.txt/)).toBeVisible();
  // Without a fresh page the text of the step before would already satisfy the last expectation.
  await page.reload();

  server.misbehave({ path, delay: 1000 });
  await choose();
  await page.getByRole('button', { name: 'Send' }).click();
  await expect(page.getByText(/sent: .*notes.txt/)).toBeVisible();
});

test('who leaves a page while a file is on its way into a thing does not lose it', async ({
  page,
  server,
}) => {
  // These rights apply to everyone, for the visitor writes the field through auto-binding without
  // logging in. `binding_fields` names the one field that may be written so.
  const permissions = { view_all: true, search_for: true, auto_binding: true };
  const user_types = {
    note: {
      fields: { paper_file: { display: 'paper', value: 'file' } },
      privacy_role: {
        everyone: { permissions: { ...permissions, binding_fields: { 0: 'paper_file' } } },
      },
    },
  };
  // The note has to exist before the page opens, as both pages find it by taking the first element
  // of a search.
  server.write([{ id: '1710000000010x000000000000000001', type: 'custom.note', changes: {} }]);
  const note = value('Search', { type_to_find: 'custom.note' }, { name: 'first_element' });
  const bound = { auto_binding: true, bind_field: 'paper_file' };
  const elements = [
    group(
      'note',
      60,
      { order: 0, group_type: 'custom.note', data_source: note },
      { elements: [element('FileInput', 'paper', { ...size, ...bound })] },
    ),
    element('Button', 'away', { order: 1, text: 'Away', ...size }),
  ];
  // The second page reads the note itself and has no upload field, so a name can appear there only
  // if the file reached the thing.
  const paper = followed_by(note, { name: 'paper_file' });
  const told_there = element('Text', 'there', { fit_height: true, text: words('has ', paper) });
  const pages = [
    web_page(
      'index',
      {},
      { elements, workflows: [on_tap('away', ['ChangePage', { element_id: 'second' }])] },
    ),
    web_page('second', {}, { elements: [told_there] }),
  ];
  await open_page(page, server, { pages, user_types });
  server.misbehave({ path: '/fileupload/geturl', delay: 1000 });
  await page.locator('input[type=file]').setInputFiles(file);
  await page.getByRole('button', { name: 'Away' }).click();
  await expect(page.getByText(/has .*notes.txt/)).toBeVisible();
});

test('a picture field with round corners has nothing in them', async ({ page, server }) => {
  const round = { border_style: 'solid', border_width: 1, border_roundness: 60 };
  const elements = [element('PictureInput', 'face', { min_height_css: '120px', ...round })];
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  const field = page.locator('.PictureInput');
  await expect(field.getByText('Click to upload an image')).toBeVisible();
  // Counts the field and its descendants under a point that lies equally far from the left and the
  // top edge. Elements behind the field are left out.
  const parts_at = (place: number) =>
    field.evaluate((node, from_corner) => {
      const { left, top } = node.getBoundingClientRect();
      const found = document.elementsFromPoint(left + from_corner, top + from_corner);
      return found.filter((one) => node.contains(one)).length;
    }, place);
  // With a radius of 60 the corner's arc has its centre at (60, 60). The point (8, 8) is about
  // 73.5 away from it and so outside the arc, while (60, 60) is well inside.
  expect([await parts_at(8), (await parts_at(60)) > 0]).toEqual([0, true]);
});
