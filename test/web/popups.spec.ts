/*
 * Drives popups, panels, alerts and floating groups in a browser and checks where they lie, how
 * they are styled and when they go. Apart from two tests that go straight to web_address, each
 * describes its page as data, elements and often workflows that show or hide them by id, and
 * serves it with open_page before it clicks or presses keys. Playwright's awaited expectations
 * retry, while `place` and `overflow` read a value once, so the tests wait for a settled state or
 * poll where the value may still change.
 */
import type { Locator, Page } from '@playwright/test';
import { flowing } from '../../example/app/older_layout.ts';
import { type Action, on_tap, value } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { boxes, drawn, older_page, places } from '../older_pages.ts';
import { element, group, open_page, reusable, web_address, web_page } from '../views.ts';

/**
 * The defaults come before the spread, so a test can override them. With little inside, the
 * minimum of 200 by 100 pixels is also the size that the first test measures.
 */
const popup = (id: string, properties = {}, ...elements: ReturnType<typeof element>[]) =>
  element(
    'Popup',
    id,
    {
      container_layout: 'column',
      fit_width: true,
      fit_height: true,
      min_width_css: '200px',
      min_height_css: '100px',
      ...properties,
    },
    { elements },
  );
const show = (element_id: string): Action => ['ShowElement', { element_id }];

/**
 * The box is relative to the window, so it moves when the page scrolls. It is null for an element
 * that is not visible, hence the `?.` in callers that read one side of it.
 */
const place = (page: Page, id: string) => page.locator(`.kestro-element.${id}`).boundingBox();
/**
 * Reads the inline style and not the computed one, so the expected words are those written on the
 * body itself.
 */
const overflow = (page: Page) => page.evaluate('document.body.style.overflow');
/** The layer behind the popup. */
const greyout = (page: Page, id: string) =>
  page.locator(`.greyout:has(+ .kestro-element.Popup.${id})`);

const opens = { ...group('opens', 50), name: 'opens' };
/** Since the runtime version after the first, components draw newer pages. */
const versions = [20, 30];

test('popups lie above each other and the page, and close by Escape or a click beside them', async ({
  page,
  server,
}) => {
  // The group of 2000 pixels makes the page longer than the window, so there is something to
  // scroll. `alert` and `say` are constants declared further down, which works because the body of
  // a test runs after the whole module has been evaluated.
  const elements = [
    opens,
    group('tall', 2000, { order: 1 }),
    group('told', 20, { order: 2 }),
    popup('first', { greyout_blur: 4 }, group('next', 40)),
    popup('second', { greyout_blur: 2 }, group('in_second', 40)),
    alert('note', { at_to_top: true }),
  ];
  // The third workflow starts when 'second' closes and not from a tap: the fields after the spread
  // replace the id and type that on_tap gave. It hides 'told', so that one can see that it ran.
  const workflows = [
    on_tap('opens', show('first'), say('note')),
    on_tap('next', show('second')),
    {
      ...on_tap('second', ['HideElement', { element_id: 'told' }]),
      id: 'closing',
      type: 'PopupClosed',
    },
  ];
  await page.setViewportSize({ width: 800, height: 600 });
  await open_page(page, server, { pages: [web_page('index', {}, { elements, workflows })] });
  const [first, second] = [page.locator('.Popup.first'), page.locator('.Popup.second')];
  await expect(page.locator('.told')).toBeVisible();
  // Count 0 is more than hidden: the popup is not in the document until it is first shown.
  await expect(first).toHaveCount(0);
  await page.locator('.opens').click();
  await expect(first).toBeVisible();
  // Full opacity means that the popup has faded in, so the single reading below meets a settled
  // box.
  await expect(first).toHaveCSS('opacity', '1');
  // Across it is centred, (800 - 200) / 2 = 300. Down it is not: the middle would be (600 - 100) /
  // 2 = 250, but it starts at 100.
  expect(await place(page, 'first')).toEqual({ x: 300, y: 100, width: 200, height: 100 });
  await expect(greyout(page, 'first')).toHaveCSS('background-color', 'rgba(0, 0, 0, 0.7)');
  // The 4 pixels come from greyout_blur of 'first'. The blur lies on the page's own node, and an
  // alert at the top has to stay sharp meanwhile.
  await expect(page.locator('.main-page')).toHaveCSS('filter', 'blur(4px)');
  await expect(page.locator('.note')).toHaveCSS('filter', 'none');
  expect(await overflow(page)).toBe('hidden');

  await page.locator('.next').click();
  await expect(second).toBeVisible();
  // Popup and grey layer share one z-index, so their order in the document decides: the layer is
  // the sibling right before its popup and is painted below it.
  await expect(second).toHaveCSS('z-index', '2003');
  await expect(greyout(page, 'second')).toHaveCSS('z-index', '2003');
  // One Escape closes the upper popup alone. 'first' stays open and sharp, and still keeps the
  // page behind it blurred.
  await page.keyboard.press('Escape');
  await expect(second).toBeHidden();
  await expect(page.locator('.told')).toBeHidden();
  await expect(first).toBeVisible();
  await expect(first).toHaveCSS('filter', 'none');
  await expect(page.locator('.main-page')).toHaveCSS('filter', 'blur(4px)');
  await page.keyboard.press('Escape');
  // The point lies left of the popup, which spans 300 to 500 across.
  await page.mouse.click(20, 300);
  await expect(first).toBeHidden();
  await expect(greyout(page, 'first')).toBeHidden();
  await expect(page.locator('.main-page')).toHaveCSS('filter', 'none');
  // Scrolling comes back with the last popup, by the word 'auto' and not by an emptied style.
  expect(await overflow(page)).toBe('auto');
});

