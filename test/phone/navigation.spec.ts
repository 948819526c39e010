/*
 * Moves between views from inside the page and checks which one is current, what values it holds
 * and what becomes of those left behind. A script installed before each load offers `view` and
 * `send`, and `run` wraps code so that it can use them. `send` turns a message with a callback
 * into a promise, so one step can be awaited before the next; it gives the message of a failure,
 * or undefined. Views that a later `run` needs are kept on `globalThis`. Where buttons, tabs or
 * the keyboard matter, the tests act as a user would.
 */
import type { Page } from '@playwright/test';
import { height } from '../../example/app/parts/basics.ts';
import { on_tap, open_view, text, value } from '../../example/app/stored_forms.ts';
import { expect, see_view, test } from '../fixtures.ts';
import { element, group, open_app, view } from '../views.ts';

/** What the tests do in the page: they speak to a view as workflows do. */
const tools = `globalThis.tools = {
  view: () => Lib().native_bridge.currentView,
  /** Settles when the view calls back, with its failure if there is one. */
  send: (view, name, ...args) => new Promise((settle) => {
    const cb = (failure) => settle(failure?.message);
    const options = typeof args.at(-1) === 'object' ? { ...args.pop(), cb } : { cb };
    view.message(name, ...args, options);
  }),
}`;

/** The code may use the members of \`tools\`. */
const run = <T>(page: Page, code: string): Promise<T> =>
  page.evaluate(`(async ({ view, send }) => { ${code} })(tools)`);

const genre = { param_id: 'genre', param_name: 'Genre', editor_type: 'StaticValue' };
/**
 * A view that is opened without `param_genre` starts with `novel`.
 */
const parameters = { 0: { ...genre, default_value: 'novel', ktype_id: 'text' } };

const views = [view('shelf'), view('book', { parameters }), view('about')];

// Runs before the page's own scripts, which is possible because `Lib` is looked up only when
// `view` is called.
test.beforeEach(({ page }) => page.addInitScript(tools));

test('each view that opens has values of its own, and ends once its user has left it', async ({
  page,
  server,
}) => {
  await open_app(page, server, { views });
  await see_view(page, 'shelf');
  // `data` is pasted into the code as it stands, so callers pass the source of an object and not
  // the object itself.
  const open = (data: string) =>
    run(page, `await send(view(), 'push_page', 'book', { data: ${data} })`);
  // The data also has a `viewId` that names another view. It must not decide which view opens:
  // `book` is still expected.
  await open("{ param_genre: 'essay', viewId: 'about' }");
  await see_view(page, 'book');
  await run(page, 'globalThis.essays = view()');
  await open('{}');
  // Both views are `book`, so waiting for the name could succeed on the old one. Only the identity
  // of the object tells that the second has opened.
  await expect.poll(() => run(page, 'return view() !== essays')).toBe(true);
  await see_view(page, 'book');

  const genres = "return [essays, view()].map((one) => one.state('param_genre'))";
  expect(await run(page, genres)).toEqual(['essay', 'novel']);
  // Setting null is not the same as giving no value: the default does not come back, and the view
  // below keeps its own value.
  const set = "await send(view(), 'set_view_props', { data: { param_genre: null } })";
  expect(await run(page, `${set}; ${genres}`)).toEqual(['essay', null]);

  await run(page, "globalThis.left = view(); view().message('go_back')");
  // Going back must bring up the very view that was there before, not a new one with the same
  // name, and the one that was left must be destroyed.
  await expect.poll(() => run(page, 'return view() === essays && left.is_destroyed()')).toBe(true);
});

