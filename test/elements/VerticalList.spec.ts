/*
 * Fills the server with numbered books and checks how a list loads, scrolls, sorts and swipes its
 * rows. Some tests use the example page, others an app from `open_books` that has one list between
 * a top and a bottom line. Books must be written before the page opens where a test counts on them
 * from the start. What the screen can't tell is read from the instances in the page.
 */
import type { Page } from '@playwright/test';
import { definition } from '../../example/app/definition.ts';
import { its } from '../../example/app/parts/basics.ts';
import { on_tap, set_states, told_by, value } from '../../example/app/stored_forms.ts';
import { books, line, row } from '../../example/elements/list_parts.ts';
import type { RunningServer } from '../../example/server/server.ts';
import { expect, test } from '../fixtures.ts';
import { element, open_app, view } from '../views.ts';

/**
 * Counts from 1 and pads to three digits, so index 1 gives `002` and sorting by text is the same
 * as sorting by number.
 */
const number = (index: number) => String(index + 1).padStart(3, '0');

/** Their titles stand before those of all other books. */
const write_books = (server: RunningServer, count: number) =>
  server.write(
    Array.from({ length: count }, (_, index) => ({
      id: `1700000000005x${number(index).padStart(18, '0')}`,
      type: 'custom.book',
      changes: { title_text: `${number(index)} nights`, author_text: 'Shahrazad' },
    })),
  );

/**
 * This is source text and not a value: it is put into scripts, and the instance is looked up in
 * the page each time.
 */
const list = `Lib().native_bridge.currentView.find_instance_by_id('vertical_list')`;
/**
 * Gives the number of row instances and whether the list is still loading.
 */
const loaded = (page: Page) =>
  page.evaluate<[number, boolean]>(`[
    ${list}.children.filter(({ element }) => element.type() === 'GroupItem').length,
    ${list}.state('loading'),
  ]`);

test('a list loads as far as one screen below what is seen', async ({ page, server }) => {
  write_books(server, 80);
  await page.goto('/elements/VerticalList');
  await expect(page.getByText('All books')).toBeVisible();
  await expect(page.getByText('001 nights')).toBeVisible();
  // Climbs from the row to the first ancestor that scrolls, and gives its content in screens: 1800
  // high in a window of 800 is 2.25. Without such an ancestor it is 0, which keeps the poll
  // waiting.
  const screens = () =>
    page.getByText('001 nights').evaluate((row) => {
      let scroller = row.parentElement;
      while (scroller && getComputedStyle(scroller).overflowY !== 'auto') {
        scroller = scroller.parentElement;
      }
      return scroller ? scroller.scrollHeight / scroller.clientHeight : 0;
    });
  await expect.poll(screens).toBeGreaterThan(2);
  // One or two pages, as high as the fonts make them, and the item that tells that there are more.
  const [rows, is_loading] = await loaded(page);
  // That is 25 + 1 or 50 + 1.
  expect([26, 51]).toContain(rows);
  expect(is_loading).toBe(true);

  await page.mouse.move(200, 400);
  // One turn of the wheel isn't enough, as more rows load on the way. The short timeout lets it
  // turn again soon.
  await expect(async () => {
    await page.mouse.wheel(0, 2000);
    await expect(page.getByText('Walden')).toBeVisible({ timeout: 200 });
  }).toPass();
  await expect(page.getByText('That is all')).toBeVisible();
  await expect(page.getByText('001 nights')).toBeHidden();
  // All 100 rows still count as children, though the first is no longer shown: the instances stay
  // when their rows leave the screen.
  await expect.poll(() => loaded(page)).toEqual([100, false]);
});

async function open_books(
  page: Page,
  server: RunningServer,
  properties = {},
  workflows: object[] = [],
) {
  // Adds the place among its siblings to a line from the example's parts.
  const at = (order: number, id: string, { type, properties }: ReturnType<typeof line>) =>
    element(type, id, { ...properties, order });
  const title = at(0, 'title', line(its('title_text')));
  const elements = [
    at(0, 'above', line('The top')),
    element('VerticalListItem', 'item', { ...row, order: 1 }, { elements: [title] }),
    at(2, 'below', line('The bottom')),
  ];
  // The given properties win over those of `books`, so a test can bring its own search or
  // direction.
  const list = element('VerticalList', 'list', { ...books, ...properties }, { elements });
  const custom_states = { turned_: { display: 'turned', value: 'boolean' } };
  // The cast to `never` lets plain objects through the type check, so a mistake in a workflow
  // shows only when the test runs.
  const parts = { elements: [list], workflows: workflows as never, custom_states };
  const views = [view('books', { view_type: 'vertical_list' }, parts)];
  await open_app(page, server, { views, user_types: definition.user_types });
}

test('a tap on a row is for what the row shows, also after it showed something else', async ({
  page,
  server,
}) => {
  write_books(server, 80);
  // A workflow without actions is enough, because the test just records that it would run.
  const tap = { type: 'ButtonClicked', properties: { element_id: 'item' }, actions: {} };
  await open_books(page, server, {}, [{ id: 'tap', ...tap }]);
  await expect(page.getByText('001 nights')).toBeVisible();
  // Replaces the runner of workflows once the app is open, and notes the last three digits of the
  // id of the book on the tapped row. They equal the number in its title.
  await page.evaluate(`(() => {
    globalThis.tapped = [];
    Lib().workflow.run_workflows = async ({ element }) => {
      tapped.push(element.state('group_data')._id().slice(-3));
    };
  })()`);
  await page.getByText('002 nights').click();
  await page.mouse.move(200, 400);
  const later = page.getByText('045 nights');
  await expect(async () => {
    // Small turns, so that the wanted row isn't scrolled past between two looks.
    await page.mouse.wheel(0, 400);
    await expect(later).toBeInViewport({ timeout: 200 });
  }).toPass();
  await later.click();
  // Had a row kept the book that it showed before the scrolling, the second entry would be another
  // number.
  await expect.poll(() => page.evaluate('tapped')).toEqual(['002', '045']);
});

