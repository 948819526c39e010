/*
 * Measures in pixels where floating elements stand: at the edges of the window, below a button,
 * and below the bar of a phone's view. The tests fix the window or the sizes of their content, so
 * that places can be worked out from margins and offsets. `floating` and `sized` build the
 * elements, and `box` reads the result as the window sees it, which makes y change when the page
 * scrolls. Positions that follow a scroll or a change of layout are polled, since they may be a
 * few frames late.
 */
import type { Page } from '@playwright/test';
import { on_tap } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { element, group, open_page, reusable, view, web_page } from '../views.ts';

/**
 * Gives null for an element that is not visible, hence the `?.` at its callers.
 */
const box = (page: Page, name: string) => page.locator(`.${name}`).boundingBox();

/** As large as its content, which is 100 by 40. */
const floating = (id: string, properties: object) =>
  element(
    'FloatingGroup',
    id,
    {
      container_layout: 'column',
      fit_width: true,
      fit_height: true,
      min_height_css: '0px',
      margin_top: 10,
      margin_right: 20,
      margin_bottom: 30,
      margin_left: 40,
      ...properties,
    },
    { elements: [group(`in_${id}`, 40, sized(100))] },
  );
/**
 * Equal least and greatest widths leave no room to stretch. `floating` above uses this constant
 * only when it is called, so calls to `floating` have to come after this line has run.
 */
const sized = (width: number) => ({
  single_width: true,
  min_width_css: `${width}px`,
  max_width_css: `${width}px`,
});

test('floating groups keep their distance from the edges while the page scrolls', async ({
  page,
  server,
}) => {
  const to = (horizontal: string, vertical: string, more = {}) => ({
    floating_reference: vertical,
    floating_reference_horizontal_resp: horizontal,
    ...more,
  });
  // "tall" makes the page scroll. The floating groups stand after it, yet their places depend on
  // the window and not on its 3000 pixels.
  const elements = [
    group('tall', 3000),
    floating('start', to('left', 'top')),
    floating('end', to('right', 'bottom')),
    floating('middle', to('center', 'top', { fit_width: false, max_width_css: '200px' })),
    floating('high', to('left', 'bottom', { fit_height: false })),
    floating('on_paper', to('right', 'none')),
    floating('slow', to('left', 'top', { parallax: 0.5 })),
    floating('behind', to('left', 'top', { float_zindex: 'back' })),
    floating('above', to('left', 'top', { zindex: 3 })),
  ];
  await page.setViewportSize({ width: 600, height: 500 });
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  await expect(page.locator('.in_above')).toBeVisible();
  // Worked out from the window of 600 by 500 and the margins. "end" is at 600 - 20 - 100 = 480 and
  // 500 - 30 - 40 = 430. "middle" is centred between the margins, from 40 to 580, so its 200 begin
  // at 210. "high" fills 500 - 10 - 30 = 460.
  const before = {
    start: { x: 40, y: 10, width: 100, height: 40 },
    end: { x: 480, y: 430, width: 100, height: 40 },
    middle: { x: 210, y: 10, width: 200, height: 40 },
    high: { x: 40, y: 10, width: 100, height: 460 },
    on_paper: { x: 480, y: 10, width: 100, height: 40 },
  };
  // Measures just the groups that `before` names, so the result can be compared with it as a
  // whole.
  const places = async () =>
    Object.fromEntries(
      await Promise.all(Object.keys(before).map(async (id) => [id, await box(page, id)])),
    );
  expect(await places()).toEqual(before);
  await expect(page.locator('.behind')).toHaveCSS('z-index', '0');
  await expect(page.locator('.above')).toHaveCSS('z-index', '1504');
  await page.evaluate('scrollTo(0, 100)');
  // Waiting for this one first makes sure that the scroll has been dealt with before the others
  // are measured once.
  await expect.poll(async () => (await box(page, 'slow'))?.y).toBe(60);
  // The one on paper goes along with the page, from 10 to -90; the rest stay where they were.
  expect(await places()).toEqual({ ...before, on_paper: { ...before.on_paper, y: -90 } });
});

