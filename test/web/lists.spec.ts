/*
 * Draws repeating groups and tables in a browser and checks what a reader sees: which items are on
 * show, where cells and columns lie, and how little is drawn or told anew on scrolling and on new
 * data. Small builders make the stored form of elements, in_turn gives neighbours their order, and
 * open_page has to load the result before a test looks at it. Results are read through locators on
 * the drawn cells, or through strings evaluated in the page against Lib().
 */
import type { Page } from '@playwright/test';
import { user_types } from '../../example/app/data.ts';
import { on_tap, type Stored, set_states, told_by, value } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { element, group, open_page, web_page } from '../views.ts';

const fits = { fit_height: true, min_height_css: '0px' };
/**
 * The id doubles as the words, so text('next') can be pressed through getByText('next') and named
 * 'next' in on_tap. Properties come last and override the defaults.
 */
const text = (id: string, words: unknown = id, properties: Stored = {}) =>
  element('Text', id, { text: words, ...fits, ...properties });
/**
 * Gives the item of the group around the element: the number of a list's cell, or what
 * DisplayGroupData has put into the group 'told'.
 */
const item = value('ElementParent');

/** The texts "1" to "count". */
const numbers = (count: number) =>
  value(
    'ArbitraryText',
    { arbitrary_text: Array.from({ length: count }, (_, at) => at + 1).join(',') },
    { name: 'split_by', properties: { separator: ',' } },
  );

const list = (id: string, count: number, properties: Stored) =>
  element(
    'RepeatingGroup',
    id,
    { group_type: 'text', data_source: numbers(count), container_layout: 'column', ...properties },
    { elements: [text('number', item)] },
  );

/**
 * Gives elements their place in the array as order, so the second gets 1. Their own properties are
 * spread afterwards, so an order among those would win.
 */
const in_turn = (...elements: (ReturnType<typeof element> & { properties?: object })[]) =>
  elements.map((one, order) => ({ ...one, properties: { order, ...one.properties } }));

const sized = (height: number) => ({
  single_height: true,
  min_height_css: `${height}px`,
  max_height_css: `${height}px`,
});
const free = { fixed_rows: false, fixed_columns: false };

/** What can be read in the cells on show. */
const shown = (page: Page, id: string) => page.locator(`.${id} > .group-item:visible`);
/**
 * Evaluated as a string because Lib exists in the page, not in the test. The id and name are
 * pasted between single quotes, so neither may contain one.
 */
const state = (page: Page, id: string, name: string) =>
  page.evaluate(`Lib().element.get_page().find_instance_by_id_no_retry('${id}').state('${name}')`);

test('a grid turns its pages, and a press on a cell is told which item it shows', async ({
  page,
  server,
}) => {
  const pressed = value('ElementAncestor', { ancestor_type: 'RepeatingGroup', fetch_data: true });
  const elements = in_turn(
    list('grid', 8, { ...sized(100), rows: 2, columns: 3, separator_style: 'solid' }),
    text('next'),
    text('back'),
    group('told', 20, { group_type: 'text' }, { elements: [text('words', item)] }),
  );
  const workflows = [
    on_tap('next', ['ListShowNext', { element_id: 'grid' }]),
    on_tap('back', ['ListShowPrevious', { element_id: 'grid' }]),
    on_tap('grid', ['DisplayGroupData', { element_id: 'told', data_source: pressed }]),
  ];
  const pages = [web_page('index', {}, { elements, workflows })];
  await open_page(page, server, { pages });
  const cells = shown(page, 'grid');
  await expect(cells).toHaveText(['1', '2', '3', '4', '5', '6']);
  const boxes = await cells.evaluateAll((all) =>
    all.map((cell) => {
      const { borderTopWidth, borderLeftWidth } = getComputedStyle(cell);
      return `${borderTopWidth} ${borderLeftWidth}`;
    }),
  );
  // Lines lie between cells, not around them: the first row has no top line and the first column
  // no left one. The fifth cell, in row two and column two, has both.
  expect(boxes).toEqual(['0px 0px', '0px 1px', '0px 1px', '1px 0px', '1px 1px', '1px 1px']);

  await page.getByText('next').click();
  // Six of the eight items fit. The last page is kept full instead of showing 7 and 8 alone, so it
  // begins at 8 - 6 + 1 = 3.
  await expect(cells).toHaveText(['3', '4', '5', '6', '7', '8']);
  // This sixth cell held 6 before the turn. An 8 in 'told' shows that the press reads the item of
  // now, not the first one.
  await cells.nth(5).click();
  await expect(page.locator('.words')).toHaveText('8');
  await page.getByText('back').click();
  await expect(cells.first()).toHaveText('1');
});

