/*
 * Draws small apps, built from stored elements, as web pages and checks what the browser makes of
 * them: places, sizes, visibility, errors, reusable elements and the views of the editor. A test
 * usually builds its elements, hands them to the server through open_page and then measures boxes
 * or looks for words. Some tests reach into the running page through Lib() to destroy it or to
 * show and hide elements. Where a window size isn't set, the expected numbers count on a page 390
 * pixels wide.
 */
import type { Page } from '@playwright/test';
import { value } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { element, group, open_page, reusable, view, web_address, web_page } from '../views.ts';

/**
 * Lets an element be as high as its content, with no least height that would add to the measured
 * places.
 */
const fits = { fit_height: true, min_height_css: '0px' };
/**
 * The words default to the id, so a test can find an element by the same name as text and as
 * class. Properties come last and may override the rest.
 */
const text = (id: string, words: unknown = id, properties = {}) =>
  element('Text', id, { text: words, ...fits, ...properties });

/** One after the other. */
const in_turn = (...elements: (ReturnType<typeof element> & { properties?: object })[]) =>
  elements.map((one, order) => ({ ...one, properties: { order, ...one.properties } }));

/** Where the element stands, and its size. */
const box = async (page: Page, name: string) =>
  (await page.locator(`.${name}`).boundingBox()) ?? { x: -1, y: -1, width: -1, height: -1 };

test('the reading list is a web page, which follows its window', async ({ page, server }) => {
  await page.setViewportSize({ width: 1000, height: 700 });
  await page.goto(web_address(server));
  await expect(page.getByText('The Moonstone')).toBeVisible();
  await expect(page.getByText('5 books').first()).toBeVisible();
  const hint = page.getByText('On a phone');
  await expect(hint).toHaveCount(0);
  const [newest, reading] = [await box(page, 'page_newest'), await box(page, 'page_reading')];
  // Side by side in the wide window: the same top, with the reading list further right. At 378
  // pixels, below, it has to stand lower than the newest book did.
  expect([reading.y, reading.x > newest.x]).toEqual([newest.y, true]);
  // Measured while there is plenty of room, to be compared with the narrow window: a title that
  // wrapped would be higher.
  const title = await box(page, 'page_newest_title');

  await page.setViewportSize({ width: 378, height: 700 });
  await expect(hint).toBeVisible();
  // No word of it breaks.
  expect((await box(page, 'page_newest_title')).height).toBe(title.height);
  expect((await box(page, 'page_reading')).y).toBeGreaterThan(newest.y);
});

/**
 * True above 600 pixels: the 390 of the first window and of the last do not meet it, the 800 in
 * between does.
 */
const is_wide = value(
  'PageData',
  { name: 'Current Page Width' },
  { name: 'greater_than', args: 600 },
);
/**
 * A state that makes its element visible as long as the condition holds, and lets it fall back to
 * its own is_visible afterwards.
 */
const while_wide = { 0: { name: 'wide', condition: is_wide, properties: { is_visible: true } } };

test('who leafs through the books of the web page sees one after the other', async ({
  page,
  server,
}) => {
  await page.goto(web_address(server));
  const cover = page.locator('.page_cover').getByAltText('Cover of The Moonstone');
  // The space in the title has to arrive encoded, as %20, in the address of the picture.
  await expect(cover).toHaveAttribute('src', /covers\/Mystery\/The%20Moonstone/);
  await expect(page.getByRole('button', { name: 'Newer' })).toBeHidden();
  await page.getByRole('button', { name: 'Older' }).click();
  await expect(page.locator('.page_newest_title')).not.toHaveText('The Moonstone');
  // The cover is looked up by its title, so a count of 0 means that the cover changed along with
  // the words and did not stay behind.
  await expect(cover).toHaveCount(0);
  await page.getByRole('button', { name: 'Newer' }).click();
  await expect(cover).toBeVisible();

  await page.locator('.page_shelf').getByAltText('Cover of Moby-Dick').click();
  await expect(page.locator('.page_newest_title')).toHaveText('Moby-Dick');
});

