/*
 * Plays clicks, moves and presses of the mouse on stacked elements and checks which of them react.
 * The click test tells workflows apart by the hidden text that each one toggles. The other test
 * aims at fixed coordinates, so the order and heights of its groups decide what the pointer meets.
 */
import { on_tap } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { element, group, open_page, web_page, while_it } from '../views.ts';

const text = (id: string, properties = {}) =>
  element('Text', id, { text: id, fit_height: true, min_height_css: '0px', ...properties });

test('a click runs the workflows of the innermost element that has some', async ({
  page,
  server,
}) => {
  const hidden = { is_visible: false, collapse_when_hidden: true };
  // The text has no workflow, so a click on it has to climb to 'inner' and stop there, short of
  // 'outer'.
  const inner = group('inner', 40, {}, { elements: [text('press_inner')] });
  const elements = [
    group('outer', 90, { order: 0 }, { elements: [inner, text('press_outer', { order: 1 })] }),
    text('from_inner', { order: 1, ...hidden }),
    text('from_outer', { order: 2, ...hidden }),
  ];
  const workflows = [
    on_tap('inner', ['ToggleElement', { element_id: 'from_inner' }]),
    on_tap('outer', ['ToggleElement', { element_id: 'from_outer' }]),
  ];
  await open_page(page, server, { pages: [web_page('index', {}, { elements, workflows })] });
  const [from_inner, from_outer] = [page.locator('.from_inner'), page.locator('.from_outer')];
  await expect(page.locator('.inner')).toHaveCSS('cursor', 'pointer');
  await page.getByText('press_inner').click();
  await expect(from_inner).toBeVisible();
  await expect(from_outer).toBeHidden();
  await page.getByText('press_outer').click();
  await expect(from_outer).toBeVisible();
  // A second toggle hides from_inner again. from_outer must stay visible, which it would not if
  // the click also ran the workflow of 'outer'.
  await page.getByText('press_inner').click();
  await expect(from_inner).toBeHidden();
  await expect(from_outer).toBeVisible();
});

test('elements know the pointer over them, and a press', async ({ page, server }) => {
  const red = { background_style: 'bgcolor', bgcolor: '#FF0000' };
  // Three groups of 50 px each lie below one another, so y = 25, 75 and 125 are their middles.
  const elements = [
    group('hovered', 50, { order: 0 }, { states: while_it('is_hovered', red) }),
    group('pressed', 50, { order: 1 }, { states: while_it('is_pressed', red) }),
    group('asked_late', 50, { order: 2 }),
  ];
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  const [hovered, pressed] = [page.locator('.hovered'), page.locator('.pressed')];
  await expect(hovered).toBeVisible();
  await page.mouse.move(100, 25);
  await expect(hovered).toHaveCSS('background-color', 'rgb(255, 0, 0)');
  await page.mouse.move(100, 75);
  await expect(hovered).toHaveCSS('background-color', 'rgb(255, 255, 255)');
  await page.mouse.down();
  await expect(pressed).toHaveCSS('background-color', 'rgb(255, 0, 0)');
  // The button is let go outside the group, and the press has to end all the same.
  await page.mouse.move(100, 300);
  await page.mouse.up();
  await expect(pressed).toHaveCSS('background-color', 'rgb(255, 255, 255)');

  // No state of 'asked_late' depends on the pointer, so its first question comes when the button
  // is already down. That answer has to be true as well as the second.
  const is_pressed = () =>
    page.evaluate(
      "Lib().element.get_page().find_instance_by_id_no_retry('asked_late').state('is_pressed')",
    );
  await page.mouse.move(100, 125);
  await page.mouse.down();
  expect([await is_pressed(), await is_pressed()]).toEqual([true, true]);
  await page.mouse.up();
  expect(await is_pressed()).toBe(false);
});
