/*
 * Opens stored pages in a real browser and compares where their elements stand, as left, top,
 * width and height, with numbers that follow from the drawing. Most pages use the older layout,
 * where elements have drawn places and separate layout data says what stands beside or below what;
 * a few use the newer one, which goes by order and CSS sizes. A test builds elements and layout
 * data, opens the page and then often resizes, scrolls, clicks or moves the pointer. Layout
 * follows with a delay, so most places are polled, and an element that is not shown has null for
 * its place.
 */
import { fixed_places, flowing } from '../../example/app/older_layout.ts';
import {
  type Elements,
  type Identified,
  on_tap,
  type Stored,
} from '../../example/app/stored_forms.ts';
import { chromium } from '../chromium.ts';
import { expect, test } from '../fixtures.ts';
import { boxes, drawn, listed, older_page, places } from '../older_pages.ts';
import { element, group, open_page, reusable, web_page, while_it } from '../views.ts';

const red = { background_style: 'bgcolor', bgcolor: '#A8201A' };
/**
 * Holds a colour only. Spread over `red`, it leaves the background style of that one in force.
 */
const blue = { bgcolor: '#1F5C57' };
/**
 * With a font size of 16 and a line height of 1.25 a line is 20 high. This text takes one line at
 * a width of 740, two at 370, three at 300 and four at 200, and the heights expected below follow
 * from that.
 */
const long = 'A text that is much longer than its author thought, and so needs many more lines.';

test('boxes of an older page follow its window, and what grows pushes down the rest', async ({
  page,
  server,
}) => {
  const elements = {
    ...boxes({ a: [20, 20, 360, 100], b: [400, 20, 360, 100], wide_only: [20, 140, 740, 40] }),
    text: drawn('Text', [20, 200, 740, 20], { text: long, font_size: 16, line_height: 1.25 }),
    ...boxes({ below: [20, 230, 740, 50] }),
  };
  // The outer list holds rows, a row holds columns, and a column holds what stands one below the
  // other. Here `a` and `b` share a row, and the other three are stacked under them. The condition
  // hides `wide_only` at widths of 400 and less.
  const data = flowing(780, elements, [[['a'], ['b']], [['wide_only', 'text', 'below']]], {
    wide_only: { rs: '<=', rsw: 400 },
  });
  const show = () => places(page, 'a', 'b', 'wide_only', 'text', 'below');
  await page.setViewportSize({ width: 780, height: 500 });
  await open_page(page, server, {
    pages: [older_page({ width: 780, height: 300 }, elements, data)],
  });
  const as_drawn = [
    [20, 20, 360, 100],
    [400, 20, 360, 100],
    [20, 140, 740, 40],
    [20, 200, 740, 20],
    [20, 230, 740, 50],
  ];
  await expect.poll(show).toEqual(as_drawn);

  // `b` has no room beside `a` any more and goes below it, to 20 + 100 + 20 = 140. `wide_only`
  // gives up its height of 40, but the gaps of 20 above and below it stay, so the text begins at
  // 240 + 40 = 280. Its second line pushes `below` to 280 + 40 + 10 = 330.
  await page.setViewportSize({ width: 400, height: 500 });
  await expect
    .poll(show)
    .toEqual([
      [20, 20, 360, 100],
      [20, 140, 360, 100],
      null,
      [15, 280, 370, 40],
      [15, 330, 370, 50],
    ]);
  // What the editor asks to tell the author why.
  const asked = await page.evaluate(`(() => {
    const container = Lib().element.get_page().child_container;
    const { left, right } = container.get_margin_info('below');
    return [container.get_hidden_elements(), left, right.actual, container.get_element_box('b').iw];
  })()`);
  // The margin drawn as 20 is pressed to 15 on both sides, which gives the width of 370 above: 400
  // - 2 * 15.
  const squeezed = { original: 20, actual: 15, squeezed: true, collapsed: false };
  expect(asked).toMatchObject([['wide_only'], squeezed, 15, 360]);

  await page.setViewportSize({ width: 780, height: 500 });
  // Nothing of the narrow layout may stay behind: the places have to be exactly those of the
  // drawing.
  await expect.poll(show).toEqual(as_drawn);
});

