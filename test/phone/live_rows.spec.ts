/** Lists that somebody else changes, while a reader types, chooses, swipes and taps in them. */
import type { Page } from '@playwright/test';
import { its, of_cell } from '../../example/app/parts/basics.ts';
import { type Identified, on_tap, text, told_by, value } from '../../example/app/stored_forms.ts';
import type { RunningServer } from '../../example/server/server.ts';
import { expect, see_view, test } from '../fixtures.ts';
import { element, group, open_app, view } from '../views.ts';

/**
 * Rows are sorted by their text, which equals the order of time only because hours and minutes
 * have two digits each. So `10:20` lands between `10:00` and `11:00`, and a test picks a row's
 * position by the time it writes.
 */
const slots = {
  group_type: 'custom.slot',
  data_source: value('Search', { type_to_find: 'custom.slot', sort_field: 'time_text' }),
};
const fields = { time_text: { display: 'time', value: 'text' } };
const everyone = { permissions: { view_all: true, search_for: true } };
const user_types = { slot: { display: 'Slot', fields, privacy_role: { everyone } } };

/**
 * The id is made from the time, which lets `remove` find the record again. Writing the same time
 * twice addresses one record, not two.
 */
const write = (server: RunningServer, ...times: string[]) =>
  server.write(
    times.map((time) => ({
      id: `slot ${time}`,
      type: 'custom.slot',
      changes: { time_text: time },
    })),
  );
const remove = (server: RunningServer, time: string) =>
  server.write([{ id: `slot ${time}`, type: 'custom.slot', changes: null }]);

const time = (properties = {}) =>
  element('Text', 'time', { text: its('time_text'), fit_height: true, ...properties });
const item = (type: string, elements: Identified[]) =>
  element(
    type,
    'row',
    { container_layout: 'column', group_type: 'custom.slot', fit_height: true },
    { elements },
  );

/**
 * Puts three rows in place before the app opens. Rows that a test writes before this call are
 * there from the start as well, while those written after it arrive as changes in an open list.
 */
async function open(
  page: Page,
  server: RunningServer,
  parts: Parameters<typeof view>[2],
  more = {},
) {
  write(server, '10:00', '11:00', '12:00');
  await open_app(page, server, { views: [view('slots', more, parts)], user_types });
  await see_view(page, 'slots');
}

const vertical = { view_type: 'vertical_list' };
const delete_button = group('delete', 40, {}, { elements: [element('Text', 'x', { text: 'X' })] });
/**
 * One workflow serves every row: what it deletes is asked of the cell in which the element was
 * used. Both the group and the swipe action below have the id `delete`, so it works for either.
 */
const deletes = on_tap('delete', ['DeleteThing', { to_delete: of_cell('VerticalListItem') }]);

/** As the document has them. */
const times = (page: Page) => page.getByText(/^\d\d:\d\d$/).allTextContents();

test('a choice stays with what was chosen, also in a list that nobody sees', async ({
  page,
  server,
}) => {
  const list = element(
    'SelectableList',
    'choices',
    { ...slots, dynamic_type: 'custom.slot', columns: 2, fixed_columns: true },
    { elements: [item('SelectableListItem', [time()])] },
  );
  const chosen = told_by('choices', { name: 'selected_choices' }, { name: 'time_text' });
  const told = element('Text', 'chosen', {
    text: text('Chosen: ', chosen),
    fit_height: true,
    order: 2,
  });
  await open(page, server, { elements: [list, told] });
  await page.getByText('11:00').click();
  await expect(page.getByText('Chosen: 11:00')).toBeVisible();
  // The new row sorts before the chosen one and moves it from the second place to the third. A
  // choice kept by position would now read 10:20.
  write(server, '10:20');
  await expect.poll(() => times(page)).toEqual(['10:00', '10:20', '11:00', '12:00']);
  await expect(page.getByText('Chosen: 11:00')).toBeVisible();
  // Once the list is hidden its rows leave the document, so no cell is there to notice the removal
  // that follows. The choice still has to become empty.
  await page.evaluate(`Lib().native_bridge.currentView.find_instance_by_id('choices').do_hide()`);
  await expect(page.getByText('12:00')).toHaveCount(0);
  remove(server, '11:00');
  await expect(page.getByText(/^Chosen:\s*$/)).toBeVisible();
});