test('the calendar and the menu of a field are sharp, also where the page behind its popup is not', async ({
  page,
  server,
}) => {
  // The type also serves as the id, which is enough while the page holds one field of each type.
  const field = (type: string, properties = {}) =>
    element(type, type, { single_height: true, min_height_css: '44px', ...properties });
  const drinks = { choices_style: 'static', choices: 'tea\ncoffee' };
  const fields = [field('DateInput'), field('AutocompleteDropdown', drinks)];
  const elements = [opens, popup('form', { greyout_blur: 4 }, ...fields)];
  const workflows = [on_tap('opens', show('form'))];
  await open_page(page, server, { pages: [web_page('index', {}, { elements, workflows })] });
  // At first the fields have neither yet.
  for (const _time of ['first', 'second']) {
    await page.locator('.opens').click();
    await expect(page.locator('.main-page')).toHaveCSS('filter', 'blur(4px)');
    // A CSS filter on a node also blurs what is inside it, so picker and menu have to be children
    // of the body, outside the page. The locators are strict: if the second opening added another
    // picker or menu, these lines would fail.
    await expect(page.locator('body > .picker')).toHaveCSS('filter', 'none');
    await expect(page.locator('body > .tt-dropdown-menu')).toHaveCSS('filter', 'none');
    await page.keyboard.press('Escape');
    // The next turn clicks 'opens' again, which a grey layer that is still there would cover.
    await expect(page.locator('.Popup.form')).toBeHidden();
  }
});

