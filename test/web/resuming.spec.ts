/*
 * Checks that a workflow goes on with its remaining steps after the page it began on has been
 * reloaded or left: by a refresh, by two page changes, or by a login at another service. The tests
 * build small pages from stored elements, tie a workflow to a button with `on_tap`, press that
 * button in the browser and look at what the later steps did on the page that loaded afterwards.
 * The helpers `button`, `input` and `hidden` use an element's id as its text or placeholder as
 * well, so the tests can find it by that one word.
 */
import { on_tap, told_by, value, text as words } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { element, open_page, readers_login, web_address, web_page } from '../views.ts';

const button = (id: string) =>
  element('Button', id, { text: id, single_height: true, min_height_css: '40px' });
const input = (id: string, content_format = 'text') =>
  element('Input', id, {
    placeholder: id,
    content_format,
    single_height: true,
    min_height_css: '40px',
  });
/**
 * It starts out of sight and takes no room, so seeing it proves that a 'ShowElement' step has run.
 */
const hidden = (id: string) =>
  element('Text', id, { text: id, is_visible: false, collapse_when_hidden: true });

const user_types = {
  note: {
    display: 'Note',
    fields: { text_text: { display: 'text', value: 'text' } },
    privacy_role: { everyone: { permissions: { view_all: true, search_for: true } } },
  },
};
/**
 * Sorting by the text decides where a note added later goes: 'note 01' comes before 'note 10'.
 */
const notes = value('Search', { type_to_find: 'custom.note', sort_field: 'text_text' });
const note_text = value('ElementParent', {}, { name: 'text_text' });

test('behind a refreshed page a workflow reaches what the page has, also in the row of a list', async ({
  page,
  server,
}) => {
  // The numbers run from 10 to 49. With two digits throughout, sorting by text equals sorting by
  // number, and no note's text is part of another's, which the search by `hasText` relies on.
  const ids = Array.from({ length: 40 }, (_, at) => at + 10);
  const note = (at: number) => ({
    id: `17100000000${at}x000000000000000001`,
    type: 'custom.note',
    changes: { text_text: `note ${at}` },
  });
  server.write(ids.map(note));
  // Whatever follows 'RefreshPage' has to run on the reloaded page. The steps aim at three places,
  // the pressed row, the page and the popup, and the last one reads a field of the row's own note,
  // so the row has to be found again too.
  const refresh = on_tap(
    'again',
    ['RefreshPage'],
    ['ShowElement', { element_id: 'mark' }],
    ['ShowElement', { element_id: 'shown' }],
    ['ShowElement', { element_id: 'popup' }],
    ['SetCustomState', { element_id: 'index', custom_state: 'custom.word_', value: note_text }],
  );
  const list = element(
    'RepeatingGroup',
    'list',
    {
      group_type: 'custom.note',
      data_source: notes,
      container_layout: 'column',
      single_height: true,
      min_height_css: '400px',
      max_height_css: '400px',
      fixed_rows: false,
      fixed_columns: false,
      cell_min_height_css: '60px',
    },
    {
      elements: [
        element('Text', 'text', { text: note_text, fit_height: true }),
        button('again'),
        hidden('mark'),
      ],
    },
  );
  const popup = element(
    'Popup',
    'popup',
    { container_layout: 'column', fit_height: true },
    { elements: [element('Text', 'open', { text: 'a popup', fit_height: true })] },
  );
  const elements = [
    list,
    popup,
    hidden('shown'),
    element('Text', 'state', { text: words('state: ', told_by('index', 'custom.word_')) }),
  ];
  const custom_states = { word_: { display: 'word', value: 'text' } };
  const index = web_page('index', {}, { elements, workflows: [refresh], custom_states });
  // Matching requests are held back for 300 ms, also after the refresh, so the resumed steps can't
  // count on the rows being there at once.
  await page.route(/elasticsearch/, async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 300));
    await route.continue();
  });
  await open_page(page, server, { pages: [index], user_types });
  const row = (at: number) => page.locator('.list > .group-item', { hasText: `note ${at}` });
  await row(10).waitFor();
  // Note 18 is the ninth row and starts at least 8 × 60 = 480 px down, below the 400 px that show
  // at first. The pressed row is therefore not among those a fresh page shows.
  await page.locator('.list').evaluate((node) => node.scrollTo(0, 600));
  await row(18).getByText('again').click();
  // Somebody else adds a row before it.
  server.write([{ ...note(50), changes: { text_text: 'note 01' } }]);
  await expect(page.getByText('shown')).toBeVisible();
  await expect(page.getByText('a popup')).toBeVisible();
  await expect(page.getByText('state: note 18')).toBeVisible();
  await expect(row(18).getByText('mark')).toBeVisible();
  // The count takes in hidden nodes too, so the mark may stand in the document for the pressed row
  // only.
  await expect(page.getByText('mark')).toHaveCount(1);
});

