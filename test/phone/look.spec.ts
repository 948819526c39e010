/*
 * Checks how elements look in the browser while they change, and not just where they end. A
 * recorder in the page finds an element by its first background colour and adds its left edge,
 * width and colour to a global array after each frame, which the tests read from outside. It has
 * to be started before the change, or the first frames are lost. The icon test gathers colours in
 * a loop of its own, and the last test reads single colours once the view and its sheet are open.
 */
import type { Page } from '@playwright/test';
import { value } from '../../example/app/stored_forms.ts';
import { expect, see_view, test } from '../fixtures.ts';
import { element, group, open_app, view } from '../views.ts';

/**
 * True at the width of 340 that the first test sets, false again at 390.
 */
const is_narrow = value(
  'PageData',
  { name: 'Current Page Width' },
  { name: 'less_than', args: 360 },
);
const color = (bgcolor: string) => ({ background_style: 'bgcolor', bgcolor });
const linear = { duration: 600, fn: 'linear' };

/** From now on the page keeps what is seen of the element of this colour after each frame. */
const watch_frames = (page: Page, color: string) =>
  page.evaluate((color) => {
    // A message posted from an animation frame callback is handled after that callback, when the
    // browser has had its chance to paint. Measuring in the callback itself could miss what others
    // change in the same frame.
    const after_paint = new MessageChannel();
    const frames: [left: number, width: number, color: string][] = [];
    let seen: Element | undefined;
    Object.assign(globalThis, { frames });
    after_paint.port1.onmessage = () => {
      // Once found, the node is kept, since its colour may change and a new search would lose it.
      // Until then the loop runs on without noting anything.
      seen ??= [...document.querySelectorAll('div')].find(
        (one) => getComputedStyle(one).backgroundColor === color,
      );
      if (seen) {
        const { left, width } = seen.getBoundingClientRect();
        frames.push([left, width, getComputedStyle(seen).backgroundColor]);
      }
      requestAnimationFrame(() => after_paint.port2.postMessage(undefined));
    };
    after_paint.port2.postMessage(undefined);
  }, color);

type Frames = [left: number, width: number, color: string][];
const frames = (page: Page) => page.evaluate<Frames>('globalThis.frames');

test('a condition moves an element, and without it the element comes back', async ({
  page,
  server,
}) => {
  const moving = group(
    'moving',
    50,
    { ...color('#ff0000'), max_width_css: '200px' },
    {
      transitions: { background_style: linear, margin_left: linear, max_width_css: linear },
      states: {
        0: {
          condition: is_narrow,
          properties: { bgcolor: '#0000ff', margin_left: 100, max_width_css: '50%' },
        },
      },
    },
  );
  await open_app(page, server, { views: [view('colours', {}, { elements: [moving] })] });
  await see_view(page, 'colours');
  await watch_frames(page, 'rgb(255, 0, 0)');
  await page.setViewportSize({ width: 340, height: 800 });
  // The margin has reached 100, and the width is half of the page: 50% of 340 is 170.
  await expect.poll(async () => (await frames(page)).at(-1)).toEqual([100, 170, 'rgb(0, 0, 255)']);
  const seen = await frames(page);
  // Recording began before the page was resized, so the first entry shows the element as it was
  // without the condition.
  expect(seen[0]).toEqual([0, 200, 'rgb(255, 0, 0)']);
  // Frames strictly between both ends exist only if the margin moves step by step; a jump would
  // leave none.
  const on_the_way = seen.filter(([left]) => left > 0 && left < 100);
  expect(on_the_way.length).toBeGreaterThan(2);
  // From points to a share there is no way.
  expect(new Set(on_the_way.map(([, width]) => width))).toEqual(new Set([170]));

  await page.setViewportSize({ width: 390, height: 800 });
  // 390 is not less than 360, so the condition ends and the element's own properties apply again.
  await expect.poll(async () => (await frames(page)).at(-1)).toEqual([0, 200, 'rgb(255, 0, 0)']);
});