test('one that is higher than the window scrolls with the page, and goes with it', async ({
  page,
  server,
}) => {
  const elements = [opens, group('tall', 2000, { order: 1 }), popup('high', {}, group('in', 900))];
  const workflows = [on_tap('opens', show('high'))];
  await page.setViewportSize({ width: 800, height: 600 });
  await open_page(page, server, { pages: [web_page('index', {}, { elements, workflows })] });
  await page.locator('.opens').click();
  // With 900 pixels inside, the popup exceeds the window's 600. Fixed to the window, its end would
  // stay out of sight, so it is placed absolutely and the body can still scroll.
  await expect(page.locator('.Popup.high')).toHaveCSS('position', 'absolute');
  // Polled, since a single reading may come before the popup has its final place.
  await expect.poll(async () => (await place(page, 'high'))?.y).toBe(50);
  expect(await overflow(page)).toBe('visible');
  // The popup moves with the page: 50 - 130 = -80.
  await page.evaluate('scrollTo(0, 130)');
  expect((await place(page, 'high'))?.y).toBe(-80);

  // Destroying the page while its popup is open also has to release the scrolling and take every
  // node out of the body. The Escape afterwards finds nothing to close, and the body stays empty.
  await page.evaluate('Lib().element.get_page().destroy()');
  expect(await overflow(page)).toBe('auto');
  await page.keyboard.press('Escape');
  expect(await page.locator('body > *').count()).toBe(0);
});

test('a panel that was opened in a popup closes with it, whoever draws them', async ({
  page,
  server,
}) => {
  // `reference` names the element that the panel belongs to, here a group inside the same popup.
  const panel = { reference: 'button', container_layout: 'column', max_width_css: '90px' };
  const menu = element('GroupFocus', 'menu', panel, {
    elements: [element('Text', 'choice', { text: 'A choice', fit_height: true })],
  });
  const elements = [opens, popup('popup', {}, group('button', 40), menu)];
  const workflows = [on_tap('opens', show('popup')), on_tap('button', show('menu'))];
  // The same page is drawn without components at 20 and with them at 30. Elements are looked up by
  // the class of their type or by their text, so the same selectors serve both passes.
  for (const kestro_version of versions) {
    const pages = [web_page('index', {}, { elements, workflows })];
    await open_page(page, server, { pages, settings: { kestro_version } });
    await page.locator('.kestro-element.Group').first().click();
    await page.locator('.Popup .Group').click();
    await expect(page.getByText('A choice')).toBeVisible();
    // A single Escape has to close both, the popup and the panel that was opened from within it.
    await page.keyboard.press('Escape');
    await expect(page.locator('.Popup')).toBeHidden();
    await expect(page.getByText('A choice')).toBeHidden();
    // Opened once more, since a panel that went with its popup must not be left in a state in
    // which it cannot open again.
    await page.locator('.kestro-element.Group').first().click();
    await page.locator('.Popup .Group').click();
    await expect(page.getByText('A choice')).toBeVisible();
  }
});

test('a panel below a button at the edge of the window can be read whole', async ({
  page,
  server,
}) => {
  // Equal minimum and maximum fix the width.
  const sized = { single_width: true, min_width_css: '50px', max_width_css: '50px' };
  const button = group('button', 40, { ...sized, horiz_alignment: 'flex-end' });
  const wide = { single_width: true, min_width_css: '200px', max_width_css: '200px' };
  const panel = { reference: 'button', container_layout: 'column', fit_height: true, ...wide };
  const menu = element('GroupFocus', 'menu', panel, { elements: [group('choice', 30)] });
  await page.setViewportSize({ width: 400, height: 300 });
  const workflows = [on_tap('button', show('menu'))];
  const index = web_page('index', {}, { elements: [button, menu], workflows });
  await open_page(page, server, { pages: [index] });
  await page.locator('.button').click();
  // A panel that is not visible yet has no box. It then counts as [0, 0], so that the poll tries
  // again instead of throwing.
  const across = async () => {
    const { x = 0, width = 0 } = (await page.locator('.menu').boundingBox()) ?? {};
    return [x, width];
  };
  // The button covers 350 to 400. A panel of 200 that began there would end at 550, so it is moved
  // left until it ends at the window's edge: 400 - 200 = 200.
  await expect.poll(across).toEqual([200, 200]);
  await page.setViewportSize({ width: 150, height: 300 });
  // Here 150 - 200 = -50 would cut off the start of the panel. Its left edge stops at 0 instead,
  // and it keeps its width.
  await expect.poll(across).toEqual([0, 200]);
});