test('a list goes on as somebody scrolls, without a gap, and rests at its end', async ({
  page,
  server,
}) => {
  const long = list('long', 2000, { ...sized(400), ...free, cell_min_height_css: '40px' });
  await open_page(page, server, { pages: [web_page('index', {}, { elements: [long] })] });
  await expect(shown(page, 'long').first()).toHaveText('1');
  // The loop runs inside the page, so no round trips to the test stretch the 50ms the list gets
  // after a step. Eighty steps of 800px make 64,000px, short of the 80,000px that 2000 cells of
  // 40px need.
  const gaps = await page.evaluate(async () => {
    const node = document.querySelector('.long') as HTMLElement;
    const seen: number[] = [];
    for (let step = 0; step < 80; step++) {
      node.scrollTop += 800;
      await new Promise((done) => setTimeout(done, 50));
      // The last child must reach the lower edge of the list. If it ends at 350 and the list at
      // 400, 50px are missing and the step is noted. One pixel is allowed for rounding, and a list
      // without children counts as a gap.
      const { bottom } = node.lastElementChild?.getBoundingClientRect() ?? { bottom: 0 };
      const missing = node.getBoundingClientRect().bottom - bottom;
      if (missing > 1) seen.push(step);
    }
    return seen;
  });
  expect(gaps).toEqual([]);
  await page.locator('.long').evaluate((node) => node.scrollTo(0, 1e6));
  await expect(shown(page, 'long').last()).toHaveText('2000');

  // Loading has to be over before the count starts, or the count would include the tail of this
  // scroll.
  await expect.poll(() => state(page, 'long', 'loading_cells')).toBe(false);
  const asked = await page.evaluate(`(async () => {
    const list = Lib().element.get_page().children[0];
    let times = 0;
    list.autorun(() => { times += list.state('loading_cells') ? 1 : 0; });
    await new Promise((done) => setTimeout(done, 500));
    return times;
  })()`);
  expect(asked).toBe(0);
});

test('each cell of a masonry stands below the one above it', async ({ page, server }) => {
  // Makes the items with a 2 in them, such as 2, 12 and 20, taller than the others. With equal
  // heights a plain grid would pass this test as well.
  const long = {
    name: 'find_replace',
    properties: { find: '2', replace: 'a long text that wraps' },
  };
  const masonry = list('masonry', 24, {
    ...free,
    ...fits,
    masonry: true,
    row_cell_gap: 10,
    column_cell_gap: 6,
    cell_min_width_css: '80px',
    cell_min_height_css: '10px',
  });
  // The list is built with a plain text, so its elements are replaced here by one whose value goes
  // on from the item to find_replace.
  const elements = [
    {
      ...masonry,
      elements: { number: text('number', { ...item, next: { type: 'Message', ...long } }) },
    },
  ];
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  await expect(shown(page, 'masonry')).toHaveCount(24);
  const gaps = () =>
    shown(page, 'masonry').evaluateAll((cells) => {
      // Distinct left edges give the number of columns. With 4, cell 4 is compared with cell 0,
      // cell 5 with cell 1 and so on, which relies on cells being dealt out to the columns in
      // turn. A Set stores -0 as 0, so a tiny rounded overlap doesn't upset the comparison.
      const boxes = cells.map((cell) => cell.getBoundingClientRect());
      const columns = new Set(boxes.map(({ x }) => x)).size;
      const below = boxes.slice(columns).map(({ top }, at) => top - (boxes[at]?.bottom ?? 0));
      return [columns, ...new Set(below.map(Math.round))];
    });
  // Four columns, and a single distance of 0 between boxes. They touch although row_cell_gap is
  // 10, so that gap can't be measured from box to box.
  await expect.poll(gaps).toEqual([4, 0]);
});

