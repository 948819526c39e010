/*
 * Drives the editor through its buttons and its address, and checks that the two agree. Most tests
 * begin with `open_editor`, which loads a small app of two pages, then use `press` to act and
 * `see_place` to wait for the address that follows. Their steps build on each other, because each
 * press may add an entry to the browser's history. The font test calls a module inside the page
 * instead, and the last test opens a larger app and runs the editor's own checks on it.
 */
import type { Page } from '@playwright/test';
import type { RunningServer } from '../../example/server/server.ts';
import { expect, sign_in_author, test } from '../fixtures.ts';
import { element, serve, web_address, web_page } from '../views.ts';

/**
 * The id is also the text.
 */
const text = (id: string) => element('Text', id, { text: id });
const loaded = (id: string) => ({ id, type: 'PageLoaded', actions: {} });

/** Opens two pages, each with texts and workflows, in what stands in for the editor. */
async function open_editor(page: Page, server: RunningServer, address: string): Promise<void> {
  // "index" is what the editor shows when the address names no page, which is why several expected
  // places below have no `name`.
  const pages = [
    web_page('index', {}, { elements: ['a1', 'a2', 'a3'].map(text), workflows: [loaded('w1')] }),
    web_page('shop', {}, { elements: ['b1', 'b2'].map(text), workflows: [loaded('w2')] }),
  ];
  // Init scripts run before the page's own, so the app's data are there when the editor starts.
  // Added after `goto`, they would come too late.
  await page.addInitScript(
    (app_data) => {
      globalThis.example_page_properties = { app_data };
    },
    serve(server, { pages }),
  );
  await sign_in_author(page.context(), server);
  await page.goto(web_address(server, 'editor') + address);
  // The editor's global appears some time after the page has loaded, and the tests use it and its
  // buttons straight away.
  await page.waitForFunction(() => !!globalThis.editor);
}

/**
 * Exact, because "Create" would otherwise match "Create a new type..." too, and a click on two
 * matches fails.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

/** The address's own fields, once they are these. */
const see_place = (page: Page, place: Record<string, string>) =>
  expect
    .poll(() => Object.fromEntries(new URL(page.url()).searchParams))
    .toEqual({ id: 'small-app', ...place });

const DESIGN = '/page?id=small-app&tab=Design';

test('who comes back to a page finds selected what was, and can go back step by step', async ({
  page,
  server,
}) => {
  await open_editor(page, server, DESIGN);
  await press(page, 'a1');
  await press(page, 'a2');
  await press(page, 'shop');
  await press(page, 'b1');
  await see_place(page, { tab: 'Design', name: 'shop', elements: 'b1' });
  await press(page, 'index');
  // Nobody selected anything since coming back: "a1-a2" is what was selected when "index" was
  // left. A second press adds to the selection, and the ids are joined by a hyphen.
  await see_place(page, { tab: 'Design', name: 'index', elements: 'a1-a2' });
  // A list in `toHaveText` fixes number and order, so this also says that no other button is
  // pressed.
  await expect(page.getByRole('button', { pressed: true })).toHaveText([
    ...['index', 'Design', 'a1', 'a2'],
  ]);

  // The history by now is: start, a1, a1-a2, shop, shop with b1, index with a1-a2. One step back
  // leads to shop with b1.
  await page.goBack();
  await see_place(page, { tab: 'Design', name: 'shop', elements: 'b1' });
  // Two steps, past the bare "shop", to the entry made before any page was pressed; hence there is
  // no `name` in it.
  await page.goBack();
  await page.goBack();
  await see_place(page, { tab: 'Design', elements: 'a1-a2' });
  // Two more steps, past "a1" alone, to the start, where nothing is selected.
  await page.goBack();
  await page.goBack();
  await see_place(page, { tab: 'Design' });
  await expect(page.getByRole('button', { name: 'a1', pressed: false })).toBeVisible();
});

test('a selection that is cleared stays so, and other tabs keep theirs', async ({
  page,
  server,
}) => {
  await open_editor(page, server, DESIGN);
  await press(page, 'a1');
  await press(page, 'Workflow');
  // The selected element leaves the address along with its tab, and comes back with it further
  // down.
  await see_place(page, { tab: 'Workflow' });
  await press(page, 'Page is loaded');
  await expect(page.locator('[data-id=w1]')).toBeFocused();
  await see_place(page, { tab: 'Workflow', wf_item: 'w1' });
  await press(page, 'Design');
  await see_place(page, { tab: 'Design', elements: 'a1' });
  // A press on what is selected already takes it out of the selection.
  await press(page, 'a1');
  await see_place(page, { tab: 'Design' });
  // Goes away and comes back, which would bring "a1" up again if the emptied selection were not
  // remembered as empty.
  await press(page, 'shop');
  await press(page, 'index');
  await press(page, 'Workflow');
  // The workflow was selected before the change of pages, which took place on the other tab, and
  // is still found.
  await see_place(page, { tab: 'Workflow', name: 'index', wf_item: 'w1' });
  await press(page, 'Design');
  await see_place(page, { tab: 'Design', name: 'index' });
});