test('what comes before the rows that somebody reads moves none of them; at the start it is in sight', async ({
  page,
  server,
}) => {
  // Adding 10 keeps two digits: the rows run from 13:10 to 13:59 and stand after the three that
  // `open` writes.
  write(server, ...Array.from({ length: 50 }, (_, minute) => `13:${minute + 10}`));
  const numbered = time({
    text: text(value('CurrentCellsIndex'), ': ', its('time_text')),
    min_height_css: '60px',
  });
  const list = element('VerticalList', 'list', slots, {
    elements: [item('VerticalListItem', [numbered])],
  });
  await open(page, server, { elements: [list] }, vertical);
  await expect(page.getByText('1: 10:00')).toBeInViewport();
  write(server, '09:00');
  // At the start of the list the new row takes number 1 and is shown without scrolling.
  await expect(page.getByText('1: 09:00')).toBeInViewport();

  const read = page.getByText('13:32');
  // Wheel events go to what lies under the pointer, so it has to be over the list first.
  await page.mouse.move(200, 400);
  // A wheel event does not wait for the scrolling it causes. Each try scrolls a bit further and
  // looks only briefly, until the row is in sight.
  await expect(async () => {
    await page.mouse.wheel(0, 400);
    await expect(read).toBeInViewport({ timeout: 200 });
  }).toPass();
  const place = async () => (await read.boundingBox())?.y;
  const before = await place();
  // Parsing stops at the colon. After 09:00, 10:00, 11:00 and 12:00 the row 13:10 has number 5, so
  // 13:32 has 27, and two rows written before it make that 29.
  const number = Number.parseInt((await read.textContent()) ?? '', 10);
  write(server, '08:00', '08:30');
  await expect(read).toHaveText(`${number + 2}: 13:32`);
  // The changed number proves that the new rows have arrived, so only now does an unchanged place
  // mean anything.
  expect(await place()).toBe(before);
  // A row that moves to the start takes nobody along.
  const above = page.getByText('13:31');
  const place_above = (await above.boundingBox())?.y;
  // The id keeps the old time while the sorted field changes, so the same record jumps from the
  // middle to the front, before 08:00. A list that held on to this row would scroll to the start
  // with it; the neighbour above shows that it does not.
  server.write([{ id: 'slot 13:32', type: 'custom.slot', changes: { time_text: '07:32' } }]);
  await expect(read).toHaveCount(0);
  expect((await above.boundingBox())?.y).toBe(place_above);
});

test('a list that grows while nobody scrolls has cells for its beginning alone, and can be read to its end', async ({
  page,
  server,
}) => {
  const list = element('VerticalList', 'list', slots, {
    elements: [item('VerticalListItem', [time({ min_height_css: '60px' })])],
  });
  await open(page, server, { elements: [list] }, vertical);
  for (let minute = 10; minute < 60; minute += 10) {
    // `minute` runs from 10 to 50, so five batches give 13:10 to 13:59. The markers run down from
    // 09:50 to 09:10, so each sorts before all rows that are there already.
    write(server, ...Array.from({ length: 10 }, (_, more) => `13:${minute + more}`));
    // What comes first tells that the others are there.
    write(server, `09:${60 - minute}`);
    await expect(page.getByText(`09:${60 - minute}`)).toBeVisible();
  }
  const children = "Lib().native_bridge.currentView.find_instance_by_id('list').children.length";
  // By now 3 + 50 + 5 = 58 rows exist, so fewer than 50 children means that some rows have no cell
  // yet.
  expect(await page.evaluate(children)).toBeLessThan(50);
  await page.mouse.move(200, 400);
  await expect(async () => {
    await page.mouse.wheel(0, 400);
    await expect(page.getByText('13:59')).toBeInViewport({ timeout: 200 });
  }).toPass();
  // With the end in sight, a row added behind it has to get a cell, and just one.
  write(server, '14:00');
  await expect(page.getByText('14:00')).toHaveCount(1);
});

