/*
 * Draws stored lists on pages of the older layout in a real browser and checks where their cells
 * end up and which items they hold. One helper makes a text that splits into numbered items,
 * another a list whose cell holds a single text, so what a cell says tells which item it got. Most
 * tests put these into a page, open it and then click, scroll, resize the window or change the
 * data. The page follows with a delay, so many results are polled and not read once.
 */
import type { Page } from '@playwright/test';
import { flowing } from '../../example/app/older_layout.ts';
import { on_tap, type Stored, value } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { boxes, drawn, older_page, type Place, places } from '../older_pages.ts';
import { open_page, while_it } from '../views.ts';

const item = value('ElementParent');
/**
 * Cuts the joined text of `numbers` at its commas, so no item may contain a comma itself.
 */
const split = { name: 'split_by', properties: { separator: ',' } };
/** The texts "1" to "count". */
const numbers = (count: number, last = '') => {
  const texts = Array.from({ length: count }, (_, at) => `${at + 1}`);
  // For 4 and "x" the stored text is "1,2,3,4,x", which makes five items. The filter drops a
  // `last` that was not given, so that no comma is left over at the end.
  return value(
    'ArbitraryText',
    { arbitrary_text: [...texts, last].filter(Boolean).join(',') },
    split,
  );
};

/**
 * `properties` comes last in the spread, so a caller can replace the defaults, such as the three
 * columns or the `group_type`. A cell is drawn 100 wide and 30 high, and the numbers expected
 * below build on that: three columns fill 300, two rows take 60.
 */
const list = (place: Place, data_source: Stored, properties: Stored, text = item) => {
  const look = { font_size: 12, line_height: 1.25, stretch_to_fit: true };
  const inside = { number: drawn('Text', [0, 0, 100, 30], { text, ...look }) };
  return drawn(
    'RepeatingGroup',
    place,
    { group_type: 'text', data_source, columns: 3, cell_min_width: 50, ...properties },
    { elements: inside, responsive_data: flowing(100, inside, [[['number']]]) },
  );
};

/** The box below the list. */
const button = (page: Page) => page.locator('.kestro-element.Group');
/**
 * Leaves out cells that are in the document but hidden, so that counts and texts are about what
 * somebody sees.
 */
const cells = (page: Page) => page.locator('.group-item:visible');

test('a list of an older page turns its pages, and keeps blank places at its end', async ({
  page,
  server,
}) => {
  // The size is three columns of 100 with two separators of 1 between them, and two rows of 30
  // with one separator.
  const grid = list([0, 0, 302, 61], numbers(8), {
    layout_style: 'limit_items',
    rows: 2,
    stable_pagination: true,
    separator_style: 'solid',
    separator_width: 1,
  });
  const elements = { grid, ...boxes({ next: [0, 80, 302, 20] }) };
  const workflows = [on_tap('next', ['ListShowNext', { element_id: 'grid' }])];
  const data = flowing(302, elements, [[['grid', 'next']]]);
  await page.setViewportSize({ width: 302, height: 300 });
  const pages = [older_page({ width: 302, height: 200 }, elements, data, { workflows })];
  await open_page(page, server, { pages });
  await expect(cells(page)).toHaveText(['1', '2', '3', '4', '5', '6']);
  const boxes_of_cells = await cells(page).evaluateAll((all) =>
    all.map((cell) => {
      const { x, y, width, height } = cell.getBoundingClientRect();
      return [x, y, width, height].map(Math.round);
    }),
  );
  // The separators belong to the boxes of the cells: the second cell measures 101 across, and the
  // rows are 30 and 31 high, together the 61 of the list.
  expect(boxes_of_cells.slice(0, 4)).toEqual([
    [0, 0, 100, 30],
    [100, 0, 101, 30],
    [201, 0, 100, 30],
    [0, 30, 100, 31],
  ]);
  // Eight items in pages of six leave 7 and 8 for the second page. Four blank places stand in for
  // the rest, 2 + 4 = 6.
  await button(page).click();
  await expect(cells(page)).toHaveText(['7', '8']);
  await expect(page.locator('.list-dummy:visible')).toHaveCount(4);
});

