/*
 * Checks that what somebody does in a row belongs to the item shown there, not to the row's place.
 * The same kind of row is built as a list, a list under another version setting, a table and a
 * list of an older page, and one test runs over these ways. There `show` replaces the items from
 * within the page, and `seen` reads the visible rows back as short lines of text to compare. Two
 * further tests swap items beneath a resting pointer and record the height of a table's first row
 * while its page loads. `show` finds its target by the id 'list', so the lists built here must
 * keep that id.
 */
import type { Page } from '@playwright/test';
import { flowing } from '../../example/app/older_layout.ts';
import { type Identified, on_tap, type Stored, value } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { boxes, drawn, older_page } from '../older_pages.ts';
import { element, group, open_page, web_address, web_page, while_it } from '../views.ts';

const fits = { fit_height: true, min_height_css: '0px' };
const item = value('ElementParent');

/** What stands in each row: its item, a field, and details that a press on the box opens. */
const row = [
  element('Text', 'name', { text: item, order: 0, ...fits }),
  element('Input', 'note', { order: 1, min_height_css: '20px' }),
  group('opens', 20, { order: 2 }),
  group('details', 20, { order: 3, is_visible: false }),
];
/**
 * One workflow serves whichever row is pressed: it names 'details' without saying which row, and
 * the page has to take the one beside the pressed box.
 */
const workflows = [on_tap('opens', ['ShowElement', { element_id: 'details' }])];

const grid = element(
  'RepeatingGroup',
  'list',
  {
    group_type: 'text',
    container_layout: 'column',
    ...fits,
    show_all_items: true,
    fixed_rows: false,
    fixed_columns: false,
    cell_min_height_css: '60px',
  },
  { elements: row },
);
/**
 * Here a cell stands between the text and the repeated row, so the item is asked of the
 * 'TableCrossAxis' ancestor instead of the parent. The other three elements are the same as in the
 * list, through `row.slice(1)`.
 */
const table = element('Table', 'list', { group_type: 'text', ...fits }, {
  elements: [
    element('TableMainAxis', 'column', { axis_index: 0, min_width_css: '200px' }),
    element(
      'TableCrossAxis',
      'rows',
      { axis_index: 0, cross_axis_repeat: true, ...fits },
      {
        elements: [
          element(
            'TableCell',
            'cell',
            { cell_main_axis_id: 'column', container_layout: 'column' },
            {
              elements: [
                element('Text', 'name', {
                  text: value('ElementAncestor', {
                    ancestor_type: 'TableCrossAxis',
                    fetch_data: true,
                  }),
                  order: 0,
                  ...fits,
                }),
                ...row.slice(1),
              ],
            },
          ),
        ],
      },
    ),
  ],
} as Stored);

const page_of = (list: Identified) => web_page('index', {}, { elements: [list], workflows });

/**
 * An older page places things by numbers: the four elements stand side by side from 0 to 280 in a
 * list 300 wide, whose 80 px of height make 20 for each of 4 rows. The names handed to `flowing`
 * must be keys of the same object that holds the elements.
 */
function older(): Identified {
  const inside = {
    name: drawn('Text', [0, 0, 100, 20], { text: item }),
    note: drawn('Input', [100, 0, 100, 20]),
    ...boxes({ opens: [200, 0, 40, 20] }),
    details: drawn('Group', [240, 0, 40, 20], { is_visible: false }),
  };
  const list = drawn(
    'RepeatingGroup',
    [0, 0, 300, 80],
    { group_type: 'text', layout_style: 'show_all', columns: 1, rows: 4 },
    {
      elements: inside,
      responsive_data: flowing(300, inside, [[['name'], ['note'], ['opens'], ['details']]]),
    },
  );
  return older_page({ width: 300, height: 400 }, { list }, flowing(300, { list }, [[['list']]]), {
    workflows,
  });
}

/**
 * An entry gives the words for the test's title, the page, and settings where the way needs them.
 */
const ways: [string, Identified, Stored?][] = [
  ['a list', page_of(grid)],
  ['a list that hooks draw', page_of(grid), { kestro_version: 20 }],
  ['a table', page_of(table)],
  ['a list of an older page', older()],
];

const rows = (page: Page) => page.locator('.group-item:visible');
/** As others change the list. */
const show = (page: Page, ...items: string[]) =>
  page.evaluate(`Lib().element.get_page().find_instance_by_id_no_retry('list')
    .message('set_list_data', Lib().db_instance().static_list('text', ${JSON.stringify(items)}))`);

/** By row, in the order of the document: the item, what stands in the field, and whether details show. */
const seen = (page: Page) =>
  rows(page).evaluateAll((all) =>
    all.map((one) => {
      // A row without a field counts as one with an empty field.
      const { value = '' } = one.querySelector('input') ?? {};
      // The box that opens the details is a visible group itself, so one group is the normal state
      // and a second means that the details show.
      const boxes = [...one.querySelectorAll('.Group')].filter(
        (box) => getComputedStyle(box).visibility === 'visible' && box.getClientRects().length,
      );
      // `textContent` doesn't include what is typed in a field, so the value is added by hand. An
      // untouched row gives 'a ' and is trimmed to 'a'; a used one gives 'b half a w details'.
      return [one.textContent, value, ...(boxes.length > 1 ? ['details'] : [])].join(' ').trim();
    }),
  );

