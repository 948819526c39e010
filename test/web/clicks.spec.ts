/** Clicks on pages that change meanwhile. */
import type { Page } from '@playwright/test';
import { its } from '../../example/app/parts/basics.ts';
import { on_tap, value } from '../../example/app/stored_forms.ts';
import type { RunningServer } from '../../example/server/server.ts';
import { expect, test } from '../fixtures.ts';
import { element, group, open_page, web_page } from '../views.ts';

const everyone = { permissions: { view_all: true, search_for: true } };
const fields = { name_text: { display: 'name', value: 'text' } };
const user_types = { note: { display: 'Note', fields, privacy_role: { everyone } } };
/**
 * The name doubles as the id, so a row can be told by its letter alone, and writing a new name
 * adds a row.
 */
const write = (server: RunningServer, ...names: string[]) =>
  server.write(
    names.map((name) => ({ id: name, type: 'custom.note', changes: { name_text: name } })),
  );

/**
 * Sorted by name, so a row's place follows from its letter: a new "a" lands above "b" and pushes
 * the rest down. The clicks below rely on that.
 */
const notes = element(
  'RepeatingGroup',
  'notes',
  {
    group_type: 'custom.note',
    container_layout: 'row',
    show_all_items: true,
    data_source: value('Search', { type_to_find: 'custom.note', sort_field: 'name_text' }),
    fixed_rows: false,
    fixed_columns: false,
    cell_min_height_css: '40px',
    order: 3,
  },
  {
    elements: [
      element('Text', 'name', { text: its('name_text'), fit_height: true, fit_width: true }),
      element('Button', 'delete', { text: 'Delete', order: 1, fit_width: true }),
    ],
  },
);
/**
 * Looks upward from the pressed button to the row around it, so that one workflow serves whichever
 * row is clicked.
 */
const pressed = value('ElementAncestor', { ancestor_type: 'RepeatingGroup', fetch_data: true });
const deletes = on_tap('delete', ['DeleteThing', { to_delete: pressed }]);
const names = (page: Page) => page.locator('.name:visible');

async function open_notes(page: Page, server: RunningServer): Promise<void> {
  write(server, 'b', 'd', 'f');
  const pages = [web_page('index', {}, { elements: [notes], workflows: [deletes] })];
  await open_page(page, server, { pages, user_types });
  await expect(names(page)).toHaveText(['b', 'd', 'f']);
}
/**
 * Gives a point in the Delete button of row `at`, 20 to the right of its corner and 10 below.
 * These are plain coordinates, so a later click hits whatever has moved there, where a locator
 * would follow its element.
 */
const middle = async (page: Page, at: number) => {
  const box = await page.locator('.delete:visible').nth(at).boundingBox();
  return [(box?.x ?? 0) + 20, (box?.y ?? 0) + 10] as const;
};

test('a double click on "Delete" leaves the next row, and the next one can be deleted at once', async ({
  page,
  server,
}) => {
  await open_notes(page, server);
  // Both points are measured while three rows stand. Once "b" is gone, `first` lies on "d" and
  // `second` on "f".
  const [first, second] = [await middle(page, 0), await middle(page, 1)];
  const now = Date.now();
  // However slow the machine is, the next click follows at once.
  await page.clock.setFixedTime(now);
  await page.mouse.click(...first);
  await expect(names(page)).toHaveText(['d', 'f']);
  // The second half of the double click falls on the button of "d", which has moved up, and has to
  // be ignored.
  await page.mouse.click(...first);
  // The list reads "d", "f" already, so the check alone would pass at once; the pause lets a wrong
  // deletion show itself.
  await page.waitForTimeout(300);
  await expect(names(page)).toHaveText(['d', 'f']);
  // `Date` has not moved on since the first click, yet this one counts, for it goes to another
  // row.
  await page.mouse.click(...second);
  await expect(names(page)).toHaveText(['d']);
  // Who presses a key knows what has the focus.
  await page.locator('.delete:visible').press('Enter');
  await expect(names(page)).toHaveCount(0);
});