test('what is hidden is drawn when it is first seen, or at once when it keeps its room', async ({
  page,
  server,
}) => {
  // Two groups that differ in nothing but whether they give up their 50 pixels while hidden. The
  // text inside tells whether the content has been drawn.
  const hidden = (id: string, collapse_when_hidden: boolean) =>
    group(
      id,
      50,
      { is_visible: false, collapse_when_hidden },
      { states: while_wide, elements: [text(`in_${id}`)] },
    );
  const elements = in_turn(hidden('collapsed', true), hidden('roomy', false), text('last'));
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  const last = page.getByText('last');
  await expect(last).toBeVisible();
  // A count of 0 means not drawn at all, while the text in the roomy group, checked next, may
  // exist and is merely unseen.
  expect(await page.locator('.collapsed').count()).toBe(0);
  await expect(page.locator('.in_roomy')).toBeHidden();
  // The collapsed group takes 0 pixels and the roomy one 50, so the last text starts at 50. With
  // both shown it starts at 50 + 50 = 100.
  expect((await box(page, 'last')).y).toBe(50);

  await page.setViewportSize({ width: 800, height: 700 });
  await expect(page.getByText('in_collapsed')).toBeVisible();
  await expect(page.getByText('in_roomy')).toBeVisible();
  expect((await box(page, 'last')).y).toBe(100);
  await page.setViewportSize({ width: 390, height: 700 });
  // Once drawn, the content may stay in the document, so this asks whether it is hidden and not
  // whether it is gone.
  await expect(page.getByText('in_collapsed')).toBeHidden();
  expect((await box(page, 'last')).y).toBe(50);
});

test('each layout places its children', async ({ page, server }) => {
  // A box of 30 by 20 pixels, small enough that its place in a holder of 100 pixels in height
  // shows which rule put it there.
  const sized = (id: string, properties: object) =>
    group(id, 20, {
      single_width: true,
      min_width_css: '30px',
      max_width_css: '30px',
      ...properties,
    });
  const holder = (id: string, layout: string, ...elements: ReturnType<typeof group>[]) =>
    group(id, 100, { container_layout: layout }, { elements });
  // The second box is listed before the first, so their places in the row can come from the order
  // property but not from the order of the list.
  const elements = in_turn(
    holder('row', 'row', sized('second', { order: 2 }), sized('first', { order: 1 })),
    holder('relative', 'relative', sized('corner', { nonant_alignment: 'cc' }), sized('start', {})),
    holder('fixed', 'fixed', sized('placed', { top: 7, left: 9, width: 40, height: 30 })),
  );
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  await expect(page.locator('.placed')).toBeAttached();
  const places = async (...names: string[]) =>
    Promise.all(names.map((name) => box(page, name))).then((boxes) =>
      boxes.map(({ x, y }) => [x, y]),
    );
  // The holders start at 0, 100 and 200. In the row the second box follows the 30 pixels of the
  // first. The corner box ends at the right and bottom edges: 390 - 30 = 360 and 200 - 20 = 180.
  // The fixed one adds its own 9 and 7 to its holder: 0 + 9 and 200 + 7 = 207.
  expect(await places('first', 'second', 'corner', 'start', 'placed')).toEqual([
    [0, 0],
    [30, 0],
    [360, 180],
    [0, 100],
    [9, 207],
  ]);
});

for (const kestro_version of [20, 30]) {
  test(`a group grows with what it holds as far as it may, and then pushes nothing on: version ${kestro_version}`, async ({
    page,
    server,
  }) => {
    const text = 'Many words that need several lines. '.repeat(20);
    // Both groups start from 30 pixels and may grow. They differ in their greatest height: none
    // for the first, 60 pixels for the second.
    const growing = { single_height: false, min_height_css: '30px' };
    const box = (id: string, max_height_css: string | null, order: number) =>
      group(
        id,
        30,
        { ...growing, max_height_css, order },
        { elements: [element('Text', `${id}_text`, { text, fit_height: true })] },
      );
    const elements = [
      box('free', null, 0),
      box('limited', '60px', 1),
      element('Text', 'end', { text: 'the end', order: 2, fit_height: true }),
    ];
    await open_page(page, server, {
      pages: [web_page('index', {}, { elements })],
      settings: { kestro_version },
    });
    // What is left of a window would be shared out.
    await page.setViewportSize({ width: 390, height: 200 });
    // The matches come in the order of the document, so the page itself is first and is skipped,
    // followed by the two groups.
    const [, free, limited] = await page
      .locator('.Group')
      .or(page.locator('.main-page'))
      .evaluateAll((nodes) => nodes.map((node) => node.getBoundingClientRect().toJSON()));
    const words = await page.locator('.Text').first().boundingBox();
    // Makes sure that the text really is higher than the limit of 60. Otherwise the limited group
    // would prove nothing.
    expect(words?.height).toBeGreaterThan(100);
    expect(free.height).toBe(words?.height);
    expect(limited).toMatchObject({ top: free.bottom, height: 60 });
    // The text in the limited group is higher than the group, yet what follows starts at the
    // group's edge and not below the overflowing words.
    expect((await page.getByText('the end').boundingBox())?.y).toBe(limited.bottom);
  });
}