test('where elements keep their places, stripes lie behind and grow with them', async ({
  page,
  server,
}) => {
  const elements = {
    text: drawn('Text', [20, 20, 200, 20], {
      text: long,
      stretch_to_fit: true,
      font_size: 16,
      line_height: 1.25,
    }),
    ...boxes({ below: [20, 50, 200, 40], beside: [240, 20, 200, 40] }),
  };
  // Ties the text and the box below it to stripe 0, so that their growth makes that stripe higher.
  const in_first = { text: { pushes_stripe: 0 }, below: { pushes_stripe: 0 } };
  const data = fixed_places(elements, [['text', 'below'], ['beside']], in_first);
  const stripe = (bgcolor: string, stripe_height: number, more: Stored = {}) => ({
    stripe_height,
    background_style: 'bgcolor',
    bgcolor,
    ...more,
  });
  const stripes = {
    0: stripe('#F9DECB', 100),
    1: stripe('#EBD8CD', 80),
    2: stripe('#33192B', 30, { floating: true, floating_reference: 'bottom' }),
  };
  const properties = { width: 460, height: 300, new_responsive: false, stripes };
  await page.setViewportSize({ width: 600, height: 400 });
  await open_page(page, server, { pages: [older_page(properties, elements, data)] });
  // The page of 460 stands in the middle of a window of 600, which adds 70 to each left edge: 20
  // becomes 90 and 240 becomes 310. Four lines in place of one add 60, so `below` moves from 50 to
  // 110. `beside` is in a list of its own and stays at 20.
  await expect
    .poll(() => places(page, 'text', 'below', 'beside'))
    .toEqual([
      [90, 20, 200, 80],
      [90, 110, 200, 40],
      [310, 20, 200, 40],
    ]);
  const stripe_places = () =>
    page.locator('.backdrop-stripe').evaluateAll((nodes) =>
      nodes.map((node) => {
        const { x, y, width, height } = node.getBoundingClientRect();
        return [x, y, width, height];
      }),
    );
  // Stripes span the window and not just the page. The first grows by the same 60 as the text, to
  // 160, and the second moves down with it. The floating one keeps to the lower edge of the
  // window, 400 - 30 = 370.
  expect(await stripe_places()).toEqual([
    [0, 0, 600, 160],
    [0, 160, 600, 80],
    [0, 370, 600, 30],
  ]);
});

test('newer pages look the same whether hooks draw them or components', async ({
  page,
  server,
}) => {
  const sized = (id: string, order: number, properties: Stored = {}, elements: Identified[] = []) =>
    group(id, 60, { order, min_width_css: '150px', ...red, ...properties }, { elements });
  const row = { container_layout: 'row', use_gap: true, column_gap: 10, row_gap: 10 };
  // Inside the row the stored sequence and `order` disagree, and the two groups differ in colour,
  // so a wrong sequence would change the picture. Of the two hidden groups only one is told to
  // collapse. The text and `roomy` share order 3, a tie that both ways of drawing have to settle
  // alike.
  const elements = [
    sized('row', 1, row, [sized('second', 2, blue), sized('first', 1)]),
    sized('collapsed', 2, { is_visible: false, collapse_when_hidden: true }),
    sized('roomy', 3, { is_visible: false }),
    element('Text', 'lines', { text: 'Two\nlines', order: 3, fit_height: true }),
    sized('last', 4, { margin_top: 7, border_style: 'solid', border_width: 2 }),
  ];
  const looks = [];
  for (const kestro_version of [20, 30]) {
    await open_page(page, server, {
      pages: [web_page('index', { padding_left: 5, backdrop_bgcolor: '#EBD8CD' }, { elements })],
      settings: { kestro_version },
    });
    // A picture taken before the last group has its place could show a page that is only half
    // drawn.
    await expect.poll(() => places(page, 'last')).not.toEqual([null]);
    looks.push(await page.screenshot());
  }
  // Compares the image files byte by byte, so a single pixel of another colour is enough to fail.
  expect(looks[0]?.equals(looks[1] as Buffer)).toBe(true);
});