test('a panel opens below its button, goes where that goes, and closes at a click elsewhere', async ({
  page,
  server,
}) => {
  const menu = element(
    'GroupFocus',
    'menu',
    {
      container_layout: 'column',
      reference: 'opens',
      offset_left: 5,
      offset_top: 3,
      fit_height: true,
      min_height_css: '0px',
      min_width_css: '60px',
      max_width_css: '150px',
    },
    { elements: [group('choice', 40)] },
  );
  const elements = [
    group('above', 700, { order: 0 }),
    group('opens', 50, { order: 1, ...sized(90) }),
    group('grows', 20, { order: 2 }),
    group('tall', 2000, { order: 3 }),
    menu,
  ];
  // The choice hides "above" and not the menu, so the test can see that a click inside did its
  // work and still left the panel open.
  const workflows = [
    on_tap('opens', ['ShowElement', { element_id: 'menu' }]),
    on_tap('choice', ['HideElement', { element_id: 'above' }]),
  ];
  await page.setViewportSize({ width: 600, height: 500 });
  await open_page(page, server, { pages: [web_page('index', {}, { elements, workflows })] });
  const panel = page.locator('.menu');
  // Before it is first opened the panel is not in the document at all.
  await expect(panel).toHaveCount(0);
  await page.evaluate('scrollTo(0, 600)');
  await page.locator('.opens').click();
  await expect(panel).toBeVisible();
  // The button begins at 700 and the page is scrolled by 600, so it ends at 100 + 50 in the
  // window; the offset of 3 gives 153. The width is the greatest one allowed, the height that of
  // the choice.
  await expect.poll(() => box(page, 'menu')).toEqual({ x: 5, y: 153, width: 150, height: 40 });
  await page.evaluate('scrollTo(0, 500)');
  // Scrolled back by 100, the button is 100 lower in the window, and the panel with it.
  await expect.poll(async () => (await box(page, 'menu'))?.y).toBe(253);

  // The page moves up below it, and a click inside it closes nothing.
  await page.evaluate("document.querySelector('.above').style.marginTop = '-100px'");
  // Nobody scrolled this time: the layout alone moved the button up by 100, and the panel has to
  // notice.
  await expect.poll(async () => (await box(page, 'menu'))?.y).toBe(153);
  await page.locator('.choice').click();
  await expect(page.locator('.above')).toBeHidden();
  await expect(panel).toBeVisible();
  // A click on a neighbour of the button, outside the panel, closes it.
  await page.locator('.grows').click();
  await expect(panel).toBeHidden();
  // Closed in that way, it can still be opened anew.
  await page.locator('.opens').click();
  await expect(panel).toBeVisible();
});

test('in the editor a phone’s view begins below its bar, and so does what floats over it', async ({
  page,
  server,
}) => {
  const bar = element('AppBar', 'bar', { title: 'Title' });
  const below = floating('float', { floating_reference: 'top', safe_area_behavior: 'outer' });
  // The same content stands in both views, so only the bar makes the difference.
  const elements = [group('content', 20), below];
  const views = [
    view('with_bar', {}, { elements: [bar, ...elements] }),
    view('bare', { padding_top: 5 }, { elements }),
  ];
  const tops = () =>
    Promise.all(
      ['bar', 'content', 'float'].map(async (id) => {
        const node = page.locator(`[data-element=${id}]`);
        // An element that is not there counts as 0 high at 0, since asking for the box of
        // something missing would wait for it until the time is up.
        const { y = 0, height = 0 } = (await node.count())
          ? ((await node.boundingBox()) ?? {})
          : {};
        return { y, end: y + height };
      }),
    );
  await open_page(page, server, { views }, '?mode=edit&view=with_bar');
  // Before the layout has settled the content may still be at the top, so this waits until it has
  // moved down.
  await expect.poll(async () => (await tops())[1]?.y).toBeGreaterThan(0);
  await expect
    .poll(async () => {
      const [bar, content, float] = await tops();
      // The content begins right where the bar ends, and the floating group keeps its top margin
      // of 10 from there.
      return [content?.y === bar?.end, float?.y === (bar?.end ?? 0) + 10];
    })
    .toEqual([true, true]);
  await open_page(page, server, { views }, '?mode=edit&view=bare');
  // The first 0 stands for the bar that this view lacks. The floating group is again 10 below the
  // content's beginning: 50 and 60.
  await expect.poll(async () => (await tops()).map(({ y }) => y)).toEqual([0, 50, 60]);
});

test('a reusable element stands by itself in the editor, with the app’s fonts and colours', async ({
  page,
  server,
}) => {
  const card = reusable('card', { min_height_px: 70 }, { elements: [group('inside', 20)] });
  // The app needs no more than an empty page, because the address asks for the card itself.
  const app = { pages: [web_page('index')], element_definitions: [card] };
  await open_page(page, server, app, '?mode=edit&view=card');
  const root = page.locator('[data-element=card]');
  await expect(page.locator('#inside')).toBeVisible();
  // The group inside is only 20 high, so the 70 comes from the card's own least height.
  expect(await root.boundingBox()).toEqual({ x: 0, y: 0, width: 1000, height: 70 });
  const token = "getComputedStyle(document.documentElement).getPropertyValue('--font_default')";
  expect(await page.evaluate(token)).not.toBe('');
});