test('what was opened from a row closes when the row gets another thing', async ({
  page,
  server,
}) => {
  // Resolved against the element around it: the row hands its item to popup and panel, and these
  // hand it on to the texts inside.
  const thing = value('ElementParent');
  const words = (id: string) => element('Text', id, { text: thing, fit_height: true });
  const shows = { group_type: 'text', data_source: thing };
  const panel = { reference: 'opens', container_layout: 'column', max_width_css: '90px', ...shows };
  const row = [
    opens,
    popup('popup', shows, words('in_popup')),
    element('GroupFocus', 'panel', panel, { elements: [words('in_panel')] }),
  ];
  // Splits one text into three items, so the list has data without any record on the server.
  const data_source = value(
    'ArbitraryText',
    { arbitrary_text: 'one,two,three' },
    { name: 'split_by', properties: { separator: ',' } },
  );
  const list = element(
    'RepeatingGroup',
    'list',
    {
      group_type: 'text',
      data_source,
      container_layout: 'column',
      fit_height: true,
      show_all_items: true,
      fixed_rows: false,
      fixed_columns: false,
      cell_min_height_css: '60px',
    },
    { elements: row },
  );
  const workflows = [on_tap('opens', show('panel'), show('popup'))];
  const pages = [web_page('index', {}, { elements: [list], workflows })];
  await open_page(page, server, { pages });
  // Replaces the list's data through the runtime. `children[0]` is the list because it is the
  // page's only element, and the items go into the evaluated source as a JSON literal.
  const show_items = (...items: string[]) =>
    page.evaluate(`Lib().element.get_page().children[0].message('set_list_data',
      Lib().db_instance().static_list('text', ${JSON.stringify(items)}))`);
  // nth counts from 0, so this is the row of 'two'.
  await page.locator('.opens').nth(1).click();
  // Popup and panel match together, which is why the text is expected twice.
  const opened = page.locator('.in_popup:visible, .in_panel:visible');
  await expect(opened).toHaveText(['two', 'two']);
  // The second row still holds 'two', so nothing may close although the list is a new one. The
  // expectation would pass at once, so the pause gives a wrong closing time to happen.
  await show_items('one', 'two', 'four');
  await page.waitForTimeout(500);
  await expect(opened).toHaveText(['two', 'two']);
  // Now the second row holds 'four'. Popup and panel were opened for 'two', so both have to go,
  // and the lock on scrolling with them.
  await show_items('one', 'four');
  await expect(opened).toHaveCount(0);
  expect(await overflow(page)).toBe('auto');
});

test('an author may have a popup closed by its workflows alone', async ({ page, server }) => {
  const elements = [
    opens,
    popup('firm', { prevent_user_from_closing_through_esc: true }, group('closes', 40)),
  ];
  const workflows = [
    on_tap('opens', show('firm')),
    on_tap('closes', ['HideElement', { element_id: 'firm' }]),
  ];
  await open_page(page, server, { pages: [web_page('index', {}, { elements, workflows })] });
  await page.locator('.opens').click();
  await expect(page.locator('.Popup.firm')).toHaveCSS('opacity', '1');
  await page.keyboard.press('Escape');
  await page.mouse.click(20, 700);
  // Neither Escape nor the click may close it. toBeVisible is content with its first look, so
  // without the pause a popup that is just fading out would pass.
  await page.waitForTimeout(400);
  await expect(page.locator('.Popup.firm')).toBeVisible();
  await page.locator('.closes').click();
  await expect(page.locator('.Popup.firm')).toBeHidden();
});

/**
 * The square brackets are markup that turns bold when the alert shows its own text. A message
 * given by a workflow is shown letter for letter instead, tags included.
 */
const alert = (id: string, properties: object) =>
  element('Alert', id, {
    text: 'Its own [b]text[/b]',
    fit_height: true,
    min_height_css: '0px',
    ...properties,
  });