test('a group folds away, gives its room to what stands below, and opens as high as it needs', async ({
  page,
  server,
}) => {
  const folding = { collapse_when_hidden: true, collapse_animation: true };
  for (const animation_type of ['slide', 'fade']) {
    const inside = {
      says: drawn('Text', [0, 0, 300, 20], { text: long, font_size: 16, line_height: 1.25 }),
    };
    const elements = {
      ...boxes({ toggles: [0, 0, 300, 40] }),
      folds: drawn(
        'Group',
        [0, 50, 300, 20],
        { ...folding, animation_type },
        {
          elements: inside,
          responsive_data: flowing(300, inside, [[['says']]]),
        },
      ),
      ...boxes({ below: [0, 80, 300, 40] }),
    };
    const data = flowing(300, elements, [[['toggles', 'folds', 'below']]]);
    const workflows = [on_tap('toggles', ['ToggleElement', { element_id: 'folds' }])];
    await page.setViewportSize({ width: 300, height: 300 });
    const one = older_page({ width: 300, height: 200 }, elements, data, { workflows });
    await open_page(page, server, { pages: [one] });
    // The group is drawn 20 high, but its text needs three lines. So it opens at 60, and `below`
    // stands at 50 + 60 + 10 = 120.
    const open = [
      [0, 50, 300, 60],
      [0, 120, 300, 40],
    ];
    await expect.poll(() => places(page, 'folds', 'below')).toEqual(open);
    await page.mouse.click(10, 10);
    // Only the height of the group goes away. The gaps of 10 above and below it both stay: 40 + 10
    // + 10 = 60.
    await expect.poll(() => places(page, 'folds', 'below')).toEqual([null, [0, 60, 300, 40]]);
    await page.mouse.click(10, 10);
    await expect.poll(() => places(page, 'folds', 'below')).toEqual(open);
    // A group of the right size could still keep its text out of sight after the animation, so the
    // text is checked as well.
    await expect(page.getByText(long)).toBeInViewport();
  }
});

test('what an older group holds makes room for a border that comes later', async ({
  page,
  server,
}) => {
  const inside = boxes({ inside: [0, 0, 300, 40] });
  const states = while_it('is_hovered', { border_style: 'solid', border_width: 6 });
  const parts = { states, elements: inside, responsive_data: flowing(300, inside, [[['inside']]]) };
  const elements = { card: drawn('Group', [0, 0, 300, 60], {}, parts) };
  await page.setViewportSize({ width: 300, height: 300 });
  const pages = [
    older_page({ width: 300, height: 200 }, elements, flowing(300, elements, [[['card']]])),
  ];
  await open_page(page, server, { pages });
  const place = () => places(page, 'inside');
  await expect.poll(place).toEqual([[0, 0, 300, 40]]);
  await page.mouse.move(150, 50);
  // The border lies within the 300 of the group, so the box inside moves by 6 both ways and loses
  // 2 * 6 of its width. Its height stays 40.
  await expect.poll(place).toEqual([[6, 6, 288, 40]]);
  await page.mouse.move(150, 250);
  await expect.poll(place).toEqual([[0, 0, 300, 40]]);
});