test('when an item joins a long list, one cell hears of it', async ({ page, server }) => {
  const all = list('all', 1, {
    ...free,
    ...fits,
    show_all_items: true,
    cell_min_height_css: '10px',
  });
  await open_page(page, server, { pages: [web_page('index', {}, { elements: [all] })] });
  await expect(shown(page, 'all')).toHaveCount(1);
  // Wraps message on the prototype of the page's class and counts the set_group_data calls that
  // pass through it. The wrapped function still runs with the same receiver and arguments, so the
  // list behaves as before.
  await page.evaluate(`(() => {
    const { prototype } = Lib().element.get_page().constructor;
    const { message } = prototype;
    prototype.message = function (name, ...more) {
      if (name === 'set_group_data') globalThis.told += 1;
      return message.call(this, name, ...more);
    };
  })()`);
  // Sets the count back before handing over the list, so that told covers one change. Without a
  // start at 0, adding to it would give NaN.
  const show = (count: number) =>
    page.evaluate(`(() => {
      globalThis.told = 0;
      const items = Array.from({ length: ${count} }, (_, at) => 'item ' + at);
      const list = Lib().db_instance().static_list('text', items);
      Lib().element.get_page().children[0].message('set_list_data', list);
    })()`);
  await show(600);
  await expect(shown(page, 'all')).toHaveCount(600);
  await show(601);
  await expect(shown(page, 'all')).toHaveCount(601);
  // The second list repeats 'item 0' to 'item 599' and adds 'item 600'. The 600 cells that kept
  // their item must not be told again.
  expect(await page.evaluate('told')).toBe(1);
});

test('lists look the same whether hooks draw them or components', async ({ page, server }) => {
  const elements = in_turn(
    list('grid', 8, { ...sized(100), rows: 2, columns: 3, separator_style: 'solid' }),
    list('wraps', 30, {
      ...sized(200),
      ...free,
      scroll_direction: 'flex_row',
      cell_min_width_css: '20%',
      cell_min_height_css: '40px',
      row_cell_gap: 4,
      column_cell_gap: 8,
    }),
  );
  const looks = [];
  // The version chooses the way of drawing: 20 uses hooks, 30 components. The pictures are then
  // compared byte by byte, so one differing pixel fails the test.
  for (const kestro_version of [20, 30]) {
    const pages = [web_page('index', {}, { elements })];
    await open_page(page, server, { pages, settings: { kestro_version } });
    await expect(page.locator('.group-item:visible').last()).toHaveText('30');
    looks.push(await page.screenshot());
  }
  expect(looks[0]?.equals(looks[1] as Buffer)).toBe(true);
});

const of_row = (...messages: Stored[]) =>
  value('ElementAncestor', { ancestor_type: 'TableCrossAxis', fetch_data: true }, ...messages);
const column = (id: string, axis_index: number, properties: Stored) =>
  element('TableMainAxis', id, { axis_index, ...properties });
/**
 * Takes cells as column id to words and names them from both ids: column 'fits' in 'rows' gives
 * the cell 'rows_fits' and the text 'rows_fits_text'. The tests use these names as class
 * selectors, so the pattern can't change alone.
 */
const row = (id: string, axis_index: number, properties: Stored, cells: Record<string, unknown>) =>
  element(
    'TableCrossAxis',
    id,
    { axis_index, fit_height: true, min_height_css: '20px', ...properties },
    {
      elements: Object.entries(cells).map(([column_id, words]) =>
        element(
          'TableCell',
          `${id}_${column_id}`,
          { cell_main_axis_id: column_id, container_layout: 'row' },
          { elements: [text(`${id}_${column_id}_text`, words, { fit_width: true })] },
        ),
      ),
    },
  );

/** Three columns: one of a fixed width, one as wide as what it holds, and one that takes the rest. */
const table = (count: number, properties: Stored, rows: Stored) => {
  // Makes some cells of the column 'fits' wider than the rest: 37 becomes '3seven', while 36 stays
  // '36'. Head and rows must then share a width that a few rows decide.
  const longer = of_row({ name: 'find_replace', properties: { find: '7', replace: 'seven' } });
  return element(
    'Table',
    'table',
    { group_type: 'text', data_source: numbers(count), ...properties },
    {
      elements: [
        column('fixed', 0, { single_width: true, min_width_css: '80px' }),
        column('fits', 1, { fit_width: true, min_width_css: '10px' }),
        column('rest', 2, { fit_width: false, min_width_css: '50px' }),
        row('head', 0, { make_sticky: true }, { fixed: 'A', fits: 'B', rest: 'C' }),
        row(
          'rows',
          1,
          { cross_axis_repeat: true, ...rows },
          {
            fixed: of_row(),
            fits: longer,
            rest: of_row(),
          },
        ),
      ],
    },
  );
};

