/*
 * Checks what a page puts on paper: lists printed past the part that scrolls, a mark where a list
 * is incomplete, and popups that run over several sheets. Two tests imitate printing with a
 * dispatched `beforeprint` event and print styles, and the third has the browser write a PDF. They
 * share one list of 150 guests whose items come from a text in the page, so it can be completed
 * without asking the server.
 */
import { type Identified, on_tap, type Stored, value } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { element, group, open_page, web_page } from '../views.ts';

const fits = { fit_height: true, min_height_css: '0px' };

/**
 * Serves both as the list's data and as the expected result. The names are joined and split by
 * commas, so none may hold one.
 */
const names = Array.from({ length: 150 }, (_, at) => `Guest ${at + 1}`);
const guests = value(
  'ArbitraryText',
  { arbitrary_text: names.join(',') },
  { name: 'split_by', properties: { separator: ',' } },
);
/**
 * At 200 pixels high with cells of at least 40, no more than five whole rows are in view.
 */
const scrolls = {
  container_layout: 'column',
  single_height: true,
  min_height_css: '200px',
  max_height_css: '200px',
  fixed_rows: false,
  fixed_columns: false,
  cell_min_height_css: '40px',
};
const list = element(
  'RepeatingGroup',
  'guests',
  { ...scrolls, group_type: 'text', data_source: guests, order: 1 },
  { elements: [element('Text', 'name', { text: value('ElementParent'), ...fits })] },
);

test('a list that scrolls is printed to its end, and nothing lies over it', async ({
  page,
  server,
}) => {
  const bar = element('FloatingGroup', 'bar', {
    ...fits,
    min_height_css: '60px',
    floating_reference: 'bottom',
  });
  const elements = [list, group('end', 60, { order: 2 }), bar];
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  // Exact, or 'Guest 50' and others would match too. That 'Guest 150' is absent shows that the
  // list has not drawn its end yet.
  await expect(page.getByText('Guest 5', { exact: true })).toBeVisible();
  await expect(page.getByText('Guest 150')).toHaveCount(0);
  await page.emulateMedia({ media: 'print' });
  // A printer waits for no other task.
  const printed = await page.evaluate(async () => {
    // Emulating print styles does not fire this event, so it is dispatched by hand.
    dispatchEvent(new Event('beforeprint'));
    // Awaiting undefined lets only promise callbacks run, no timers, frames or answers from the
    // server. The list has to be complete within these turns, and is read in the same call.
    for (let turn = 0; turn < 100; turn++) await undefined;
    return [...document.querySelectorAll<HTMLElement>('.guests .name')].map(
      (one) => one.textContent,
    );
  });
  expect(printed).toEqual(names);
  const box = async (selector: string) => {
    const { top, bottom } = await page
      .locator(selector)
      .evaluate((node) => node.getBoundingClientRect());
    return { top, bottom };
  };
  const last = await box('.name:text-is("Guest 150")');
  const end = await box('.end');
  // The group after the list starts below its last row, so the list has grown and does not spill
  // over what follows.
  expect(end.top).toBeGreaterThanOrEqual(last.bottom);
  // The bar floats at the bottom of a screen, but here it comes right after the content.
  expect((await box('.bar')).top).toBe(end.bottom);
});

/** With one column. */
const table = (properties: Stored, cell: Identified) =>
  element('Table', 'table', properties, {
    elements: [
      element('TableMainAxis', 'column', { axis_index: 0, min_width_css: '200px' }),
      element(
        'TableCrossAxis',
        'rows',
        { axis_index: 0, cross_axis_repeat: true, fit_height: true, min_height_css: '40px' },
        {
          elements: [
            element('TableCell', 'cell', { cell_main_axis_id: 'column' }, { elements: [cell] }),
          ],
        },
      ),
    ],
  });

test('paper tells of a list that it has not to its end', async ({ page, server }) => {
  const types = Object.entries({ few: 3, many: 300, table: 300 });
  const everyone = { permissions: { view_all: true, search_for: true } };
  const user_types = Object.fromEntries(
    types.map(([display]) => [display, { display, fields: {}, privacy_role: { everyone } }]),
  );
  // The shared list has order 1, so these follow as 2, 3 and 4. Their records are written before
  // the page opens and asks for them.
  const lists = types.map(([name, length], at) => {
    const type = `custom.${name}`;
    server.write(Array.from({ length }, (_, id) => ({ id: `${name}${id}`, type, changes: {} })));
    const data_source = value('Search', { type_to_find: type });
    const properties = { ...scrolls, group_type: type, data_source, order: at + 2 };
    const words = element('Text', 'name', { text: name, ...fits });
    return name === 'table'
      ? table(properties, words)
      : element('RepeatingGroup', name, properties, { elements: [words] });
  });
  const elements = [list, ...lists];
  await open_page(page, server, { pages: [web_page('index', {}, { elements })], user_types });
  // Printing may begin only once the first answers are there, or the lists would still be empty.
  await expect(page.locator('.many .name').first()).toBeVisible();
  await expect(page.locator('.table .name').first()).toBeVisible();
  await expect(page.locator('.few .name')).toHaveCount(3);
  // In this order, as a browser does it: on paper lists are longer, and would ask for more at once.
  await page.evaluate(async () => {
    dispatchEvent(new Event('beforeprint'));
    for (let turn = 0; turn < 100; turn++) await undefined;
  });
  await page.emulateMedia({ media: 'print' });
  const told = await page.evaluate(() =>
    ['guests', 'few', 'many', 'table'].map((name) => {
      const node = document.querySelector(`.${name}`) as Element;
      // Without such a pseudo-element the computed content is `none`, while a text comes back with
      // its quotes.
      return getComputedStyle(node, '::after').content;
    }),
  );
  // The guests need no server and 'few' has its 3 records. The two lists of 300 have only a part,
  // since no answer can arrive during the turns above.
  expect(told).toEqual(['none', 'none', '"…"', '"…"']);
});

test('what a popup holds goes on from sheet to sheet', async ({ page, server }) => {
  const popup = element(
    'Popup',
    'popup',
    { ...fits, container_layout: 'column', max_width_css: '100px' },
    {
      elements: [list],
    },
  );
  const open = element('Text', 'open', { text: 'Open', ...fits });
  const workflows = [on_tap('open', ['ShowElement', { element_id: 'popup' }])];
  await open_page(page, server, {
    pages: [web_page('index', {}, { elements: [open, popup], workflows })],
  });
  await page.getByText('Open').click();
  await expect(page.locator('.guests .name').first()).toBeVisible();
  // In print nobody has the time to place it anew, as on a screen.
  const sheets = (await page.pdf()).toString('latin1').match(/\/Type \/Page\b/g);
  // 150 cells of at least 40 pixels make 6000, more than a sheet holds. The word boundary in the
  // pattern keeps the PDF's `/Pages` nodes from being counted.
  expect(sheets?.length).toBeGreaterThan(1);
});
