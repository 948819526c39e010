/*
 * Checks that groups and texts look the same on a web page as in the phone app, and that
 * conditions, long words and lack of room change a look as they should. Where the two are
 * compared, the phone's side is drawn and measured first, after a wait, and the web page is then
 * measured again and again until it agrees. The other tests read computed styles and sizes from
 * the web page alone.
 */
import type { Page } from '@playwright/test';
import pixelmatch from 'pixelmatch';
import { PNG } from 'pngjs';
import { value } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import {
  element,
  group,
  open_app,
  open_page,
  view,
  web_address,
  web_page,
  while_it,
} from '../views.ts';

const picture = async (page: Page) => PNG.sync.read(await page.screenshot());

/** How many pixels of two pictures differ. */
function difference(one: PNG, other: PNG): number {
  // The size is taken from the first picture, and pixelmatch throws if the other has a different
  // one. No picture of the differences is asked for, and the threshold lets slight shifts of
  // colour pass.
  const { width, height } = one;
  return pixelmatch(one.data, other.data, undefined, width, height, { threshold: 0.1 });
}

const square =
  'data:image/svg+xml,%3Csvg xmlns="http://www.w3.org/2000/svg" width="20" height="20"%3E%3Crect width="20" height="20" fill="teal"/%3E%3C/svg%3E';
const gradient = {
  background_style: 'gradient',
  background_gradient_from: '#FF0000',
  background_gradient_mid: '#FFFFFF',
  background_gradient_to: '#0000FF',
};
const image = {
  background_style: 'image',
  background_image: square,
  background_color_if_empty_image: '#EEEEEE',
};
const solid = { border_style: 'solid', border_color: '#6A2C55', border_width: 3 };
/**
 * Each entry becomes one group, so a look added here is compared as well. The last mixes borders
 * given side by side, some without a colour or with a roundness alone, so defaults are compared
 * too.
 */
const looks: object[] = [
  { background_style: 'bgcolor', bgcolor: 'rgba(255, 0, 0, 0.5)', ...solid },
  { ...gradient, border_roundness: 12 },
  { ...gradient, background_gradient_direction: 'right' },
  { ...gradient, background_gradient_direction: 'custom', background_gradient_custom_angle: 30 },
  { ...gradient, background_gradient_style: 'radial', background_radial_gradient_xpos: 50 },
  { ...image, ...solid },
  { ...image, center_background: true },
  { ...image, background_size_cover: true },
  {
    background_style: 'bgcolor',
    bgcolor: '#EEEEEE',
    four_border_style: true,
    opacity: 60,
    border_style_top: 'solid',
    border_width_top: 5,
    border_color_top: '#FF0000',
    border_style_left: 'solid',
    border_width_left: 3,
    border_roundness_right: 20,
  },
];

test('groups look on a web page as they do on a phone', async ({ page, server }) => {
  const elements = looks.map((look, order) =>
    group(`group${order}`, 60, { order, margin_top: 8, ...look }),
  );
  await open_app(page, server, { views: [view('phone', {}, { elements })] });
  await page.waitForTimeout(1000);
  const on_phone = await picture(page);
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  await expect(page.locator('.group0')).toBeVisible();
  // Each try takes a new picture of the web page, as images may still be loading. Fewer than 150
  // pixels may differ, which leaves room for smoothed edges but not for a missing group.
  await expect.poll(async () => difference(on_phone, await picture(page))).toBeLessThan(150);
});

