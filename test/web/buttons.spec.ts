/*
 * Builds small apps out of element definitions, opens them in a browser through `open_page`, and
 * checks how buttons, pressable icons and an app bar are laid out and react. The definitions go in
 * as an argument, so each test completes its elements before it opens the page. `button` supplies
 * shared defaults, and `place_of` turns a rendered part into edges, so that the layout tests
 * mostly compare parts with each other instead of fixing pixel positions.
 */
import type { Locator } from '@playwright/test';
import { on_tap } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { element, open_page, view, web_page } from '../views.ts';

const icon = 'phosphor star';
const sized = { single_height: true, min_height_css: '60px' };
/**
 * The id doubles as the label, and the locators below also use it as a CSS class. `properties` is
 * spread last, so a test can replace any default, such as `icon` or `button_type`.
 */
const button = (id: string, properties = {}) =>
  element('Button', id, { text: id, icon, button_type: 'label_icon', ...sized, ...properties });

/**
 * A box at x 10 with width 20 gives left 10 and right 30. `boundingBox` returns null for a part
 * that is not visible, and then all four edges are 0.
 */
const place_of = async (part: Locator) => {
  const { x = 0, y = 0, width = 0, height = 0 } = (await part.boundingBox()) ?? {};
  return { left: x, top: y, right: x + width, bottom: y + height };
};

test('buttons show their icon where it belongs, and earlier ones a label alone', async ({
  page,
  server,
}) => {
  const elements = [
    button('left', { order: 0 }),
    button('right', { order: 1, icon_placement: 'right' }),
    button('top', { order: 2, icon_placement: 'top', icon_size: 20 }),
    button('alone', { order: 3, button_type: 'icon' }),
    button('earlier', { order: 4, element_version: 4 }),
    button('unknown', { order: 5, icon: 'nobody knows' }),
  ];
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  const parts = async (name: string) => {
    // Both inner locators must match exactly one node, or measuring throws. The icon comes first
    // and the label second, an order the destructurings below rely on.
    const node = page.locator(`button.${name}`);
    return [await place_of(node.locator('svg')), await place_of(node.locator('.label-item'))];
  };
  // This assertion retries until the icon is rendered, whereas `place_of` measures once, so it has
  // to come before the first measurement.
  await expect(page.locator('button.left svg use')).toHaveAttribute('href', /regular\.svg#star$/);
  const [left_icon, left_label] = await parts('left');
  expect(left_icon?.right).toBeLessThan(left_label?.left ?? 0);
  const [right_icon, right_label] = await parts('right');
  expect(right_icon?.left).toBeGreaterThan(right_label?.right ?? 0);
  const [top_icon, top_label] = await parts('top');
  expect(top_icon?.bottom).toBeLessThan(top_label?.top ?? 0);
  expect((top_icon?.bottom ?? 0) - (top_icon?.top ?? 0)).toBe(20);
  await expect(page.locator('button.alone')).toHaveText('');
  // The same icon and `label_icon` type are set here as on the others; `element_version: 4` alone
  // is what leaves the label without an icon.
  await expect(page.locator('button.earlier')).toHaveText('earlier');
  await expect(page.locator('button.earlier svg')).toHaveCount(0);
  // An icon name that cannot be resolved still renders its `use` node, with an empty reference.
  await expect(page.locator('button.unknown use')).toHaveAttribute('href', '');
});

test('who presses a button or an icon runs its workflows, unless it is disabled', async ({
  page,
  server,
}) => {
  // Each answer starts hidden and is revealed by the workflow of one pressed element, so its
  // visibility tells whether that workflow ran.
  const answer = (id: string) =>
    element('Text', id, { text: id, is_visible: false, collapse_when_hidden: true, order: 9 });
  const elements = [
    button('press', { order: 0 }),
    element('Icon', 'glyph', { icon, order: 1 }),
    element('Icon', 'off', { icon, order: 2, button_disabled: true }),
    ...['pressed', 'pointed', 'never'].map(answer),
  ];
  const workflows = [
    on_tap('press', ['ShowElement', { element_id: 'pressed' }]),
    on_tap('glyph', ['ShowElement', { element_id: 'pointed' }]),
    on_tap('off', ['ShowElement', { element_id: 'never' }]),
  ];
  await open_page(page, server, { pages: [web_page('index', {}, { elements, workflows })] });
  await expect(page.locator('.off')).toHaveAttribute('tabindex', '-1');
  // `force` skips Playwright's check that the target is enabled, so the click is really sent. It
  // comes first, which gives a wrongly started workflow time to reveal `never` before the last
  // line looks.
  await page.locator('.off').click({ force: true });
  await page.locator('.press').click();
  await expect(page.getByText('pressed')).toBeVisible();
  // Tab moves on from the button just clicked to the icon `glyph`, and Enter must run its workflow
  // as a click would.
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await expect(page.getByText('pointed')).toBeVisible();
  await expect(page.getByText('never')).toBeHidden();
});

test('the canvas of the editor shows the app bar of a view, with its buttons at their sides', async ({
  page,
  server,
}) => {
  const bar = (title_style_ios: string) => {
    const fits = { fit_width: true, fit_height: true, text: undefined };
    const at = (id: string, app_bar_button_type: string) =>
      element('AppBarButton', id, { ...fits, text: id, app_bar_button_type });
    // The trailing button is listed before the leading one, so the expected places can come from
    // the button type but not from the list order.
    const elements = [at('save', 'trailing'), at('leave', 'leading')];
    const title = {
      title: 'Books',
      title_style_ios,
      override_back_label: true,
      back_label: 'Home',
    };
    return view('phone', {}, { elements: [element('AppBar', 'bar', title, { elements })] });
  };
  // Opens the page anew for each title style and returns the edges in the fixed order Home, leave,
  // Books, save.
  const places = async (style: string) => {
    await open_page(page, server, { views: [bar(style)] }, '?mode=edit&view=phone');
    const parts = ['Home', 'leave', 'Books', 'save'].map((text) => page.getByText(text));
    await expect(parts[3] as Locator).toBeVisible();
    return Promise.all(parts.map(place_of));
  };
  const [back, leave, title, save] = await places('center');
  expect(back?.top).toBeGreaterThan(50);
  // Right edges such as 60, 120, 200 equal their sorted copy, while 120, 60, 200 would not. The
  // comparer is needed because a plain `sort` compares numbers as text and puts 120 before 60.
  expect([back, leave, title].map((part) => part?.right ?? 0)).toEqual(
    [back, leave, title].map((part) => part?.right ?? 0).sort((a, b) => a - b),
  );
  expect(save?.left).toBeGreaterThan(title?.right ?? 0);
  // The leading comma skips the back label. With the large style the title sits below the buttons
  // instead of between them.
  const [, large_leave, large_title] = await places('large');
  expect(large_title?.top).toBeGreaterThan(large_leave?.bottom ?? 0);
});