test('on another page a workflow still knows what was typed when it began', async ({
  page,
  server,
}) => {
  const add = (who: unknown) => ({
    add_parameters: true,
    url_parameters: { 0: { key: 'who', value: who } },
  });
  // The field `name` exists on the first page only, yet its value is needed for the second change,
  // when that page is gone. It has to be carried along from the start.
  const go = on_tap(
    'go',
    ['ChangePage', { element_id: 'second' }],
    ['ChangePage', { element_id: 'third', ...add(told_by('name', 'get_data')) }],
  );
  const first = web_page('first', {}, { elements: [input('name'), button('go')], workflows: [go] });
  const pages = [
    first,
    web_page('second'),
    web_page('third', {}, { elements: [button('arrived')] }),
  ];
  await open_page(page, server, { pages });
  await page.getByPlaceholder('name').fill('Ann');
  await page.getByText('go').click();
  await expect(page.getByText('arrived')).toBeVisible();
  expect(new URL(page.url()).search).toBe('?who=Ann');
});

test.describe('who comes back from the login of a service', () => {
  test.beforeEach(async ({ page, server }) => {
    // The login takes the browser away to the service, so the step that shows 'welcome' can run
    // only after the way back.
    const enter = on_tap(
      'enter',
      ['OAuthLogin', { oauth_provider: 'readers' }],
      ['ShowElement', { element_id: 'welcome' }],
    );
    const elements = [button('enter'), hidden('welcome')];
    await open_page(page, server, {
      pages: [web_page('index', {}, { elements, workflows: [enter] })],
      ...readers_login(server),
    });
    // The service knows that address alone.
    await page.goto(web_address(server));
  });

  test('sees what the workflow shows him then', async ({ page }) => {
    await page.getByText('enter').click();
    await page.getByLabel('Name').fill('Clara');
    await page.getByLabel('Password').fill('wuthering');
    await page.getByRole('button').click();
    await expect(page.getByText('welcome')).toBeVisible();
  });

  test('without having signed in is told so', async ({ page, server }) => {
    // Answers in place of the login page with an OAuth refusal. The `state` goes back unchanged,
    // because a client matches an answer to its own request by it.
    await page.route(`${server.catalogue_url}/login*`, (route) => {
      const asked = new URL(route.request().url()).searchParams;
      const back = new URL(asked.get('redirect_uri') ?? '');
      back.searchParams.set('error', 'access_denied');
      back.searchParams.set('state', asked.get('state') ?? '');
      return route.fulfill({ status: 302, headers: { location: back.href } });
    });
    // Waiting begins before the click, or the dialog could open unnoticed. It must also be
    // accepted, since an open dialog blocks the page.
    const told = page.waitForEvent('dialog');
    await page.getByText('enter').click();
    const dialog = await told;
    expect(dialog.message()).toBe('You have not logged in.');
    await dialog.accept();
    // After the refusal the workflow must not go on to its next step.
    await expect(page.getByText('welcome')).toBeHidden();
  });
});