/** Where the cells of a row begin, and where the last one ends. */
const borders = (page: Page, row_of_page: string) =>
  page.locator(`${row_of_page} > .TableCell`).evaluateAll((cells) => {
    // Three cells give four numbers. A cell that isn't laid out measures 0, and the right edge
    // stays unrounded, so it has to match exactly.
    const boxes = cells.map((cell) => cell.getBoundingClientRect());
    return [...boxes.map(({ left }) => Math.round(left)), boxes.at(-1)?.right];
  });

test('the columns of a table keep in line, and its head in sight', async ({ page, server }) => {
  const elements = in_turn(table(40, sized(200), {}), text('hide'));
  const workflows = [on_tap('hide', ['HideElement', { element_id: 'fits' }])];
  await open_page(page, server, { pages: [web_page('index', {}, { elements, workflows })] });
  const rows = shown(page, 'table');
  await expect(rows).toHaveCount(40);
  // The width depends on the fonts at hand, so it is read from the page. Entry 37 holds '3seven',
  // one of the long texts.
  const widest = await page.locator('.entry-37 .rows_fits_text').evaluate((one) => one.scrollWidth);
  // The first column takes 80px and 1px lies between columns, so the second begins at 81. If the
  // widest text measured 40, the third would begin at 81 + 40 + 1 = 122. The last column fills
  // what remains up to 390.
  const in_line = [0, 81, 81 + widest + 1, 390];
  await expect.poll(() => borders(page, '.head')).toEqual(in_line);
  for (const entry of ['.entry-1', '.entry-37', '.entry-40']) {
    expect(await borders(page, entry)).toEqual(in_line);
  }
  const strip = await page.locator('.TableMainAxis.fits').boundingBox();
  expect([strip?.x, Math.round(strip?.width ?? 0)]).toEqual([81, widest]);

  await page.locator('.table').evaluate((node) => node.scrollTo(0, 1e6));
  await expect(page.locator('.head')).toBeInViewport();
  expect((await page.locator('.head').boundingBox())?.y).toBe(0);
  await expect(rows.last()).toBeInViewport();

  await page.getByText('hide').click();
  await expect(page.locator('.entry-1 .rows_fits')).toBeHidden();
  // The hidden cell has no box and reports 0, the second number. The third column moves to 81,
  // where the hidden one began, and still ends at 390.
  await expect.poll(() => borders(page, '.entry-40')).toEqual([0, 0, 81, 390]);
});

test('where people write from right to left, lists and tables begin at the right; their cells are as they were drawn', async ({
  page,
  server,
}) => {
  const cells = { container_layout: 'row', separator_style: 'solid', separator_width: 2 };
  const elements = in_turn(list('grid', 3, { ...cells, rows: 1, columns: 3 }), table(2, fits, {}));
  const settings = { text: { he_il: { USER_TEXTS: {} } } };
  const pages = [web_page('index', {}, { elements })];
  await open_page(page, server, { pages, settings }, 'index?lang=he_il');
  await expect(shown(page, 'grid')).toHaveText(['1', '2', '3']);
  // The side is passed as an argument because the callback runs in the browser and can't see the
  // variables of the test.
  const ends = (selector: string, side: 'left' | 'right') =>
    page
      .locator(selector)
      .evaluateAll(
        (all, of) => all.map((one) => Math.round(one.getBoundingClientRect()[of])),
        side,
      );
  // Two lines of 2px leave (390 - 4) / 3 = 128.67px inside each cell. The first begins at 261.33,
  // the second 130.67 further left, the third at 0. The texts begin at the same places, since the
  // lines lie to their right.
  expect(await ends('.grid > .group-item', 'left')).toEqual([261, 131, 0]);
  expect(await ends('.grid .number', 'left')).toEqual([261, 131, 0]);
  const lines = await shown(page, 'grid').evaluateAll((all) =>
    all.map((cell) => getComputedStyle(cell).borderRightWidth),
  );
  expect(lines).toEqual(['0px', '2px', '2px']);
  // A strip lies behind its cells.
  const columns = await ends('.head > .TableCell', 'right');
  // 80px and the pixel between columns put the second right edge at 390 - 81 = 309. The third
  // depends on the width of a text, so it is just compared between head, row and strips.
  expect(columns.slice(0, 2)).toEqual([390, 309]);
  expect(await ends('.entry-2 > .TableCell', 'right')).toEqual(columns);
  expect(await ends('.TableMainAxis', 'right')).toEqual(columns);
});