test('an icon that has moved to another colour keeps it while another drawing is loaded', async ({
  page,
  server,
}) => {
  // Reads the states that `set` below switches on, so each of the two changes can be started
  // separately.
  const state = (id: string) =>
    value('GetElement', { element_id: 'first' }, { name: `custom.${id}` });
  const yes_no = (id: string) => ({ id, display: id, value: 'boolean' });
  const size = { single_width: true, single_height: true, min_width_css: '48px' };
  const icon = element(
    'Icon',
    'icon',
    { icon: 'phosphor star', icon_color: '#ff0000', ...size, min_height_css: '48px' },
    {
      transitions: { icon_color: linear },
      states: {
        0: { condition: state('blue_'), properties: { icon_color: '#0000ff' } },
        1: { condition: state('filled_'), properties: { icon: 'phosphor fill star' } },
      },
    },
  );
  const custom_states = { blue_: yes_no('blue_'), filled_: yes_no('filled_') };
  await open_app(page, server, { views: [view('first', {}, { custom_states, elements: [icon] })] });
  await see_view(page, 'first');
  const set = (id: string) =>
    page.evaluate(`Lib().native_bridge.currentView.state('custom.${id}', true)`);
  const svg = page.locator('svg');
  // The path of the first drawing is kept to tell when the other one has taken its place.
  const outline = await svg.locator('path').getAttribute('d');
  await set('blue_');
  // The colour has to arrive before the recording starts, or the shades on the way from red to
  // blue would be in the set as well.
  await expect(svg).toHaveCSS('color', 'rgb(0, 0, 255)');
  await page.evaluate(() => {
    const colors = new Set<string>();
    Object.assign(globalThis, { colors });
    (function look() {
      // Looks at each icon in the page, so one that stands in only while the drawing is loaded is
      // noted too.
      for (const icon of document.querySelectorAll('svg')) colors.add(getComputedStyle(icon).color);
      requestAnimationFrame(look);
    })();
  });
  await set('filled_');
  await expect(svg.locator('path')).not.toHaveAttribute('d', outline ?? '');
  // Goes on recording for a while after the exchange, so that a late return to red would be
  // caught.
  await page.waitForTimeout(200);
  expect(await page.evaluate('[...colors]')).toEqual(['rgb(0, 0, 255)']);
});

test('what depends on the size of its parent is in its place in the first frame', async ({
  page,
  server,
}) => {
  // Used twice, one inside the other. On a page of 390 the outer group is 390 - 40 = 350 wide and
  // the inner one 350 - 40 = 310, starting at 20 + 20 = 40.
  const centred = { horiz_alignment: 'center', margin_left: 20, margin_right: 20 };
  const inner = group('inner', 50, { ...color('#00ff00'), ...centred });
  const outer = group('outer', 100, centred, { elements: [inner] });
  const views = [view('first'), view('second', {}, { elements: [outer] })];
  await open_app(page, server, { views });
  await see_view(page, 'first');
  // Started on the first view, where nothing has this colour, so the first entry is the frame in
  // which the group first appears.
  await watch_frames(page, 'rgb(0, 255, 0)');
  await page.evaluate('Lib().native_bridge.currentView.message("push_page", "second")');
  await expect.poll(async () => (await frames(page)).length).toBeGreaterThan(5);
  // Arrays in a set are compared by identity. As strings, equal frames fall together and one entry
  // is left for each different look.
  const seen = async () => new Set((await frames(page)).map(String));
  expect(await seen()).toEqual(new Set(['40,310,rgb(0, 255, 0)']));

  // In a browser a view has no size while another one covers it.
  await page.evaluate('Lib().native_bridge.currentView.message("push_page", "first")');
  await see_view(page, 'first');
  await expect.poll(async () => (await frames(page)).at(-1)?.[1]).toBe(0);
  await page.evaluate('Lib().native_bridge.currentView.message("go_back")');
  await see_view(page, 'second');
  await expect.poll(async () => (await frames(page)).at(-1)?.[1]).toBe(310);
  // Coming back adds no third entry: the group goes from no size straight to its full one, without
  // a frame at a wrong width.
  expect(await seen()).toEqual(new Set(['40,310,rgb(0, 255, 0)', '0,0,rgb(0, 255, 0)']));
});

test('in a dark app the way back and the handles of sheets have the colour of its texts', async ({
  page,
  server,
}) => {
  // Of the tokens only these two are set, so `#fafafa` on the arrow and the handle can be told
  // from a dark default.
  const color_tokens = { background: { default: '#101010' }, text: { default: '#fafafa' } };
  const bar = element('AppBar', 'bar', { title: 'Second' });
  const sheet = element('Sheet', 'sheet', { container_layout: 'column' });
  const views = [view('first'), view('second', {}, { elements: [bar, sheet] })];
  await open_app(page, server, { views, settings: { color_tokens } });
  await see_view(page, 'first');
  await page.evaluate('Lib().native_bridge.currentView.message("push_page", "second")');
  await see_view(page, 'second');
  // The arrow gets its colour from an SVG filter, so it is read from the attribute of `feFlood`
  // and not from a style.
  const arrow = page.getByRole('link', { name: /back/ }).locator('feFlood');
  await expect(arrow).toHaveAttribute('flood-color', '#fafafa');

  await page.evaluate(`Lib().native_bridge.currentView.find_instance_by_id('sheet').do_show()`);
  const handle = page.getByLabel('Bottom sheet handle').locator('div');
  await expect(handle).toHaveCSS('background-color', 'rgb(250, 250, 250)');
});