test('who sorts a list that he has scrolled sees how it begins', async ({ page, server }) => {
  write_books(server, 80);
  // The direction is read from a state of the view, so setting that state makes the list search
  // anew.
  const data_source = value('Search', {
    type_to_find: 'custom.book',
    sort_field: 'title_text',
    descending: told_by('books', 'custom.turned_'),
  });
  const turn = on_tap('item', set_states('books', { turned_: true }));
  await open_books(page, server, { data_source }, [turn]);
  await expect(page.getByText('001 nights')).toBeVisible();
  await page.mouse.move(200, 400);
  const later = page.getByText('045 nights');
  await expect(async () => {
    await page.mouse.wheel(0, 400);
    await expect(later).toBeInViewport({ timeout: 200 });
  }).toPass();
  await later.click();
  // `Walden` sorts after the numbered titles, so it comes near the start once the order is turned.
  // Seeing it along with the top line shows that the list has also scrolled back.
  await expect(page.getByText('Walden')).toBeInViewport();
  await expect(page.getByText('The top')).toBeInViewport();
});

test('a reversed list begins at the bottom, and is scrolled upwards', async ({ page, server }) => {
  write_books(server, 80);
  await open_books(page, server, { reverse_scroll: true });
  const y = async (text: string) => (await page.getByText(text).boundingBox())?.y ?? Number.NaN;
  // True if each text stands lower than the one before it. A text without a box gives NaN, with
  // which no comparison holds, so a missing one makes it false and the poll goes on.
  const are_in_order = async (...texts: string[]) => {
    const places = await Promise.all(texts.map(y));
    return places.every((place, at) => at === 0 || place > (places[at - 1] as number));
  };
  // The first book stands next to the bottom line, and the second above it.
  await expect.poll(() => are_in_order('002 nights', '001 nights', 'The bottom')).toBe(true);
  await expect(page.getByText('The bottom')).toBeInViewport();

  await page.mouse.move(200, 400);
  await expect(async () => {
    // A browser turns its wheel the other way in what lies upside down.
    await page.mouse.wheel(0, 1500);
    await expect(page.getByText('Walden')).toBeInViewport({ timeout: 200 });
  }).toPass();
  await expect.poll(() => are_in_order('The top', 'Walden')).toBe(true);
});

/**
 * Opens the example list and hands out the means to swipe one row and to tell its place. `start`
 * is measured before any swipe, as the x to which a closed row returns.
 */
async function open_row(page: Page) {
  await page.goto('/elements/VerticalList');
  const row = page.getByText('A Room with a View');
  const place = async () => Math.round((await row.boundingBox())?.x ?? Number.NaN);
  await expect(row).toBeVisible();
  const swipe = async (distance: number) => {
    const box = await row.boundingBox();
    if (!box) throw new Error('The row is not there');
    // Starts a little inside the row, but at least 30 from the left edge of the window, also when
    // the row itself begins further left.
    const [x, y] = [Math.max(30, box.x + 10), box.y + 5];
    await page.mouse.move(x, y);
    await page.mouse.down();
    await page.mouse.move(x + distance, y, { steps: 12 });
    // A finger that rests has no speed.
    await page.waitForTimeout(200);
    await page.mouse.up();
  };
  return { row, place, swipe, start: await place() };
}

test('a swiped row uncovers its actions, and a full swipe runs the outermost', async ({ page }) => {
  const { row, place, swipe, start } = await open_row(page);
  await swipe(70);
  const action = page.getByRole('button', { name: 'Read' });
  await expect(action).toBeVisible();
  const width = Math.round((await action.boundingBox())?.width ?? 0);
  // The finger moved by 70, yet the row comes to rest at the width of the button, so the action is
  // uncovered exactly.
  await expect.poll(place).toBe(start + width);

  // A tap on the row closes it and does nothing else.
  await row.click({ force: true });
  await expect.poll(place).toBe(start);

  // Begins from the closed row, which the poll above has awaited, and goes far enough to run the
  // action without a tap on it.
  await swipe(320);
  await expect(page.getByText('Well read!')).toBeVisible();
});

test('an action that is hidden leaves its row, and comes back when it is shown', async ({
  page,
}) => {
  const { row, place, swipe, start } = await open_row(page);
  // Calls the method on the `action_read` of every row that the list holds at that moment, and not
  // just of the swiped one.
  const turn = (message: 'do_hide' | 'do_show') =>
    page.evaluate(`${list}.children
      .filter(({ element }) => element.type() === 'GroupItem')
      .flatMap((cell) => cell.children)
      .filter((child) => child.element_id() === 'action_read')
      .forEach((action) => action.${message}())`);
  const action = page.getByRole('button', { name: 'Read' });
  await swipe(70);
  await expect(action).toBeVisible();
  await turn('do_hide');
  await expect(action).toHaveCount(0);
  // Closes the row, so that the next swipe starts from its usual place.
  await row.click({ force: true });
  await expect.poll(place).toBe(start);

  // Neither a short swipe nor a full one finds anything there.
  await swipe(320);
  // With no action to uncover or to run, the row must come back even after a swipe of 320.
  await expect.poll(place).toBe(start);
  await expect(page.getByText('Well read!')).toBeHidden();
  await turn('do_show');
  await expect(action).toHaveCount(1);
});