test('groups of newer pages fold away, too, whoever draws them', async ({ page, server }) => {
  const folding = { collapse_when_hidden: true, collapse_animation: true };
  for (const kestro_version of [20, 30]) {
    for (const animation_type of ['slide', 'slide_horiz', 'fade']) {
      const elements = [
        group('toggles', 40, { order: 1 }),
        group('folds', 60, { order: 2, ...red, ...folding, animation_type }),
        group('below', 40, { order: 3 }),
      ];
      const workflows = [on_tap('toggles', ['ToggleElement', { element_id: 'folds' }])];
      await open_page(page, server, {
        pages: [web_page('index', {}, { elements, workflows })],
        settings: { kestro_version },
      });
      // The test sets no window size, and 390 is the width that the page gets without one. Unlike
      // on the older page above, there are no gaps, so a folded group lets `below` move up to 40,
      // right under `toggles`.
      const open = [
        [0, 40, 390, 60],
        [0, 100, 390, 40],
      ];
      const show = () => places(page, 'folds', 'below');
      await expect.poll(show).toEqual(open);
      await page.mouse.click(10, 10);
      await expect.poll(show).toEqual([null, [0, 40, 390, 40]]);
      await page.mouse.click(10, 10);
      await expect.poll(show).toEqual(open);
    }
  }
});

test('floating groups keep their place in the window, and give way when it gets narrower', async ({
  page,
  server,
}) => {
  // `min_width` is a percentage of the drawn width: 67 percent of 300 is the 201 expected in the
  // narrower window.
  const floats = (top: number, properties: Stored) =>
    drawn('FloatingGroup', [100, top, 300, 40], { ...red, min_width: 67, ...properties });
  const elements = {
    ...boxes({ tall: [0, 0, 1000, 1200] }),
    above: floats(10, { floating_reference: 'top' }),
    below: floats(1150, {
      floating_reference: 'bottom',
      floating_reference_horizontal_resp: 'right',
    }),
    moves: floats(300, { floating_reference: 'none' }),
  };
  // Only `tall` is part of the layout data. The floating groups take no room among the rest, and
  // the height of 1200 lets the page scroll in a window of 500.
  const data = flowing(1000, elements, [[['tall']]]);
  await page.setViewportSize({ width: 1000, height: 500 });
  const one = older_page({ width: 1000, height: 1200 }, elements, data);
  await open_page(page, server, { pages: [one] });
  const show = () => places(page, 'above', 'below', 'moves');
  // `below` is drawn to end at 1190, which is 10 above the end of the page. It keeps that distance
  // from the lower edge of the window: 500 - 10 - 40 = 450.
  await expect.poll(show).toEqual([
    [100, 10, 300, 40],
    [100, 450, 300, 40],
    [100, 300, 300, 40],
  ]);
  // Of the three only `moves`, which has no edge of the window to hold on to, goes along with the
  // page, from 300 to 100.
  await page.evaluate(() => scrollTo(0, 200));
  await expect.poll(show).toEqual([
    [100, 10, 300, 40],
    [100, 450, 300, 40],
    [100, 100, 300, 40],
  ]);
  await page.setViewportSize({ width: 900, height: 500 });
  // Compares left, top and width only. The page is still scrolled by 200, so `moves` stays at 100.
  await expect
    .poll(async () => (await show()).map((place) => place?.slice(0, 3)))
    .toEqual([
      [100, 10, 201],
      [100, 450, 201],
      [100, 100, 201],
    ]);
});