test('the cells of an older list make room for a border that comes later', async ({
  page,
  server,
}) => {
  const states = while_it('is_hovered', { border_style: 'solid', border_width: 6 });
  const look = { layout_style: 'show_all', rows: 1, columns: 1, separator_style: 'none' };
  // One item in one column gives a single cell, which `evaluate` below relies on: it refuses a
  // locator that matches several elements.
  const elements = { list: { ...list([0, 0, 300, 100], numbers(1), look), states } };
  await page.setViewportSize({ width: 300, height: 300 });
  const data = flowing(300, elements, [[['list']]]);
  await open_page(page, server, {
    pages: [older_page({ width: 300, height: 200 }, elements, data)],
  });
  const width = () => cells(page).evaluate((cell) => cell.getBoundingClientRect().width);
  await expect.poll(width).toBe(300);
  await page.mouse.move(150, 50);
  // The border takes 6 on either side, 300 - 2 * 6 = 288. Once the pointer has left the list, the
  // cell has to get its full width back.
  await expect.poll(width).toBe(288);
  await page.mouse.move(150, 250);
  await expect.poll(width).toBe(300);
});

test('a list with pages has as many places as its width has room for, and leaves nothing out', async ({
  page,
  server,
}) => {
  const look = { layout_style: 'limit_items', rows: 2, stable_pagination: true };
  const grid = list([0, 0, 302, 61], numbers(40), look);
  const elements = { grid, ...boxes({ next: [0, 80, 302, 20] }) };
  const workflows = [on_tap('next', ['ListShowNext', { element_id: 'grid' }])];
  const data = flowing(302, elements, [[['grid', 'next']]]);
  await page.setViewportSize({ width: 302, height: 300 });
  const pages = [older_page({ width: 302, height: 200 }, elements, data, { workflows })];
  await open_page(page, server, { pages });
  await expect(cells(page)).toHaveCount(6);
  await page.setViewportSize({ width: 600, height: 300 });
  // The narrow window showed three columns in two rows. More than 9 cells in two rows need at
  // least five columns.
  await expect.poll(() => cells(page).count()).toBeGreaterThan(9);
  // Kept from before the click, because it is the size of the first page. The cells hold the items
  // from 1 on without a gap, so with 12 cells the last one says 12 and the next page begins with
  // 13.
  const count = await cells(page).count();
  await expect(cells(page).last()).toHaveText(`${count}`);
  await button(page).click();
  await expect(cells(page).first()).toHaveText(`${count + 1}`);
  await page.setViewportSize({ width: 100, height: 300 });
  const ends = () =>
    cells(page).evaluateAll((all) =>
      Math.max(...all.map((cell) => Math.round(cell.getBoundingClientRect().bottom))),
    );
  // Two rows end near 60 and a third would end near 90. Staying below 70 means that the narrow
  // window took away columns and did not turn them into more rows, which would run into the
  // button.
  await expect.poll(ends).toBeLessThan(70);
  expect((await button(page).boundingBox())?.y).toBeGreaterThanOrEqual(await ends());
});

for (const layout_style of ['vertical_extendable', 'infinite_scroll']) {
  test(`a list fills a window that has grown: ${layout_style}`, async ({ page, server }) => {
    // There are far more items than the grown window can show, so the list cannot stop merely
    // because it has run out of them.
    const all = list([0, 0, 300, 150], numbers(900), {
      layout_style,
      rows: 5,
      columns: 1,
      allow_more_than_one_colum: true,
    });
    const data = flowing(300, { all }, [[['all']]]);
    await page.setViewportSize({ width: 300, height: 150 });
    const pages = [older_page({ width: 300, height: 200 }, { all }, data)];
    await open_page(page, server, { pages });
    await expect(cells(page).first()).toHaveText('1');
    // On a slow machine the list is not ready for more when it looks whether it is full.
    const devtools = await page.context().newCDPSession(page);
    // Set only after the first cell has appeared, so that the opening of the page is not slowed
    // down as well.
    await devtools.send('Emulation.setCPUThrottlingRate', { rate: 8 });
    await page.setViewportSize({ width: 1200, height: 900 });
    // The last cell has to reach past the lower edge of the window or of the list, whichever is
    // higher up. Without a cell the value is 0, which does not count as full.
    const is_full = () =>
      page.locator('.RepeatingGroup').evaluate((node) => {
        const [last] = [...node.querySelectorAll('.group-item')].slice(-1);
        const end = Math.min(innerHeight, node.getBoundingClientRect().bottom);
        return (last?.getBoundingClientRect().bottom ?? 0) > end;
      });
    await expect.poll(is_full).toBe(true);
    // The poll ends as soon as the list is full, and a list that never stopped adding cells would
    // pass it, too. Half a second later such a list would have gone on towards its 900 items.
    await page.waitForTimeout(500);
    expect(await cells(page).count()).toBeLessThan(300);
  });
}