/**
 * `change_message` follows from the message: without one, or with an empty one, the alert keeps
 * its own text. A hold of one minute outlasts the expectations, so the test that wants an alert
 * gone moves the clock.
 */
const say = (element_id: string, message?: string): Action => [
  'AlertShowMessage',
  { element_id, fade_in: 50, hold: 60_000, fade_out: 50, change_message: !!message, message },
];

test('an alert says something for a moment, in its place or above all', async ({
  page,
  server,
}) => {
  const elements = [
    { ...group('says', 50), name: 'says' },
    alert('on_top', { at_to_top: true, margin_top: 10, fit_width: true, max_width_css: '200px' }),
    alert('in_line', { order: 1 }),
    group('below', 20, { order: 2 }),
  ];
  const workflows = [
    on_tap('says', say('on_top', 'Saved <b>it</b>')),
    on_tap('below', say('in_line')),
  ];
  // The clock has to be in place before the page loads, or the page's timers would run on real
  // time. is_gone jumps a minute with each try: one jump may end the hold and only start the fade
  // out, which the next one finishes.
  await page.clock.install();
  /** Another minute passes, until the alert has gone. */
  const is_gone = (alert: Locator) =>
    expect.poll(() => page.clock.fastForward(60_000).then(() => alert.isVisible())).toBe(false);
  await open_page(page, server, { pages: [web_page('index', {}, { elements, workflows })] });
  await page.locator('.says').click();
  const on_top = page.locator('.on_top');
  await expect(on_top).toHaveText('Saved <b>it</b>');
  await expect(on_top).toHaveCSS('opacity', '1');
  // The top is its margin of 10. Across it is centred, 95 + 200 + 95 = 390, so the number depends
  // on the default width of the window, as no size is set here.
  expect(await place(page, 'on_top')).toMatchObject({ x: 95, y: 10, width: 200 });
  await is_gone(on_top);

  // An alert that is not shown takes no room, so 'below' follows straight after the 50 pixels of
  // 'says'. The one in line pushes it down while it speaks and gives the room back afterwards.
  expect((await place(page, 'below'))?.y).toBe(50);
  await page.locator('.below').click();
  await expect(page.locator('.in_line b')).toHaveText('text');
  expect((await place(page, 'below'))?.y).toBeGreaterThan(50);
  await is_gone(page.locator('.in_line'));
  expect((await place(page, 'below'))?.y).toBe(50);
});

test('popups, panels, floating groups and alerts look the same whoever draws them', async ({
  page,
  server,
}) => {
  const floats = { container_layout: 'column', fit_height: true, min_height_css: '0px' };
  const elements = [
    opens,
    popup('popup', { greyout_color: '#6A2C5580', padding_top: 9 }, group('in_popup', 40)),
    alert('alert', { at_to_top: true, margin_top: 60, max_width_css: '200px' }),
    element(
      'FloatingGroup',
      'floating',
      {
        ...floats,
        floating_reference: 'bottom',
        margin_bottom: 9,
        background_style: 'bgcolor',
        bgcolor: '#E5432E',
        padding_top: 20,
      },
      { elements: [group('in_floating', 30)] },
    ),
    element(
      'GroupFocus',
      'panel',
      { ...floats, reference: 'opens', offset_left: 30, max_width_css: '100px' },
      { elements: [group('in_panel', 30)] },
    ),
  ];
  const message = { fade_in: 10, hold: 60_000, fade_out: 10 };
  const workflows = [
    on_tap('opens', show('panel'), show('popup'), [
      'AlertShowMessage',
      { element_id: 'alert', ...message },
    ]),
  ];
  const looks = [];
  for (const kestro_version of versions) {
    const pages = [web_page('index', {}, { elements, workflows })];
    await open_page(page, server, { pages, settings: { kestro_version } });
    await page.locator('.Group').first().click();
    await expect(page.getByText('Its own')).toHaveCSS('opacity', '1');
    await expect(page.locator('.Popup')).toBeVisible();
    // Whatever still fades or moves could differ between the two passes, so it gets time to end
    // before the picture is taken.
    await page.waitForTimeout(600);
    looks.push(await page.screenshot());
    await page.keyboard.press('Escape');
    await expect(page.locator('.Popup')).toBeHidden();
  }
  // Compares the image files byte by byte, so a single different pixel fails. The cast is for the
  // type alone, as an item of an array may be undefined.
  expect(looks[0]?.equals(looks[1] as Buffer)).toBe(true);
});