test('panels of older pages open below a button, and close with a click or as the window changes', async ({
  page,
  server,
}) => {
  const panel = { reference: 'opens', offset_left: 10, offset_top: 5, fixed_width: false };
  const elements = {
    ...boxes({ opens: [150, 20, 100, 40], opens_old: [20, 20, 100, 40], tall: [0, 180, 400, 900] }),
    panel: drawn('GroupFocus', [0, 0, 250, 60], panel),
    old_panel: drawn('GroupWithFocus', [20, 100, 100, 60], red),
  };
  // `old_panel` has a row of its own in the layout data. `panel` is not in it, as its place comes
  // from the button it refers to and its two offsets.
  const data = flowing(400, elements, [[['opens_old'], ['opens']], [['old_panel']], [['tall']]]);
  const workflows = [
    on_tap('opens', ['ShowElement', { element_id: 'panel' }]),
    on_tap('opens_old', ['ShowElement', { element_id: 'old_panel' }]),
  ];
  await page.setViewportSize({ width: 400, height: 500 });
  const one = older_page({ width: 400, height: 1000 }, elements, data, { workflows });
  await open_page(page, server, { pages: [one] });
  await expect.poll(() => places(page, 'opens', 'panel')).toEqual([[150, 20, 100, 40], null]);

  await page.mouse.click(160, 30);
  // The panel stands at 150 + 10 from the left and 20 + 40 + 5 from the top. With its drawn width
  // of 250 it would end at 410, outside the window, so it gets narrower and ends at 380.
  await expect.poll(() => places(page, 'panel')).toEqual([[160, 65, 220, 60]]);
  // This click lands inside the panel and must not close it. The panel then goes along as the page
  // scrolls by 15, from 65 to 50.
  await page.mouse.click(200, 100);
  await page.mouse.wheel(0, 15);
  await expect.poll(() => places(page, 'panel')).toEqual([[160, 50, 220, 60]]);
  await page.mouse.click(20, 200);
  await expect.poll(() => places(page, 'panel')).toEqual([null]);

  // The page is still scrolled by 15, so the button reaches from 5 to 45 and this click hits it as
  // before.
  await page.mouse.click(160, 30);
  await expect.poll(() => places(page, 'panel')).toEqual([[160, 50, 220, 60]]);
  await page.setViewportSize({ width: 390, height: 500 });
  await expect.poll(() => places(page, 'panel')).toEqual([null]);

  // The height of the panel, or undefined while it is not shown and its place is null.
  const old_panel = () => places(page, 'old_panel').then(([place]) => place?.[3]);
  expect(await old_panel()).toBe(undefined);
  await page.mouse.click(30, 30);
  await expect.poll(old_panel).toBe(60);
  // For a moment after it has opened no click counts.
  await expect(async () => {
    // The click belongs inside the block that is tried again, because one that came too early has
    // no effect and has to be repeated.
    await page.mouse.click(20, 300);
    expect(await old_panel()).toBe(undefined);
  }).toPass();
});

test('reusable elements of either layout stand on older pages, and push down what is below', async ({
  page,
  server,
}) => {
  const words = { text: long, font_size: 16, line_height: 1.25 };
  for (const new_responsive of [true, false]) {
    // Stacks the same ids in either layout. The places expected at the end are the same for both,
    // so they are written down once.
    const lay_out = (elements: Elements, ids: string[]) =>
      new_responsive ? flowing(300, elements, [[ids]]) : fixed_places(elements, [ids]);
    const inside = { says: drawn('Text', [10, 10, 280, 20], { ...words, stretch_to_fit: true }) };
    const older = reusable(
      'older',
      { responsive_version: 0, new_responsive, width: 300, height: 40 },
      { elements: listed(inside), responsive_data: lay_out(inside, ['says']) },
    );
    const newer = reusable(
      'newer',
      { fit_height: true },
      {
        elements: [element('Text', 'words', { ...words, fit_height: true, min_height_css: '0px' })],
      },
    );
    const elements = {
      an_older: drawn('CustomElement', [0, 0, 300, 40], { custom_id: 'older' }),
      a_newer: drawn('CustomElement', [0, 50, 300, 40], { custom_id: 'newer' }),
      ...boxes({ below: [0, 100, 300, 40] }),
    };
    const data = lay_out(elements, ['an_older', 'a_newer', 'below']);
    await page.setViewportSize({ width: 300, height: 400 });
    const one = older_page({ width: 300, height: 200, new_responsive }, elements, data);
    await open_page(page, server, { pages: [one], element_definitions: [older, newer] });
    // At a width of 280 the text takes three lines. With 10 above and below, the older element
    // becomes 60 + 20 = 80 high and not 40. The newer one follows after the gap at 90, is as high
    // as its own three lines, and puts `below` at 90 + 60 + 10 = 160.
    await expect
      .poll(() => places(page, 'an_older', 'says', 'a_newer', 'below'))
      .toEqual([
        [0, 0, 300, 80],
        [10, 10, 280, 60],
        [0, 90, 300, 60],
        [0, 160, 300, 40],
      ]);
  }
});