test('the editor hears when the author is there, and from where he came', async ({
  page,
  server,
}) => {
  await open_editor(page, server, DESIGN);
  await press(page, 'a1');
  await see_place(page, { tab: 'Design', elements: 'a1' });
  /** Goes there; gives the selection in the address once that is reached, and the one before. */
  const go = (changes: Record<string, string>, options?: object) =>
    page.evaluate(
      ([changes, options]) =>
        new Promise((resolve) => {
          // Called only in the callback, so both values are read after the change of address and
          // not before it.
          const read = () => [
            globalThis.editor?.getEditorSearchParam('elements'),
            globalThis.editor?.previousSearch('elements'),
          ];
          globalThis.editor?.setEditorSearchParams(changes, options, () => resolve(read()));
        }),
      [changes, options] as const,
    );
  expect(await go({ elements: 'a2' })).toEqual(['a2', 'a1']);
  // Nothing changes, so nobody has to wait.
  expect(await go({ elements: 'a2' }, { scroll: false })).toEqual(['a2', 'a1']);
  // Replacing puts "a3" where "a2" was in the history, so the selection before it is still "a1".
  expect(await go({ elements: 'a3' }, { replace: true })).toEqual(['a3', 'a1']);
  // One step is enough to reach "a1", because "a2" left no entry behind.
  await page.goBack();
  await see_place(page, { tab: 'Design', elements: 'a1' });
  // The address is there already, but the callback has to come all the same; without it the
  // promise would stay open and the test would time out.
  expect(await go({ elements: 'a1' })).toEqual(['a1', null]);
});

test('a new data type is made from the dropdown that wants one', async ({ page, server }) => {
  await open_editor(page, server, DESIGN);
  // The second round shows that the dropdown takes a new type when it already holds one, and that
  // the form opens again.
  for (const name of ['Poem', 'Ode']) {
    await press(page, 'Create a new type...');
    await page.getByLabel('Name').fill(name);
    await press(page, 'Create');
    await expect(page.getByLabel('New type')).toHaveText(name);
    await expect(page.getByLabel('Name')).toBeHidden();
  }
});

test('an author sees fonts before he chooses them, and hears which can not be shown', async ({
  page,
  server,
}) => {
  await open_editor(page, server, '/page?id=small-app');
  const address = `${web_address(server, 'editor')}/fonts/figtree/400Regular/Figtree_400Regular.ttf`;
  const shown = await page.evaluate(async (address) => {
    const { load_for_preview, check_font_valid } =
      globalThis.safe_require.safe_require('./webfonts');
    // Puts one font into the catalogue, with its file on the test's own server, before
    // `load_for_preview` looks for it.
    Object.assign(globalThis.Lib() ?? {}, {
      font_catalogue: [{ family: 'Figtree', files: { regular: address } }],
    });
    // "Arial" has no entry in this catalogue, and the callback still has to come.
    await new Promise<void>((resolve) => load_for_preview(['Figtree:::regular', 'Arial'], resolve));
    const previews = [...document.fonts].map(({ family, status }) => `${family} ${status}`);
    // The style sheet declares the family "Mine" whatever `family` is asked for, so that a wrong
    // name can be tried with a good file.
    const check = (family: string, source: string) =>
      new Promise((resolve) => {
        const style = `@font-face { font-family: Mine; src: url("${source}") }`;
        // Encoded, since the quotes, spaces and braces of the style would not survive in a data
        // address as they are.
        const sheet = `data:text/css,${encodeURIComponent(style)}`;
        const answer = (is_good: boolean) => () => resolve(is_good);
        check_font_valid(family, sheet, answer(true), answer(false));
      });
    // The checks run one after the other: a missing file, a family the sheet does not declare, and
    // last the good pair, which has to pass although "Mine" failed before.
    return [
      previews.at(-1),
      await check('Mine', `${address}.missing`),
      await check('Other', address),
      await check('Mine', address),
    ];
  }, address);
  expect(shown).toEqual(['Figtree loaded', false, false, true]);
});

test('the editor shows the reading list whole, and finds nothing wrong with it', async ({
  page,
  server,
}) => {
  await sign_in_author(page.context(), server);
  await page.goto(`${web_address(server, 'editor')}/page?id=example&tab=Design&name=Home`);
  await expect(page.getByText('Everybody’s books')).toBeVisible();
  // Of a reusable element, whose style comes later than the view.
  await expect(page.getByText("ElementParent's title").first()).toBeVisible();
  await expect(page.locator('[data-element=tab_my_list]')).toContainText('My list');

  // Gathers the elements and events of all pages and reusable elements, and runs the check on
  // each. The count over 50 is there because an empty list would have no issues either.
  const find_issues = `(() => {
    const { app, apptests } = Lib();
    const roots = [...app().pages(), ...app().custom_definitions()];
    const parts = roots.flatMap((root) => [...root.elements().to_array(), ...root.events()]);
    return [parts.length > 50, parts.flatMap(apptests.check_issues)];
  })()`;
  // Until all of the app is loaded it throws.
  await expect(async () => expect(await page.evaluate(find_issues)).toEqual([true, []])).toPass();
});