test('written from right to left, a list begins at its right end and goes on to the left', async ({
  page,
  server,
}) => {
  // Puts a getter and a setter in the place of the global, so that each language is marked before
  // any script of the page can read it. An init script acts only on pages loaded after it was
  // added, so this has to come before `open_page`.
  await page.addInitScript(() => {
    let languages: Record<string, { is_rtl?: boolean }> = {};
    Object.defineProperty(globalThis, 'language_data', {
      get: () => languages,
      set(given: typeof languages) {
        for (const language of Object.values(given)) language.is_rtl = true;
        languages = given;
      },
    });
  });
  const row = list([0, 0, 300, 30], numbers(60), { layout_style: 'horizontal_scroll', rows: 1 });
  const data = flowing(300, { row }, [[['row']]]);
  await page.setViewportSize({ width: 300, height: 200 });
  const pages = [older_page({ width: 300, height: 200 }, { row }, data)];
  await open_page(page, server, { pages });
  await expect(cells(page).first()).toBeInViewport({ ratio: 0.9 });
  expect((await cells(page).first().boundingBox())?.x).toBeGreaterThan(150);
  const before = await cells(page).count();
  // The wheel acts on what lies under the pointer, so the pointer has to be over the list first. A
  // negative distance scrolls to the left, where the later items are.
  await page.locator('.RepeatingGroup').hover();
  await page.mouse.wheel(-200, 0);
  await expect.poll(() => cells(page).count()).toBeGreaterThan(before);
  await expect(cells(page).nth(3)).toBeInViewport();
});

test('what was opened from a cell of an older page closes when that gets another item', async ({
  page,
  server,
}) => {
  const words = { words: drawn('Text', [0, 0, 100, 30], { text: item }) };
  const popup = drawn(
    'Popup',
    [0, 0, 200, 100],
    { group_type: 'text', data_source: item },
    { elements: words, responsive_data: flowing(200, words, [[['words']]]) },
  );
  const inside = { ...boxes({ opens: [0, 0, 100, 30] }) };
  // The popup is among the elements of the cell but not in its layout data, so it takes no room
  // there.
  const all = drawn(
    'RepeatingGroup',
    [0, 0, 300, 60],
    { group_type: 'text', data_source: numbers(3), columns: 1, rows: 3, layout_style: 'show_all' },
    { elements: { ...inside, popup }, responsive_data: flowing(300, inside, [[['opens']]]) },
  );
  const data = flowing(300, { all }, [[['all']]]);
  const workflows = [on_tap('opens', ['ShowElement', { element_id: 'popup' }])];
  await open_page(page, server, {
    pages: [older_page({ width: 300, height: 200 }, { all }, data, { workflows })],
  });
  // Here the locator matches the box in each of the three cells, and the second belongs to item 2.
  await button(page).nth(1).click();
  const opened = page.locator('.Popup:visible');
  await expect(opened).toHaveText('2');
  // Sent as a string, since `Lib` exists only in the page. The new list still has a second place,
  // but it now holds 3 and no longer 2, so the popup has lost the item it was opened for.
  await page.evaluate(`Lib().element.get_page().children[0].message('set_list_data',
    Lib().db_instance().static_list('text', ['1', '3']))`);
  await expect(opened).toHaveCount(0);
});

test('a list that shows all its items makes room for them, and takes its columns from its width', async ({
  page,
  server,
}) => {
  const long = 'a text that needs a second line';
  const all = list([0, 0, 300, 60], numbers(4, long), { layout_style: 'show_all', rows: 2 });
  const elements = { all, ...boxes({ below: [0, 70, 300, 20] }) };
  const data = flowing(300, elements, [[['all', 'below']]]);
  await page.setViewportSize({ width: 300, height: 300 });
  await open_page(page, server, {
    pages: [older_page({ width: 300, height: 200 }, elements, data)],
  });
  await expect(cells(page)).toHaveCount(5);
  const needs = await page.locator('.Text', { hasText: long }).evaluate((one) => one.scrollHeight);
  // Five items make rows of three and two. The first row is 30 high, the second as high as the
  // long text, and the gap of 10 between 60 and 70 in the drawing stays. A text that needs 90 puts
  // the box at 130.
  await expect.poll(() => places(page, 'below')).toEqual([[0, 30 + needs + 10, 300, 20]]);

  // Counts the different left edges, so a row that is not full shows only the columns in use. That
  // is why five items give 5 at a width of 600.
  const columns = () =>
    cells(page).evaluateAll(
      (all) => new Set(all.map((one) => Math.round(one.getBoundingClientRect().x))).size,
    );
  expect(await columns()).toBe(3);
  await page.setViewportSize({ width: 600, height: 300 });
  await expect.poll(columns).toBe(5);
});