test('a table turns its pages, and a press on a row is told which item it shows', async ({
  page,
  server,
}) => {
  const fixed = { fixed_number_repeating_axis: true, fixed_number_repeating_axis_count: 3 };
  const elements = in_turn(
    table(8, fits, fixed),
    text('next'),
    group('told', 20, { group_type: 'text' }, { elements: [text('words', item)] }),
  );
  const workflows = [
    on_tap('next', ['ListShowNext', { element_id: 'table', wrap_around: true }]),
    on_tap('rows', ['DisplayGroupData', { element_id: 'told', data_source: of_row() }]),
    on_tap('head', ['ListGoToPage', { element_id: 'table', page: 1 }]),
  ];
  await open_page(page, server, { pages: [web_page('index', {}, { elements, workflows })] });
  const first = page.locator('.rows_fixed:visible');
  await expect(first).toHaveText(['1', '2', '3']);
  await page.getByText('next').click();
  await expect(first).toHaveText(['4', '5', '6']);
  await page.getByText('next').click();
  // Two items are left for a page of three, so it is filled from before and shows 6 again. From
  // here wrap_around leads back to 1.
  await expect(first).toHaveText(['6', '7', '8']);
  await first.nth(1).click();
  await expect(page.locator('.words')).toHaveText('7');
  await page.getByText('next').click();
  await expect(first).toHaveText(['1', '2', '3']);
  await page.getByText('next').click();
  await expect(first).toHaveText(['4', '5', '6']);
  await page.locator('.head').click();
  await expect(first).toHaveText(['1', '2', '3']);
});

test('a table of thousands shows those that somebody scrolls to, also where the page does', async ({
  page,
  server,
}) => {
  // With 'fits' the table grows and the page scrolls; with 300px the table scrolls by itself. Rows
  // have to follow in both cases.
  for (const size of [fits, sized(300)]) {
    const elements = [table(3000, size, {})];
    await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
    const rows = shown(page, 'table');
    await expect(rows.first()).toBeVisible();
    await page.waitForTimeout(300);
    const at_first = await rows.count();
    expect(at_first).toBeLessThan(1000);
    // The wheel acts on what lies under the pointer, so the pointer must rest on the table first.
    // Each try below turns the wheel again, until more than 50 rows have joined.
    await rows.first().hover();
    await expect(async () => {
      await page.mouse.wheel(0, 1000);
      expect(await rows.count()).toBeGreaterThan(at_first + 50);
    }).toPass();
    // Asks for rows far down without scrolling. 601 has no 7, so find_replace leaves it alone and
    // the three cells together read 601601601.
    await page.evaluate(
      "Lib().element.get_page().find_instance_by_id_no_retry('rows').message('draw_till', 600)",
    );
    await expect(page.locator('.entry-601')).toHaveText('601'.repeat(3));
  }
});

test('the canvas of the editor repeats what an author works on, and reads no list', async ({
  page,
  server,
}) => {
  const elements = in_turn(table(40, sized(200), {}), list('grid', 8, { ...sized(100), rows: 2 }));
  const pages = [web_page('index', {}, { elements })];
  await open_page(page, server, { pages }, 'index?mode=edit');
  // The row has three cells, and below it is found repeated three times. That number doesn't come
  // from the 40 items, nor do the grid's three cells from its 8.
  await expect(page.locator('#rows > [data-element]')).toHaveCount(3);
  await expect(page.locator('.rows_fixed')).toHaveCount(3);
  const left = (selector: string) =>
    page
      .locator(selector)
      .first()
      .evaluate((node) => node.getBoundingClientRect().x);
  await expect
    .poll(async () => (await left('[data-element=head_rest]')) - (await left('.rows_rest')))
    .toBe(0);
  await expect(page.locator('#grid .number')).toHaveCount(3);
});

test('where hooks draw, a table says that it can’t be shown, and the page goes on', async ({
  page,
  server,
}) => {
  const elements = in_turn(table(3, {}, {}), text('below'));
  const pages = [web_page('index', {}, { elements })];
  await open_page(page, server, { pages, settings: { kestro_version: 20 } });
  await expect(page.getByText('Incompatible: Table Element')).toBeVisible();
  await expect(page.getByText('below')).toBeVisible();
});