test('a new row takes the cell of one that is gone, and is never seen with its words', async ({
  page,
  server,
}) => {
  // More than a page: the last that was loaded makes way.
  write(server, ...Array.from({ length: 50 }, (_, minute) => `13:${minute + 10}`));
  const list = element('VerticalList', 'list', slots, {
    elements: [item('VerticalListItem', [time({ min_height_css: '60px' })])],
  });
  await open(page, server, { elements: [list] }, vertical);
  await expect(page.getByText('10:00')).toBeInViewport();
  // Notes the text of the topmost row in each frame, but only when it differs from the last note.
  // The test for children leaves out containers, which have the same text as the row inside them.
  // Backslashes are doubled because the script is itself a template string. It starts after 10:00
  // is in sight, so that this is the first entry.
  await page.evaluate(`(() => {
    globalThis.firsts = [];
    const is_first = (node) => !node.children.length && /^\\d\\d:\\d\\d$/.test(node.textContent) && node.getBoundingClientRect().top < 60;
    const look = () => {
      const first = [...document.querySelectorAll('div')].find(is_first)?.textContent;
      if (first !== firsts.at(-1)) firsts.push(first);
      requestAnimationFrame(look);
    };
    look();
  })()`);
  write(server, '09:00');
  await expect(page.getByText('09:00')).toBeInViewport();
  // If the reused cell stood at the top with its old words for even one frame, a third entry would
  // lie between these two.
  expect(await page.evaluate('firsts')).toEqual(['10:00', '09:00']);
});

test('a second tap on "Delete" leaves the row that has moved up', async ({ page, server }) => {
  const list = element('VerticalList', 'list', slots, {
    elements: [item('VerticalListItem', [time(), delete_button])],
  });
  await open(page, server, { elements: [list], workflows: [deletes] }, vertical);
  // Measured once, before anything is deleted: when the first row goes, the button of the next one
  // moves to this very spot.
  const button = await page.getByText('X').first().boundingBox();
  const tap = () => page.mouse.click((button?.x ?? 0) + 5, (button?.y ?? 0) + 5);
  // Fixing the time stops only what `Date` tells. Timers go on, so the page still draws and
  // deletes while both taps seem to come at the same moment.
  const now = Date.now();
  // However slow the machine is, the second tap follows at once.
  await page.clock.setFixedTime(now);
  await tap();
  await expect.poll(() => times(page)).toEqual(['11:00', '12:00']);
  await tap();
  // That nothing happens cannot be polled for, as the first look would already succeed. The pause
  // gives a wrong deletion time to show.
  await page.waitForTimeout(500);
  expect(await times(page)).toEqual(['11:00', '12:00']);
  // Who presses a key knows what has the focus.
  await page.getByRole('button').first().press('Enter');
  await expect.poll(() => times(page)).toEqual(['12:00']);
  // One second later by the page's clock, a tap at the same spot counts again and deletes the last
  // row.
  await page.clock.setFixedTime(now + 1000);
  await tap();
  await expect.poll(() => times(page)).toEqual([]);
});

test('a swiped row stays open where it goes, and a new one in its place is closed', async ({
  page,
  server,
}) => {
  const action = element('SwipeAction', 'delete', {
    button_type: 'label',
    text: 'Delete',
    swipe_action_side: 'trailing',
    fit_width: true,
  });
  const list = element('VerticalList', 'list', slots, {
    elements: [item('VerticalListItem', [time(), action])],
  });
  await open(page, server, { elements: [list], workflows: [deletes] }, vertical);
  const row = page.getByText('10:00');
  const place = async (one: string) => (await page.getByText(one).boundingBox())?.x ?? 0;
  const start = await place('10:00');
  const box = await row.boundingBox();
  const [x, y] = [300, (box?.y ?? 0) + 5];
  await page.mouse.move(x, y);
  await page.mouse.down();
  // Ten steps give the drag a path instead of one jump, and after the pause the release comes from
  // a standstill.
  await page.mouse.move(x - 70, y, { steps: 10 });
  await page.waitForTimeout(200);
  await page.mouse.up();
  await expect.poll(() => place('10:00')).toBeLessThan(start - 20);
  write(server, '09:00');
  await expect.poll(() => times(page)).toEqual(['09:00', '10:00', '11:00', '12:00']);
  // The new row now stands where the swiped one was. If being open belonged to the place or the
  // cell, 09:00 would be shifted and 10:00 would not.
  expect([await place('09:00'), await place('11:00')]).toEqual([start, start]);
  expect(await place('10:00')).toBeLessThan(start - 20);
  // A click fails when its locator finds more than one element, so the closed rows must not offer
  // a button of this name.
  await page.getByRole('button', { name: 'Delete' }).click();
  await expect.poll(() => times(page)).toEqual(['09:00', '11:00', '12:00']);
});