for (const [name, index, settings] of ways) {
  test(`what somebody does in a row of ${name} stays with the item, and goes with it`, async ({
    page,
    server,
  }) => {
    await open_page(page, server, { pages: [index], settings });
    // `show` calls into the running page through `Lib`, so it has to wait until the page element
    // exists.
    await page.waitForFunction('globalThis.Lib?.()?.element.get_page()');
    await show(page, 'a', 'b', 'c');
    await expect.poll(() => seen(page)).toEqual(['a', 'b', 'c']);
    // The first group in the row is the box that opens the details, here in the row of 'b'.
    await rows(page).nth(1).locator('.Group').first().click();
    const field = rows(page).nth(1).locator('input');
    await field.click();
    await page.keyboard.type('half a w');

    await show(page, 'x', 'a', 'b', 'c');
    await expect.poll(() => seen(page)).toEqual(['x', 'a', 'b half a w details', 'c']);
    // The keys go to whatever has the focus, not to a chosen row. 'ord' completes the word only if
    // the focus moved along with 'b' from the second row to the third.
    await page.keyboard.type('ord');
    await show(page, 'c', 'b', 'x', 'a');
    await expect.poll(() => seen(page)).toEqual(['c', 'b half a word details', 'x', 'a']);

    // Another page of the list, and back.
    await show(page, 'd', 'e', 'f');
    await expect.poll(() => seen(page)).toEqual(['d', 'e', 'f']);
    // With 'b' gone from the list its field is gone too, so these letters must not turn up in any
    // row.
    await page.keyboard.type('lost');
    await show(page, 'c', 'b', 'x', 'a');
    // What was typed and opened lasts only while the item stays in the list: 'b' comes back with
    // an empty field and closed details.
    await expect.poll(() => seen(page)).toEqual(['c', 'b', 'x', 'a']);
  });
}

test('an item that moves away from under the pointer is let go of', async ({ page, server }) => {
  const [red, blue] = ['rgb(255, 0, 0)', 'rgb(0, 0, 255)'];
  // The pressed look is expected to win over the hovered one, as a pressed box is hovered too.
  const looks = {
    0: while_it('is_hovered', { bgcolor: blue })[0],
    1: while_it('is_pressed', { bgcolor: red })[0],
  };
  const box = group('box', 30, { background_style: 'bgcolor', bgcolor: '#FFFFFF' });
  // Keeps the list's properties and its id, but puts a single box into the rows.
  const list = { ...grid, elements: { box: { ...box, states: looks } } };
  await open_page(page, server, { pages: [web_page('index', {}, { elements: [list] })] });
  await page.waitForFunction('globalThis.Lib?.()?.element.get_page()');
  const colours = () =>
    page
      .locator('.box:visible')
      .evaluateAll((all) => all.map((one) => getComputedStyle(one).backgroundColor));
  const white = 'rgb(255, 255, 255)';
  await show(page, 'a', 'b', 'c');
  await page.locator('.box').nth(1).hover();
  await expect.poll(colours).toEqual([white, blue, white]);
  await show(page, 'x', 'a', 'b', 'c');
  // The pointer hasn't moved, but 'x' has pushed 'a' under it. The second box is blue again, now
  // for another item, and 'b' in third place has to be white.
  await expect.poll(colours).toEqual([white, blue, white, white]);
  await page.mouse.down();
  await expect.poll(colours).toEqual([white, red, white, white]);
  await show(page, 'x', 'd', 'b', 'c');
  // 'd' has taken the place of the pressed 'a' while the button is still down. It is hovered but
  // was never pressed itself, so it must be blue and not red.
  await expect.poll(colours).toEqual([white, blue, white, white]);
});

test('the rows of a table come together, and none pushes the others away later', async ({
  page,
  server,
}) => {
  // Runs before the page's own scripts, so the rows are watched from their first frame on.
  await page.addInitScript(() => {
    const seen: number[] = [];
    Object.assign(globalThis, { first_rows: seen });
    const look = () => {
      const rows = document.querySelectorAll('.group-item[role=row]');
      // Notes the first row's height once per frame, as soon as there is more than one row. The
      // array is the same one that `first_rows` names, so the test can follow its growth.
      if (rows.length > 1) seen.push(rows[0]?.getBoundingClientRect().height ?? 0);
      if (seen.length < 20) requestAnimationFrame(look);
    };
    look();
  });
  await page.goto(`${web_address(server, 'elements')}/Table`);
  await expect.poll(() => page.evaluate('first_rows.length')).toBe(20);
  const heights = (await page.evaluate('first_rows')) as number[];
  // A height of 0 among the 20 measures would mean that a row stood in the table before it had its
  // room, and pushed the others down afterwards.
  expect(heights.filter((height) => !height)).toEqual([]);
});