test('a list of an older page goes on as somebody scrolls, and scrolls to an entry', async ({
  page,
  server,
}) => {
  const endless = list([0, 0, 300, 90], numbers(300), { layout_style: 'infinite_scroll', rows: 3 });
  const elements = { endless, ...boxes({ seek: [0, 100, 300, 20] }) };
  const entry = { element_id: 'endless', entry: '200' };
  const workflows = [on_tap('seek', ['ScrollToListEntry', entry])];
  const data = flowing(300, elements, [[['endless', 'seek']]]);
  await page.setViewportSize({ width: 300, height: 300 });
  await open_page(page, server, {
    pages: [older_page({ width: 300, height: 200 }, elements, data, { workflows })],
  });
  await expect(cells(page).first()).toHaveText('1');
  const at_first = await cells(page).count();
  expect(at_first).toBeLessThan(30);
  await page.locator('.RepeatingGroup').hover();
  await page.mouse.wheel(0, 100);
  await expect.poll(() => cells(page).count()).toBeGreaterThan(at_first);

  await button(page).click();
  const sought = page.locator('.entry-200');
  await expect(sought).toBeInViewport();
  // The entry has to end up at the top of the window, where the list begins. An entry without a
  // box counts as -1, so the poll goes on. `toBeCloseTo` also takes the -0 that comes from
  // rounding a small negative number, which `toBe(0)` refuses.
  await expect.poll(async () => Math.round((await sought.boundingBox())?.y ?? -1)).toBeCloseTo(0);
});

test('the rows of a list keep in line while others change what it shows, and as the window does', async ({
  page,
  server,
}) => {
  const fields = { says_text: { display: 'says', value: 'text' } };
  const everyone = { permissions: { view_all: true, search_for: true } };
  // Stores one entry under its name. With null for `says` the changes themselves are null, which
  // takes the entry away, as the end of the test needs.
  const write = (name: string, says: string | null) =>
    server.write([{ id: name, type: 'custom.line', changes: says ? { says_text: says } : null }]);
  const long = 'a text that needs more lines than its author thought';
  // The list sorts by creation, so the order of writing decides the places: the long text comes
  // fifth, in the second row.
  for (const name of ['1', '2', '3', '4']) write(name, name);
  write('5', long);
  const lines = value('Search', { type_to_find: 'custom.line', sort_field: 'Created Date' });
  const says = value('ElementParent', {}, { name: 'says_text' });
  const look = { layout_style: 'show_all', rows: 2, separator_style: 'none' };
  const all = list([0, 0, 300, 60], lines, { ...look, group_type: 'custom.line' }, says);
  const elements = { all, ...boxes({ below: [0, 70, 300, 20] }) };
  const data = flowing(300, elements, [[['all', 'below']]]);
  await page.setViewportSize({ width: 300, height: 500 });
  await open_page(page, server, {
    pages: [older_page({ width: 300, height: 200 }, elements, data)],
    user_types: { line: { display: 'Line', fields, privacy_role: { everyone } } },
  });
  await expect(cells(page)).toHaveText(['1', '2', '3', '4', long]);
  /** The cells in each row, by their upper and lower ends. */
  const rows = () =>
    cells(page).evaluateAll((all) => {
      const ends = all.map((cell) => {
        const { top, bottom } = cell.getBoundingClientRect();
        return `${Math.round(top)} to ${Math.round(bottom)}`;
      });
      // Cells count as one row only if both their ends agree, so a cell lower than its neighbours
      // would show up as a row of its own. Three cells from 0 to 30 and two from 30 to 90 give [3,
      // 2].
      return [...new Set(ends)].map((one) => ends.filter((other) => other === one).length);
    });
  const in_place = async () => (await places(page, 'below'))[0]?.[1];
  await expect.poll(rows).toEqual([3, 2]);
  // The height of the row with the long text is not known beforehand, so what follows compares
  // with this place. The sixth entry fills that row, and the seventh opens another one of 30.
  const before = (await in_place()) ?? 0;
  write('6', 'six');
  await expect.poll(rows).toEqual([3, 3]);
  write('7', 'seven');
  await expect.poll(rows).toEqual([3, 3, 1]);
  await expect.poll(in_place).toBe(before + 30);

  await page.setViewportSize({ width: 500, height: 500 });
  await expect.poll(rows).toEqual([5, 2]);
  await page.setViewportSize({ width: 300, height: 500 });
  await expect.poll(rows).toEqual([3, 3, 1]);
  write('5', null);
  await expect.poll(rows).toEqual([3, 3]);
  // Without the long text six short ones fill two rows of 30, and the box is back where it was
  // drawn: 60 + 10.
  await expect.poll(in_place).toBe(70);
});
