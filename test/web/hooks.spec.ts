/*
 * Checks three shapes in an app whose settings choose a runtime version without components. One
 * shape is tested for its look and for how it changes under the mouse, another shows and hides the
 * third. Expected values are CSS as the browser computes it, so the properties appear there in
 * other units.
 */
import { on_tap } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { element, group, open_page, web_page, while_it } from '../views.ts';

const box = {
  fit_width: false,
  single_width: true,
  min_width_css: '100px',
  max_width_css: '100px',
};
const size = { ...box, single_height: true, min_height_css: '50px', max_height_css: '50px' };
const red = { background_style: 'bgcolor', bgcolor: '#FF0000' };

test('elements that are drawn by hooks look, move and answer as the others do', async ({
  page,
  server,
}) => {
  // Hovering does two things at once: the colour turns blue, and the shape stops being a button
  // though it has a workflow. The cursor tells of the second.
  const when_hovered = while_it('is_hovered', { bgcolor: '#0000FF', button_disabled: true });
  const elements = [
    element(
      'Shape',
      'shape',
      { order: 0, ...size, ...red, opacity: 50 },
      { states: when_hovered, transitions: { background_style: { duration: 40, fn: 'linear' } } },
    ),
    element('Shape', 'toggles', { order: 1, ...size }),
    element('Shape', 'hidden', { order: 2, ...size, is_visible: false }),
    group('below', 20, { order: 3 }),
  ];
  const workflows = [
    on_tap('shape', ['HideElement', { element_id: 'below' }]),
    on_tap('toggles', ['ToggleElement', { element_id: 'hidden' }]),
  ];
  await open_page(page, server, {
    // Apps of this runtime version have no components.
    settings: { kestro_version: 20 },
    pages: [web_page('index', {}, { elements, workflows })],
  });
  // The shapes are told apart by their place in the document: 0 is "shape", 1 is "toggles" and 2
  // is "hidden".
  const shape = page.locator('.kestro-element.Shape').first();
  const hidden = page.locator('.kestro-element.Shape').nth(2);

  await expect(shape).toHaveCSS('background-color', 'rgb(255, 0, 0)');
  await expect(shape).toHaveCSS('opacity', '0.5');
  await expect(shape).toHaveCSS('cursor', 'pointer');
  // 40 milliseconds are 0.04 seconds in CSS, and `background_style` becomes a transition of the
  // whole background.
  await expect(shape).toHaveCSS('transition', 'background 0.04s linear');
  expect(await shape.boundingBox()).toMatchObject({ x: 0, y: 0, width: 100, height: 50 });
  await shape.hover();
  await expect(shape).toHaveCSS('background-color', 'rgb(0, 0, 255)');
  // The hand is gone because the state has disabled the button.
  await expect(shape).toHaveCSS('cursor', 'default');

  await expect(hidden).toBeHidden();
  const toggles = page.locator('.kestro-element.Shape').nth(1);
  await toggles.click();
  await expect(hidden).toBeVisible();
  // A second click must undo the first, which an action that only shows would not do.
  await toggles.click();
  await expect(hidden).toBeHidden();
});