test('the first message of an empty list shows at once, also without a connection', async ({
  page,
  server,
}) => {
  // The search wants messages of the room 'hall'. The room_text that the button sends has to match
  // this, or the new message wouldn't belong to the list.
  const messages = element(
    'RepeatingGroup',
    'chat',
    {
      group_type: 'custom.message',
      container_layout: 'column',
      ...free,
      ...fits,
      show_all_items: true,
      data_source: value('Search', {
        type_to_find: 'custom.message',
        sort_field: 'Created Date',
        constraints: { 0: { key: 'room_text', constraint_type: 'equals', value: 'hall' } },
      }),
    },
    { elements: [text('words', value('ElementParent', {}, { name: 'text_text' }))] },
  );
  const said = { 0: { key: 'text_text', value: 'Hello' }, 1: { key: 'room_text', value: 'hall' } };
  const send = on_tap('send', ['NewThing', { thing_type: 'custom.message', initial_values: said }]);
  const field = (display: string) => ({ display, value: 'text' });
  const everyone = { permissions: { view_all: true, search_for: true } };
  const message = {
    display: 'Message',
    fields: { text_text: field('text'), room_text: field('room') },
    privacy_role: { everyone },
  };
  const index = web_page(
    'index',
    {},
    { elements: in_turn(text('send'), messages), workflows: [send] },
  );
  await open_page(page, server, { pages: [index], user_types: { message } });
  // The empty result has to be in before requests are cut off, or the list might still be waiting
  // for its first answer.
  await page.waitForLoadState('networkidle');
  // From here on, requests with these words in their address fail, so a message on show can't come
  // from a new search they would carry.
  await page.route(/elasticsearch|workflow|user\/hi/, (route) => route.abort());
  // The first round takes the list from empty to one, the second to two. The words are equal, so
  // messages must not be merged by their text.
  for (const sent of [['Hello'], ['Hello', 'Hello']]) {
    await page.getByText('send').click();
    await expect(shown(page, 'chat')).toHaveText(sent, { timeout: 20_000 });
  }
});

test('who sorts a list sees how it begins, and one that only grows stays where its reader is', async ({
  page,
  server,
}) => {
  const books = value('Search', {
    type_to_find: 'custom.book',
    sort_field: 'title_text',
    descending: told_by('index', 'custom.turned_'),
  });
  const elements = in_turn(
    text('turn'),
    element(
      'RepeatingGroup',
      'books',
      {
        group_type: 'custom.book',
        data_source: books,
        container_layout: 'column',
        ...free,
        ...sized(200),
        cell_min_width_css: '300px',
        cell_min_height_css: '50px',
      },
      { elements: [text('title', value('ElementParent', {}, { name: 'title_text' }))] },
    ),
  );
  const custom_states = { turned_: { display: 'turned', value: 'boolean', default_val: false } };
  const workflows = [on_tap('turn', set_states('index', { turned_: true }))];
  const pages = [web_page('index', {}, { elements, workflows, custom_states })];
  await open_page(page, server, { pages, user_types });
  const list = page.locator('.books');
  // The end of the list moves as more cells are drawn. Scrolling again on each try gets to the
  // true end, where Walden stands.
  await expect(async () => {
    await list.evaluate((node) => node.scrollTo(0, node.scrollHeight));
    await expect(page.getByText('Walden')).toBeInViewport({ timeout: 300 });
  }).toPass();
  const top = () => list.evaluate((node) => node.scrollTop);
  const left_at = await top();
  expect(left_at).toBeGreaterThan(300);
  // Zorba sorts after Walden and so joins below the reader. It gets attached, while the scroll
  // position must stay the same to the pixel.
  server.write([{ id: 'last', type: 'custom.book', changes: { title_text: 'Zorba' } }]);
  await expect(page.getByText('Zorba')).toBeAttached();
  expect(await top()).toBe(left_at);
  // Turning the sort round puts Zorba first. The list has to return to 0, or its reader would be
  // left somewhere inside a new order.
  await page.getByText('turn').click();
  await expect(page.getByText('Zorba')).toBeInViewport();
  expect(await top()).toBe(0);
});