test('the rows stand in the document as in the list, wherever it is scrolled', async ({
  page,
  server,
}) => {
  const list = element('VerticalList', 'list', slots, {
    elements: [item('VerticalListItem', [time({ min_height_css: '60px' })])],
  });
  // Minutes roll over into hours: 0 gives 10:00, 75 gives 11:15 and 139 gives 12:19. The three
  // times that `open` writes are among them and have the same ids.
  const hours = (count: number) =>
    Array.from(
      { length: count },
      (_, at) => `${10 + Math.floor(at / 60)}:${String(at % 60).padStart(2, '0')}`,
    );
  write(server, ...hours(140));
  await open(page, server, { elements: [list] }, vertical);
  await page.mouse.move(200, 400);
  const are_in_order = async () => {
    const found = await times(page);
    // The minimum length keeps an empty or barely filled list from passing. The strict comparison
    // also turns down a row that stands in the document twice.
    return found.length > 5 && found.every((one, at) => !at || one > (found[at - 1] as string));
  };
  await expect.poll(are_in_order).toBe(true);
  // Goes 3900 down and then 2600 back up, so that rows come into reach from below as well as from
  // above.
  for (const distance of [900, 1300, 1700, -1100, -1500]) {
    await page.mouse.wheel(0, distance);
    await page.waitForTimeout(100);
    await expect.poll(are_in_order).toBe(true);
  }
});

test('a list in a sheet is scrolled, and draws only what is near', async ({ page, server }) => {
  const list = element('VerticalList', 'list', slots, {
    elements: [item('VerticalListItem', [time({ min_height_css: '60px' })])],
  });
  // Here the sheet is the vertical list, not the view, so the list must follow the scrolling of
  // the sheet to know what is near.
  const sheet = element(
    'Sheet',
    'sheet',
    { container_layout: 'column', ...vertical },
    { elements: [list] },
  );
  const elements = [element('Button', 'open', { text: 'Open' }), sheet];
  const workflows = [on_tap('open', ['ShowElement', { element_id: 'sheet' }])];
  write(server, ...Array.from({ length: 50 }, (_, at) => `13:${at + 10}`));
  await open(page, server, { elements, workflows });
  await page.getByText('Open').click();
  await expect(page.getByText('10:00')).toBeInViewport();
  // Gives rows that are drawn late a chance to appear before they are counted. Of the 53 that
  // exist, fewer than 25 may be in the document.
  await page.waitForTimeout(500);
  expect((await times(page)).length).toBeLessThan(25);
  await page.mouse.move(200, 700);
  await expect(async () => {
    await page.mouse.wheel(0, 600);
    await expect(page.getByText('13:59')).toBeInViewport({ timeout: 200 });
  }).toPass();
});

test.describe('with a finger', () => {
  // Without touch support in the browser context, Playwright refuses `tap` and `touchscreen.tap`.
  test.use({ hasTouch: true });

  test('a tap opens a date picker, which stays, and asks for a field, which keeps the focus', async ({
    page,
    server,
  }) => {
    const elements = [
      element('DateInput', 'day', { placeholder: 'Which day?', order: 1 }),
      element('Input', 'name', { mandatory: true, placeholder: 'Your name', order: 2 }),
      element('Button', 'next', { text: 'Next', order: 3 }),
    ];
    const read_name = { text: told_by('name', { name: 'get_data' }) };
    await open(page, server, {
      elements,
      workflows: [on_tap('next', ['AlertShowMessage', read_name])],
    });
    await page.getByText('Which day?').tap();
    const picker = page.getByRole('button', { name: 'Confirm' });
    await expect(picker).toBeVisible();
    // Browsers follow a tap with mouse events and a click. The second look makes sure that none of
    // these has closed the picker again.
    await page.waitForTimeout(400);
    await expect(picker).toBeVisible();
    await page.touchscreen.tap(10, 10);
    await expect(picker).toHaveCount(0);

    const name = page.getByPlaceholder('Your name');
    // The field is mandatory and still empty, so the tap leads to it. Its focus is checked twice
    // because what follows the tap could take it away.
    await page.getByText('Next').tap();
    await expect(name).toBeFocused();
    await page.waitForTimeout(400);
    await expect(name).toBeFocused();

    // What was typed counts as done, as after a tap with a mouse.
    await page.keyboard.type('Ida');
    await page.getByText('Which day?').tap();
    await expect(name).not.toBeFocused();
  });
});
