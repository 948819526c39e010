/*
 * Shows one app in two versions, the edited one at `/version-test` and the published one at the
 * plain address, and checks that neither sees the other's things. Both come from `app`, so the
 * title tells which version is drawn and the number after it which data is counted. Edits go over
 * HTTP to the editor's write address, with an author's cookie, while the page is open or before it
 * is.
 */
import { on_tap, value, text as words } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { element, serve, web_address, web_page } from '../views.ts';

const user_types = { note: { display: 'Note', fields: {} } };
const notes = value('Search', { type_to_find: 'custom.note' }, { name: 'count' });
const app = (title: string) => ({
  user_types,
  pages: [
    web_page(
      'index',
      {},
      {
        elements: [
          element('Text', 'title', { text: words(title, ': ', notes), fit_height: true }),
          element('Button', 'add', { text: 'Add', single_height: true, min_height_css: '40px' }),
        ],
        workflows: [on_tap('add', ['NewThing', { thing_type: 'custom.note' }])],
      },
    ),
  ],
});

type Place = Record<string, never>;

test('at "/version-test" a web page shows what its authors work on, with data of its own', async ({
  page,
  server,
}) => {
  // Nobody has edited the example yet.
  await page.goto(`${web_address(server)}/version-test`);
  await expect(page.getByText('No books').or(page.getByText('0 books')).first()).toBeVisible();

  // This app is served first only to learn where its title element is stored and what it looks
  // like. The second `serve` puts the published one in place, and the edit then carries the title
  // over.
  const { appjson } = serve(server, app('Edited'));
  const path = (appjson._index.id_to_path.title ?? '').split('.');
  // Follows the keys one by one: a path `a.b` ends at `appjson.a.b`.
  const body = path.reduce<Place>((place, key) => place[key] as unknown as Place, appjson as never);
  serve(server, app('Published'));
  const edit = async (path_array: string[], body: object) => {
    const changes = [{ path_array, body }];
    const reply = await fetch(`${server.url}/appeditor/write`, {
      method: 'POST',
      headers: { cookie: server.author() },
      body: JSON.stringify({ v: 1, appname: 'small-app', app_version: 'test', changes }),
    });
    expect(reply.status).toBe(200);
  };
  await edit(path, body);

  const address = web_address(server, 'small-app');
  await page.goto(`${address}/version-test`);
  await expect(page.getByText('Edited: 0')).toBeVisible();
  await page.getByText('Add').click();
  await expect(page.getByText('Edited: 1')).toBeVisible();
  await page.reload();
  await expect(page.getByText('Edited: 1')).toBeVisible();
  // A page follows its visitor's rights once it is drawn.
  await page.waitForTimeout(1500);
  // Takes all rights from everyone, so the count falls from 1 to 0 in the open page, without a
  // reload.
  await edit(['user_types', 'note', 'privacy_role'], { everyone: { permissions: {} } });
  await expect(page.getByText('Edited: 0')).toBeVisible();
  await page.goto(address);
  // The published app has no such privacy rule, so 0 here means that the added note is not among
  // its data.
  await expect(page.getByText('Published: 0')).toBeVisible();
});