test('on an older page a popup keeps to the window, and grows with what it holds', async ({
  page,
  server,
}) => {
  const long = 'A text that is much longer than its author thought, and so needs many more lines.';
  const words = { text: long, font_size: 16, line_height: 1.25 };
  // Boxes are given as left, top, width and height. The text is drawn for one line of 16 * 1.25 =
  // 20 pixels but will need more.
  const inside = {
    text: drawn('Text', [20, 20, 260, 20], words),
    ...boxes({ below: [20, 50, 260, 40] }),
  };
  const elements = {
    ...boxes({ opens: [20, 20, 100, 50] }),
    popup: drawn(
      'Popup',
      [0, 0, 300, 110],
      { min_width: 30 },
      {
        elements: inside,
        responsive_data: flowing(300, inside, [[['text', 'below']]]),
      },
    ),
    alert: drawn('Alert', [0, 0, 300, 40], { at_to_top: true, text: 'Saved' }),
  };
  const data = flowing(400, elements, [[['opens']]]);
  const workflows = [
    on_tap('opens', show('popup'), [
      'AlertShowMessage',
      { element_id: 'alert', fade_in: 10, hold: 60_000 },
    ]),
  ];
  await page.setViewportSize({ width: 400, height: 500 });
  await open_page(page, server, {
    pages: [older_page({ width: 400, height: 300 }, elements, data, { workflows })],
  });
  await page.locator('.Group').first().click();
  await expect(page.locator('.Popup')).toHaveCSS('opacity', '1');
  await expect(page.getByText('Saved')).toBeVisible();
  // Drawn 300 wide, the alert at the top still spans the whole window of 400.
  expect(await places(page, 'alert')).toEqual([[0, 0, 400, 40]]);
  // The text needs three lines, 60 pixels and not 20. The 40 more move 'below' from 50 to 90
  // within the popup, so to 100 + 90 = 190, and raise the popup from 110 to 150. Across, the popup
  // starts at (400 - 300) / 2 = 50.
  await expect
    .poll(() => places(page, 'popup', 'below'))
    .toEqual([
      [50, 100, 300, 150],
      [70, 190, 260, 40],
    ]);
  await page.setViewportSize({ width: 200, height: 500 });
  // The window is now narrower than the popup's 300 and leaves it 200 - 2 * 10 = 180. The height
  // is left out, since the text wraps anew at this width.
  await expect
    .poll(async () => (await places(page, 'popup'))[0]?.slice(0, 3))
    .toEqual([10, 100, 180]);
  // At 5 the click is left of the popup, which begins at 10.
  await page.mouse.click(5, 480);
  await expect(page.locator('.Popup')).toBeHidden();
});