test('a look follows its conditions, with the transitions of the element', async ({
  page,
  server,
}) => {
  // The tuple type made by 'as const' lets the array be spread into the parameters of value. The
  // condition is false at the first width of 390 and true once the window is 800 wide.
  const is_wide = value(
    ...(['PageData', { name: 'Current Page Width' }, { name: 'greater_than', args: 600 }] as const),
  );
  // Changes some properties and leaves the others to the box. The width of 3 stays set, yet the
  // computed border becomes 0px, because a border of style 'none' has no width.
  const wide = { bgcolor: '#0000FF', boxshadow_style: 'inset', border_style: 'none' };
  const box = group(
    'box',
    50,
    { background_style: 'bgcolor', bgcolor: '#FF0000', ...solid, boxshadow_style: 'outset' },
    {
      states: { 0: { name: 'wide', condition: is_wide, properties: wide } },
      transitions: { background_style: { duration: 100, fn: 'ease-in' } },
    },
  );
  await open_page(page, server, { pages: [web_page('index', {}, { elements: [box] })] });
  const node = page.locator('.box');
  await expect(node).toHaveCSS('background-color', 'rgb(255, 0, 0)');
  await expect(node).toHaveCSS('border-top-width', '3px');
  await expect(node).toHaveCSS('box-shadow', 'rgb(170, 170, 170) 2px 2px 4px 0px');
  await expect(node).toHaveCSS('transition', 'background 0.1s ease-in');
  await page.setViewportSize({ width: 800, height: 600 });
  // This check repeats until it holds, so the colours passed through during the transition of
  // 100ms do no harm.
  await expect(node).toHaveCSS('background-color', 'rgb(0, 0, 255)');
  await expect(node).toHaveCSS('border-top-width', '0px');
  await expect(node).toHaveCSS('box-shadow', 'rgb(170, 170, 170) 2px 2px 4px 0px inset');
});

test('texts look on a web page as they do on a phone', async ({ page, server }) => {
  await page.goto('/elements/Text');
  await page.waitForTimeout(2000);
  // Positions are compared in steps of 4px, which forgives small differences between the two ways
  // of drawing: 99 and 101 both give 25. Near the edge of a step even one pixel can count, as 101
  // gives 25 and 102 gives 26.
  const place = async (text: string) => {
    const found = await page.getByText(text, { exact: true }).boundingBox();
    return [found?.x, found?.y].map((at) => Math.round((at ?? Number.NaN) / 4));
  };
  const texts = ['A title in the app’s own style', 'coloured', 'large', 'second'];
  const on_phone = await Promise.all(texts.map(place));
  await page.goto(`${web_address(server, 'elements')}/Text`);
  await expect(page.getByText('In the middle')).toBeVisible();
  await expect.poll(() => Promise.all(texts.map(place))).toEqual(on_phone);
});

test('a word longer than its line breaks, and widens nothing', async ({ page, server }) => {
  // 99 letters without a space are wider than the window. The second element takes its width from
  // its content, which is where a long word could push the page beyond 390.
  const word = 'unbreakable'.repeat(9);
  const elements = [{}, { fit_width: true, min_width_css: '0px' }].map((width, at) =>
    element('Text', `word${at}`, { text: word, fit_height: true, order: at, ...width }),
  );
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  await expect(page.locator('.word1')).toBeVisible();
  expect(await page.evaluate('document.documentElement.scrollWidth')).toBe(390);
});

test('a text without room ends with an ellipsis, and markup of users stays text', async ({
  page,
  server,
}) => {
  const long = group(
    'box',
    60,
    {},
    {
      elements: [
        element(
          'Text',
          'long',
          {
            text: '<img src=x onerror="document.title=1"> [b]many[/b] words '.repeat(20),
            single_height: true,
            min_height_css: '40px',
            max_height_css: '40px',
            font_size: 16,
            line_height: 1.25,
          },
          { states: while_it('is_hovered', { font_size: 32, text: 'other words '.repeat(20) }) },
        ),
      ],
    },
  );
  await open_page(page, server, { pages: [web_page('index', {}, { elements: [long] })] });
  const content = page.locator('.long > div');
  // A line is 16 * 1.25 = 20px high, so 40px hold two. Under the pointer the size becomes 32, a
  // line takes 40px, and the clamp has to go down to one.
  await expect(content).toHaveCSS('-webkit-line-clamp', '2');
  expect((await content.boundingBox())?.height).toBe(40);
  // The text contains an img tag as plain words. Had it been read as markup, an element would be
  // found here.
  expect(await page.locator('.long img').count()).toBe(0);
  await content.hover();
  await expect(content).toHaveText(/^other/);
  await expect(content).toHaveCSS('-webkit-line-clamp', '1');
});