test('the browser lays an older page out a few times, however much of it changes', async ({
  page,
  server,
}) => {
  const ids = Array.from({ length: 200 }, (_, at) => `text_${at}`);
  const elements = Object.fromEntries(
    ids.map((id, at) => [id, drawn('Text', [0, at * 50, 800, 40], { text: long, font_size: 16 })]),
  );
  const data = flowing(
    800,
    elements,
    ids.map((id) => [[id]]),
  );
  await page.setViewportSize({ width: 800, height: 600 });
  await open_page(page, server, {
    pages: [older_page({ width: 800, height: 10000 }, elements, data)],
  });
  // The last text stands at 199 * 50 = 9950. Waiting for it keeps the first layout of the page out
  // of the count that begins below.
  await expect.poll(() => places(page, 'text_199')).toEqual([[0, 9950, 800, 40]]);
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Performance.enable');
  // The browser counts layouts from the start of the page on, so only the difference between two
  // readings says something. The metrics have to be enabled before they can be read.
  const count_layouts = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'LayoutCount')?.value ?? 0;
  };
  const before = await count_layouts();
  await page.setViewportSize({ width: 240, height: 600 });
  // A first text that is higher than drawn shows that the page has followed the narrower window.
  // Only then does the second reading make sense.
  await expect.poll(async () => (await places(page, 'text_0'))[0]?.[3]).toBeGreaterThan(40);
  // All 200 texts are in the narrower page. A layout for each one of them would take at least 200,
  // twice the limit.
  expect((await count_layouts()) - before).toBeLessThan(100);
});

test('the keyboard goes through an older page as somebody reads', async ({ page, server }) => {
  // Stored in another order. The third begins above the lower edge of the first.
  const elements = boxes({
    d_first: [0, 20, 50, 40],
    c_second: [60, 0, 50, 30],
    b_third: [120, 50, 50, 20],
    a_last: [0, 80, 50, 20],
    unreachable: [180, 0, 50, 20],
  });
  // Leaves out `unreachable`, the last one. No workflow starts from it, so the keyboard must not
  // stop there, and four elements with a `tabindex` remain.
  const ids = Object.keys(elements).slice(0, -1);
  const workflows = ids.map((id) => on_tap(id, ['ToggleElement', { element_id: 'unreachable' }]));
  for (const new_responsive of [true, false]) {
    const data = new_responsive
      ? flowing(300, elements, [Object.keys(elements).map((id) => [id])])
      : fixed_places(elements, [Object.keys(elements)]);
    const one = older_page({ width: 300, height: 200, new_responsive }, elements, data, {
      workflows,
    });
    await open_page(page, server, { pages: [one] });
    await expect(page.locator('[tabindex]')).toHaveCount(4);
    const reached = [];
    for (const _ of ids) {
      await page.keyboard.press('Tab');
      reached.push(
        await page.evaluate('document.activeElement.kestro_data?.kestro_instance.element_id()'),
      );
    }
    // `ids` is in reading order. `c_second` begins higher up than `d_first` but comes after it:
    // their heights overlap, so they are read from left to right. `a_last` begins below the lower
    // ends of the others and comes last.
    expect(reached).toEqual(ids);
  }
});