test('a view that lies under another one is seen again with all that has changed', async ({
  page,
  server,
}) => {
  const books = value('Search', { type_to_find: 'custom.book' }, { name: 'count' });
  const count = element('Text', 'count', { text: text(books, ' books'), fit_height: true });
  const shelf = view('shelf', {}, { elements: [count] });
  const add = on_tap('add', ['NewThing', { thing_type: 'custom.book' }], ['GoPrevious']);
  const button = element('Button', 'add', { text: 'Add', ...height(48) });
  const desk = view('desk', {}, { elements: [button], workflows: [add] });
  const everyone = { permissions: { view_all: true, search_for: true } };
  await open_app(page, server, {
    views: [shelf, desk],
    user_types: { book: { display: 'Book', fields: {}, privacy_role: { everyone } } },
  });
  // The pattern asks for digits, so the number has to be loaded before it is read as the starting
  // point.
  await expect(page.getByText(/\d+ books/)).toBeVisible();
  const before = (await page.getByText(/\d+ books/).textContent()) ?? '';
  await run(page, "await send(view(), 'push_page', 'desk')");
  await see_view(page, 'desk');
  // All texts that stand in any frame.
  await page.evaluate(`{
    globalThis.seen = new Set();
    const look = () => {
      for (const one of document.querySelectorAll('[dir=auto]')) {
        if (one.textContent.endsWith(' books') && one.checkVisibility()) seen.add(one.textContent);
      }
      requestAnimationFrame(look);
    };
    look();
  }`);
  await page.getByText('Add').click();
  await see_view(page, 'shelf');
  // Raises the number and keeps the words: `3 books` becomes `4 books`.
  const after = before.replace(/\d+/, (number) => String(Number(number) + 1));
  await expect(page.getByText(after)).toBeVisible();
  // The recorder starts while `desk` covers the shelf and notes only what is visible. If the old
  // number were shown for one frame on the way back, it would be here too.
  expect(await page.evaluate('[...seen]')).toEqual([after]);
});

test.describe('a workflow goes on after its user has left the view', () => {
  test('by closing a modal', async ({ page, server }) => {
    await open_app(page, server, { views });
    await see_view(page, 'shelf');
    await run(page, "await send(view(), 'push_page', 'book', { type: 'modal' })");
    await see_view(page, 'book');
    // Without a pause, as actions follow each other.
    await run(
      page,
      `const modal = view();
      modal.message('go_back');
      modal.message('go_back');
      await send(modal, 'push_page', 'about')`,
    );
    await see_view(page, 'about');
    // One step back from `about` leads to `shelf`. So the modal is gone although the workflow went
    // on from it, and the second `go_back` has not taken `shelf` away as well.
    await run(page, "view().message('go_back')");
    await see_view(page, 'shelf');
  });

  test('by a reset', async ({ page, server }) => {
    await open_app(page, server, { views });
    await see_view(page, 'shelf');
    await run(page, "await send(view(), 'push_page', 'book', { type: 'modal' })");
    await see_view(page, 'book');
    // Both messages are sent through the modal, although the first already resets what is open.
    // The name of the current view is read between them, since the second puts `book` on top.
    const seen = await run(
      page,
      `const modal = view();
      const running = u.MakeKey(null, 'a workflow');
      Lib().workflow.everything_done_key = () => running;
      await send(modal, 'push_page', 'about', { reset: true });
      const first = view().element_id();
      await send(modal, 'push_page', 'book', { data: { param_genre: 'map' } });
      return first`,
    );
    expect(seen).toBe('about');
    await see_view(page, 'book');
    // The data still reaches the new view, instead of its default `novel`, when the view that
    // sends it has been left.
    expect(await run(page, "return view().state('param_genre')")).toBe('map');
    await run(page, "view().message('go_back')");
    await see_view(page, 'about');
  });
});

