import { told_by, text as words } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { element, open_page, web_page } from '../views.ts';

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
  const [notes, cover, secret] = [0, 1, 2].map((at) => page.locator('input[type=file]').nth(at));
  await expect(page.getByText('Click to upload a file')).toBeVisible();
  await notes?.setInputFiles(file);
  await expect(page.getByText('my notes.txt', { exact: true })).toBeVisible();
  await expect(page.getByText(/notes is <.*notes.txt>/)).toBeVisible();

  await cover?.setInputFiles({ name: 'cover.png', mimeType: 'image/png', buffer: pixel });
  await expect(page.getByText(/cover is <.*cover.png>/)).toBeVisible();
  await expect(page.locator('.PictureInput img').first()).toHaveAttribute('src', /cover.png/);

  const refused = page.waitForEvent('dialog');
  await secret?.setInputFiles({ name: 'mine.png', mimeType: 'image/png', buffer: pixel });
  await (await refused).accept();
  await expect(page.getByText('secret is <https://x.example/old.png>')).toBeVisible();
});