test('an element that fails is left out and told of, and the others stand', async ({
  page,
  server,
}) => {
  // Collecting starts before the page opens, so that an error during the first drawing is not
  // lost.
  const errors: string[] = [];
  page.on('console', (entry) => errors.push(entry.text()));
  // A tag name can't contain a space, so this one can't be made into an element. Its words are
  // just x, so that “broken” in the console must come from the id and not from the text.
  const elements = [text('before'), text('broken', 'x', { tag_type: 'no tag' }), text('after')];
  await open_page(page, server, {
    settings: { expose_text_tags: true },
    pages: [web_page('index', {}, { elements })],
  });
  await expect(page.getByText('before')).toBeVisible();
  await expect(page.getByText('after')).toBeVisible();
  await expect.poll(() => errors.join()).toContain('broken');
  // The failed element must not hold the page in its loading state for good.
  await expect
    .poll(() => page.evaluate('Lib().element.page_done_loading(Lib().element.get_page())'))
    .toBe(true);
});

test('an address without a page says what the app lacks', async ({ page, server }) => {
  // The only page is called index, so the misspelt name finds nothing and comes back in the
  // message. The second app has a view but no page, and there even index has nothing to show.
  await open_page(page, server, { pages: [web_page('index')] }, 'abuot');
  await expect(page.getByText('no page named “abuot”')).toBeVisible();
  await open_page(page, server, { views: [view('home')] }, 'index');
  await expect(page.getByText('This app has no pages yet.')).toBeVisible();
});

test('a page takes with it all that it drew', async ({ page, server }) => {
  const elements = [group('group', 50, {}, { elements: [text('inside')] })];
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  await expect(page.getByText('inside')).toBeVisible();
  await page.evaluate('Lib().element.get_page().destroy()');
  // Not even an empty container may stay in the body once the page is destroyed.
  expect(await page.locator('body > *').count()).toBe(0);
});

test('a reusable element is drawn wherever it is placed, and never inside itself', async ({
  page,
  server,
}) => {
  // Reads the parameter from the card around it, so one definition can say something different at
  // each place.
  const said = value('GetElement', { element_id: 'card' }, { name: 'param_said' });
  // The card holds itself here. Drawn without a stop, this would go on without end.
  const nested = element('CustomElement', 'nested', { ...fits, custom_id: 'card', order: 2 });
  const parameters = { 0: { param_id: 'said', param_name: 'said', editor_type: 'DynamicValue' } };
  const card = reusable('card', { parameters }, { elements: [text('words', said), nested] });
  const placed = (id: string) =>
    element('CustomElement', id, { ...fits, custom_id: 'card', param_said: `said by ${id}` });
  await open_page(page, server, {
    pages: [web_page('index', {}, { elements: in_turn(placed('first'), placed('second')) })],
    element_definitions: [card],
  });
  await expect(page.locator('.first .words')).toHaveText('said by first');
  await expect(page.locator('.second .words')).toHaveText('said by second');
  // The list demands exactly two matches, one in each placed card. A third would mean that a card
  // had been drawn inside a card.
  await expect(page.locator('.nested')).toHaveText([/^This is a circular/, /^This is a circular/]);
});