test('a text makes room for a font that comes late', async ({ page, server }) => {
  // The text, the font face and the setting have to use the same name, or the late font would not
  // apply to the text.
  const font_family = 'Broad Letters';
  const words = { text: long, font_size: 16, line_height: 1.25, font_family };
  const elements = { says: drawn('Text', [0, 0, 300, 20], words) };
  // Doubling the size of the letters makes the text need more lines once this font is there, so
  // its arrival shows in the height.
  const stylesheet = `@font-face { font-family: '${font_family}'; size-adjust: 200%;
    src: url(${server.url}/fonts/young-serif/400Regular/YoungSerif_400Regular.ttf); }`;
  await page.route('**/late.css', (route) =>
    route.fulfill({ contentType: 'text/css', body: stylesheet }),
  );
  // A browser takes a font from another origin only if the response allows it, so the file of the
  // server is passed on with that header.
  await page.route('**/*.ttf', async (route) => {
    const headers = { 'access-control-allow-origin': '*' };
    await route.fulfill({ response: await route.fetch(), headers });
  });
  const properties = { width: 300, height: 250, element_version: 5 };
  await page.setViewportSize({ width: 300, height: 400 });
  await open_page(page, server, {
    pages: [older_page(properties, elements, flowing(300, elements, [[['says']]]))],
    settings: { fonts: { [font_family]: 'http://fonts.test/late.css' } },
  });
  // Five lines of 20. With the usual font the same text fits into three at this width, so 100 is
  // reached only if it is measured again after the font has loaded.
  await expect.poll(() => places(page, 'says')).toEqual([[0, 0, 300, 100]]);
});

test('a word longer than its line breaks on an older page, too', async ({ page, server }) => {
  // 132 letters without a space, so a line can end only inside the word.
  const words = { text: 'unbreakable'.repeat(12), font_size: 16, line_height: 1.25 };
  const elements = { says: drawn('Text', [0, 0, 300, 20], words) };
  await page.setViewportSize({ width: 300, height: 400 });
  await open_page(page, server, {
    pages: [
      older_page({ width: 300, height: 250 }, elements, flowing(300, elements, [[['says']]])),
    ],
  });
  // More than 60 means more than three lines of 20. The scroll width then shows that no part of
  // the word sticks out at the side.
  await expect.poll(async () => (await places(page, 'says'))[0]?.[3]).toBeGreaterThan(60);
  const content = page.locator('.Text > .content');
  expect(await content.evaluate((node) => node.scrollWidth)).toBeLessThanOrEqual(300);
});

test('a page that gets wider fills its window, also where a scroll bar goes', async ({
  playwright,
  server,
}) => {
  // Playwright hides scroll bars in a headless browser, and there they would take no width. So
  // this test starts a browser of its own without that argument.
  const browser = await playwright.chromium.launch({
    executablePath: chromium(),
    ignoreDefaultArgs: ['--hide-scrollbars'],
  });
  const page = await browser.newPage({ viewport: { width: 400, height: 300 } });
  const words = { text: long.repeat(5), font_size: 16, line_height: 1.25 };
  const elements = { says: drawn('Text', [0, 0, 400, 20], words) };
  await open_page(page, server, {
    pages: [
      older_page({ width: 400, height: 250 }, elements, flowing(400, elements, [[['says']]])),
    ],
  });
  const widths = () =>
    page.evaluate(() => [
      document.documentElement.clientWidth,
      document.querySelector('.Page')?.getBoundingClientRect().width,
    ]);
  // The text makes the page higher than the window, and the scroll bar takes 15 of the 400.
  // `clientWidth` does not include the bar, and the page has to be just as wide.
  await expect.poll(widths).toEqual([385, 385]);
  await page.setViewportSize({ width: 1200, height: 300 });
  // In the wide window the text needs fewer lines and the bar goes away. A page measured while the
  // bar was still there would stop at 1185.
  await expect.poll(widths).toEqual([1200, 1200]);
  // The fixtures know nothing of a browser started by hand, so the test closes it itself.
  await browser.close();
});