test('each tab keeps the views that are open in it, and modals make way for it', async ({
  page,
  server,
}) => {
  // The id is also the visible text and the label, by which the tests find a tab. The view it
  // leads to is named separately.
  const tab = (id: string, target_view: string, order: number) =>
    element('TabItem', id, { target_view, order, text: id, label: id });
  const bar = element(
    'TabBar',
    'bar',
    {},
    {
      elements: [tab('first', 'shelf', 1), tab('second', 'about', 2)],
    },
  );
  const settings = { global_tab_bar: 'bar', initial_mobile_view: 'book' };
  await open_app(page, server, { views, settings, global_elements: [bar] });
  // No tab leads to the view that the app opens on.
  await see_view(page, 'book');
  const tab_bar = page.getByText('second');
  await expect(tab_bar).not.toBeInViewport();
  await run(page, "await send(view(), 'push_page', 'about', { type: 'modal' })");
  await see_view(page, 'about');
  // Undefined means that the view called back without a failure. That the modal is gone too is
  // seen in the next line.
  expect(await run(page, "return send(view(), 'navigate_to_tab', 'shelf')")).toBeUndefined();
  await see_view(page, 'shelf');
  await expect(tab_bar).toBeInViewport();
  // Nor does a screen reader find what lies beyond the screen.
  const tabs = page.getByRole('tab');
  await expect(tabs).toHaveCount(2);
  await run(page, "await send(view(), 'push_page', 'about', { type: 'modal' })");
  await expect(tabs).toHaveCount(0);
  await run(page, "view().message('go_back')");
  await expect(tabs).toHaveCount(2);
  // `book` can be opened but no tab leads to it, so the failure comes back as a message instead of
  // an exception.
  expect(await run(page, "return send(view(), 'navigate_to_tab', 'book')")).toBe(
    'Could not find tab item book',
  );
  // Opened on top of `shelf` in the first tab. When the test goes to the other tab and returns by
  // asking for `shelf`, it finds `book` still on top.
  await run(page, "await send(view(), 'push_page', 'book')");
  await see_view(page, 'book');
  await run(page, "await send(view(), 'navigate_to_tab', 'about')");
  await see_view(page, 'about');
  await run(page, "await send(view(), 'navigate_to_tab', 'shelf')");
  await see_view(page, 'book');
  // A workflow that goes to another tab opens its next view there.
  await run(
    page,
    `const began = view();
    await send(began, 'navigate_to_tab', 'about');
    await send(began, 'push_page', 'shelf')`,
  );
  await see_view(page, 'shelf');
  // `began` belongs to the first tab, but going back from the new view leads to `about`. So it was
  // opened in the tab that the workflow had changed to, not in its own.
  await run(page, "view().message('go_back')");
  await see_view(page, 'about');
});

test('the keyboard reaches what can be pressed, but nothing in a closed tab', async ({
  page,
  server,
}) => {
  // The group has no role of its own choosing here: it is the workflow on its tap that makes it
  // something to press and gives it a place in the tab order.
  const first = view(
    'first',
    {},
    {
      elements: [element('Input', 'note', { order: 1 }), group('card', 80, { order: 2 })],
      workflows: [on_tap('card', open_view('second'))],
    },
  );
  const tab = (target_view: string, order: number) =>
    element('TabItem', `tab_${target_view}`, { target_view, order, text: target_view });
  const bar = element('TabBar', 'bar', {}, { elements: [tab('first', 1), tab('second', 2)] });
  const second = view('second', {}, { elements: [element('Input', 'other')] });
  const settings = { global_tab_bar: 'bar' };
  await open_app(page, server, { views: [first, second], settings, global_elements: [bar] });
  await see_view(page, 'first');
  const focus = page.locator(':focus');
  await page.getByTestId('note').focus();
  await page.keyboard.press('Tab');
  await expect(focus).toHaveRole('button');
  // The focus goes from the field to the card, then to the first tab and to the second, so two
  // presses are needed from the card.
  await page.keyboard.press('Tab');
  await page.keyboard.press('Tab');
  await expect(focus).toHaveText('second');
  await page.keyboard.press('Enter');
  await see_view(page, 'second');
  await page.getByTestId('other').focus();
  // The field is the first thing to reach in this tab. One step back must leave the page's
  // elements altogether and not land on the card of the first tab, which is still open but out of
  // sight.
  await page.keyboard.press('Shift+Tab');
  await expect(focus).toHaveCount(0);

  await page.getByRole('tab', { name: 'first' }).click();
  await see_view(page, 'first');
  // Enter on the card has to run the same workflow as a tap, which opens `second` from within the
  // first tab.
  await page.getByRole('button').focus();
  await page.keyboard.press('Enter');
  await see_view(page, 'second');
});