test('the canvas of the editor puts a wrapper around each element', async ({ page, server }) => {
  // In the editor nobody's email is to be shown, but a description of where the value comes from,
  // which is why the test looks for “Current User”.
  const dynamic = text('dynamic', value('CurrentUser', {}, { name: 'email' }), { order: 2 });
  const elements = [group('gr-oup', 50, {}, { elements: [text('inside')] }), dynamic];
  const app = { pages: [web_page('index', {}, { elements })] };
  await open_page(page, server, app, 'index?mode=edit');
  // The id has a dash on purpose: the wrapper keeps it in data-element, while the id of the
  // element within turns it into an underscore.
  const inner = page.locator('[data-element=gr-oup] > #gr_oup [data-element=inside]');
  await expect(inner).toHaveText('inside');
  await expect(page.locator('#dynamic')).toHaveText(/Current User/);
  // The wrapper has the 50 pixels of its group, so it neither collapses nor adds room of its own.
  expect((await page.locator('[data-element=gr-oup]').boundingBox())?.height).toBe(50);

  await open_page(page, server, app, 'index?mode=thumbnail');
  await expect(page.locator('.kestro-element.Text.inside')).toHaveText('inside');
});

test('who asks for the size of an element hears of each change, and can wait for it to have one', async ({
  page,
  server,
}) => {
  // The text shows the width of another element. It has to follow when the window changes from 390
  // to 500 pixels without anything being drawn anew by the test.
  const width = value('GetElement', { element_id: 'wide' }, { name: 'get_width' });
  const elements = in_turn(
    group('wide', 20),
    text('told', width),
    element(
      'Group',
      'empty',
      { ...fits, container_layout: 'column', fit_width: true },
      { elements: [text('silent', '', { fit_width: true })] },
    ),
  );
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  await expect(page.locator('.told')).toHaveText('390');
  await page.setViewportSize({ width: 500, height: 700 });
  await expect(page.locator('.told')).toHaveText('500');

  // The group holds just an empty text and fits its content, so it has no size yet. The callback
  // leaves its mark in the title, which the test can then poll.
  await page.evaluate(`Lib().element.get_page().find_instance_by_id_no_retry('empty')
    .wait_for_visible(() => { document.title = 'seen'; })`);
  // Rules out a callback that is called at once, before there is anything to see. Without this the
  // last expectation could pass for the wrong reason.
  expect(await page.title()).not.toBe('seen');
  // A text deep inside changes neither the style of the group nor its children.
  await page.evaluate("document.querySelector('.silent').textContent = 'said'");
  await expect(page).toHaveTitle('seen');
});

test('a reusable element that was deleted says so', async ({ page, server }) => {
  const deleted = element('CustomElement', 'gone', { ...fits, custom_id: 'no_such' });
  // No definition with this id is handed over, so the reference leads nowhere, as it does after a
  // deletion.
  await open_page(page, server, { pages: [web_page('index', {}, { elements: [deleted] })] });
  await expect(page.getByText('Deleted reusable element')).toBeVisible();
});

test('what is shown for the first time is drawn then, with all around it', async ({
  page,
  server,
}) => {
  const hidden = { is_visible: false, collapse_when_hidden: true };
  // Two hidden groups, one inside the other, so that showing the inner one alone is not enough to
  // see the text.
  const inner = group('inner', 30, hidden, { elements: [text('deep')] });
  const elements = in_turn(group('outer', 50, hidden, { elements: [inner] }), text('last'));
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  await expect(page.getByText('last')).toBeVisible();
  // The element may not be drawn yet. A first look that finds nothing registers the element's
  // parent with the page, and only then does the second look run. One that is found at the first
  // look gets the step once, because the second is skipped.
  const tell = (id: string, step: string) =>
    page.evaluate(`(() => {
      const page = Lib().element.get_page();
      const look = () => {
        const found = page.find_instance_by_id_no_retry('${id}');
        if (found) found.${step}();
        else page.try_register(appquery.element('${id}').parent());
        return found;
      };
      look() ?? look();
    })()`);
  // The inner group is told first, while the outer is still hidden. Its wish must be remembered,
  // since the text has to appear as soon as the outer one shows.
  await tell('inner', 'do_show');
  await expect(page.getByText('deep')).toBeHidden();
  await tell('outer', 'do_show');
  await expect(page.getByText('deep')).toBeVisible();
  // The outer group takes its 50 pixels, and the inner one's 30 lie within them. Hidden again, the
  // outer group collapses and the last text moves back up to 0.
  expect((await box(page, 'last')).y).toBe(50);
  await tell('outer', 'do_hide');
  await expect(page.getByText('deep')).toBeHidden();
  expect((await box(page, 'last')).y).toBe(0);
});