test('a click means the row that was there when its user decided', async ({ page, server }) => {
  // Programs that try out a page see at once what it shows.
  await page.addInitScript(() =>
    Object.defineProperty(Navigator.prototype, 'webdriver', { get: () => false }),
  );
  // Installed before the page loads, so that the page's own timers run on this clock and can be
  // halted later.
  await page.clock.install();
  await open_notes(page, server);
  const first = await middle(page, 0);
  await page.mouse.move(...first);
  // However slow the machine is, the click follows at once.
  await page.clock.pauseAt(Date.now() + 60_000);
  write(server, 'a');
  // The page's timers stand still by now, so each poll moves them on by 10 ms, until the new row
  // is drawn.
  await expect
    .poll(() => page.clock.runFor(10).then(() => names(page).allTextContents()))
    .toContain('a');
  // Pressed where the mouse already rests, since `mouse.click` would move it first. The pointer
  // was put on "b" but "a" lies there now, and neither may go.
  await page.mouse.down();
  await page.mouse.up();
  await page.clock.resume();
  await page.waitForTimeout(300);
  await expect(names(page)).toHaveText(['a', 'b', 'd', 'f']);
  // The same press on the same spot deletes "a" now, as its row has been in sight for a while.
  await page.mouse.down();
  await page.mouse.up();
  await expect(names(page)).toHaveText(['b', 'd', 'f']);
});

test('what fades out takes no clicks, and a neighbour takes them at once', async ({
  page,
  server,
}) => {
  const adds: Parameters<typeof on_tap>[1] = [
    'NewThing',
    { thing_type: 'custom.note', initial_values: {} },
  ];
  const popup = element(
    'Popup',
    'form',
    { container_layout: 'column' },
    {
      elements: [group('add', 100)],
    },
  );
  const elements = [popup, group('one', 40, { order: 1 }), group('two', 40, { order: 2 }), notes];
  const workflows = [
    on_tap('one', adds),
    on_tap('two', ['ShowElement', { element_id: 'form' }]),
    on_tap('add', adds, ['HideElement', { element_id: 'form' }]),
  ];
  const pages = [web_page('index', {}, { elements, workflows })];
  await open_page(page, server, { pages, user_types });
  await expect(page.locator('.two')).toBeVisible();
  // "one" is 40 high and "two" begins below it, so these two clicks are 2 pixels apart and still
  // hit different groups.
  await page.mouse.click(100, 39);
  await page.mouse.click(100, 41);
  const add = page.locator('.add');
  await expect(add).toBeVisible();
  const box = await add.boundingBox();
  const at = [(box?.x ?? 0) + 20, (box?.y ?? 0) + 50] as const;
  await page.mouse.click(...at);
  // Waits only until the popup counts as hidden. It may still be fading on the screen, and the
  // next click is meant for that moment.
  await page.waitForFunction(
    `!Lib().element.get_page().find_instance_by_id_no_retry('form').is_visible(true)`,
  );
  await page.mouse.click(...at);
  await page.waitForTimeout(500);
  // One note comes from "one" and one from the first click on "add"; a third would mean that the
  // fading group took a click.
  await expect(page.locator('.group-item:visible')).toHaveCount(2);
});

test('a double click opens a popup and leaves it open', async ({ page, server }) => {
  const popup = element('Popup', 'form', { container_layout: 'column', max_width_css: '100px' });
  const pages = [
    web_page(
      'index',
      {},
      {
        elements: [popup, group('opens', 300)],
        workflows: [on_tap('opens', ['ShowElement', { element_id: 'form' }])],
      },
    ),
  ];
  await open_page(page, server, { pages });
  await expect(page.locator('.opens')).toBeVisible();
  await page.clock.setFixedTime(Date.now());
  await page.mouse.click(20, 200);
  const dialog = page.getByRole('dialog');
  await expect(dialog).toBeVisible();
  // The popup is at most 100 wide, so this spot lies beside it. A click there would close it, were
  // it not the second half of a double click.
  await page.mouse.click(20, 200);
  await page.waitForTimeout(500);
  await expect(dialog).toBeVisible();
  // Ten pixels further on it is a click of its own, though `Date` still gives the same time, and
  // so it closes the popup.
  await page.mouse.click(30, 210);
  await expect(dialog).toBeHidden();
});