test('a reusable element may be a popup, of the newer layout or the older', async ({
  page,
  server,
}) => {
  const settings = { element_type: 'Popup', custom_element_platform: 'web' };
  const words = (id: string) => element('Text', id, { text: 'Reused', fit_height: true });
  // The layout data refers to the text by its key here, which is also the id of the text in the
  // definition.
  const older = { words: drawn('Text', [10, 10, 90, 30]) };
  const definitions = [
    reusable('newer', settings, { elements: [words('newer_words')] }),
    reusable(
      'older',
      { ...settings, responsive_version: 0, new_responsive: true },
      { elements: [words('words')], responsive_data: flowing(200, older, [[['words']]]) },
    ),
  ];
  // Workflows show the placed element by this id of its own, not by that of the definition.
  const placed = (custom_id: string) =>
    element('CustomElement', `placed_${custom_id}`, { custom_id, fit_height: true });
  const elements = [
    opens,
    group('opens_older', 50, { order: 1 }),
    placed('newer'),
    placed('older'),
  ];
  const workflows = [
    on_tap('opens', show('placed_newer')),
    on_tap('opens_older', show('placed_older')),
  ];
  await open_page(page, server, {
    pages: [web_page('index', {}, { elements, workflows })],
    element_definitions: definitions,
  });
  for (const opener of ['opens', 'opens_older']) {
    await page.locator(`.${opener}`).click();
    // Matches whichever of the two is open. The locator is strict, so the first has to be closed
    // before the second opens.
    const popup = page.locator('.CustomElement:visible');
    await expect(popup).toContainText('Reused');
    await expect(popup).toHaveCSS('opacity', '1');
    // Both come out alike, even the older one with its layout for a width of 200. With 10 on
    // either side, 370 fills a window of 390.
    expect(await popup.boundingBox()).toMatchObject({ x: 10, y: 100, width: 370 });
    await page.keyboard.press('Escape');
    await expect(popup).toHaveCount(0);
  }
});

test('on the reading list’s page a book opens above the others, and its cover above that', async ({
  page,
  server,
}) => {
  await page.setViewportSize({ width: 1000, height: 800 });
  await page.goto(web_address(server));
  await page.locator('.page_cover').click();
  const book = page.locator('.Popup.page_opened');
  await expect(book).toContainText('Mystery, 464 pages');
  await book.getByAltText('Cover of The Moonstone').click();
  const cover = page.locator('.Popup.page_large_cover');
  await expect(cover).toBeVisible();
  // Escape takes the cover alone: the book has to be open still for its own 'Close' to be clicked.
  await page.keyboard.press('Escape');
  await expect(cover).toBeHidden();
  await book.getByText('Close').click();
  await expect(book).toBeHidden();
});

test('a form opens above the page, and what it saves is told at the top', async ({
  page,
  server,
}) => {
  await page.setViewportSize({ width: 1000, height: 800 });
  await page.goto(web_address(server));
  await page.getByText('Add a book').first().click();
  const form = page.locator('.Popup.page_form');
  const title = form.getByPlaceholder('What is it called?');
  // With the title empty, saving only brings up a message, and the form stays open for the next
  // steps.
  await form.getByText('Add to the list').click();
  await expect(form.getByText('A book needs a title.')).toBeVisible();
  await title.fill('Cranford');
  await form.getByPlaceholder('Who wrote it?').fill('Elizabeth Gaskell');
  // It is there for a moment, which the page itself does not miss.
  const is_told = page.waitForFunction(`document.body.innerText.includes('Saved')`);
  await form.getByText('Add to the list').click();
  await is_told;
  await expect(form).toBeHidden();
  await expect(page.locator('.page_newest_title')).toHaveText('Cranford');
  await expect(page.getByText('Saved')).toBeHidden();

  // Opened again, the form must not hold the title of the book just saved.
  await page.getByText('Add a book').first().click();
  await expect(title).toHaveValue('');
});

test('the badge leads to the platform', async ({ page, server }) => {
  // The tests below tell the two apart by position, so the order of 1 has to keep the words after
  // the badge.
  const elements = [
    element('PoweredByKestro', 'badge', { add_border: true }),
    element('PoweredByKestro', 'words', { element_type: 'text', text_color: '#FF0000', order: 1 }),
  ];
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  const badges = page.locator('a.PoweredByKestro');
  const [badge, words] = [badges.first(), badges.last()];
  await expect(badge).toHaveAttribute('href', /^https:.*utm_source=user_icon$/);
  await expect(badge.locator('svg')).toBeVisible();
  await expect(words).toHaveText('Built without code on Kestro');
  await expect(words.locator('div')).toHaveCSS('color', 'rgb(255, 0, 0)');
});
