/*
 * Opens, drags and closes sheets, on the example page and in an app of two sheets. The first test
 * stands in for the back button of a device with a list of listeners that it can call.
 */
import type { Page } from '@playwright/test';
import { expect, see_view, test } from '../fixtures.ts';
import { element, open_app, view } from '../views.ts';

/**
 * Asks the newest listener first and stops at the first that answers true. The result is false if
 * none did. The reversed list is a copy, so a listener may remove itself meanwhile.
 */
const press_back = (page: Page) =>
  page.evaluate('globalThis.back_listeners.toReversed().some((answer) => answer())');

test('a sheet opens as high as its content, and closes by its button, beside it and with the back button', async ({
  page,
}) => {
  // Must be added before `goto`, because it has to run before the scripts of the page.
  await page.addInitScript(`
    globalThis.back_listeners = [];
    globalThis.device_answers = {
      watch_back_button(answer) {
        back_listeners.push(answer);
        return () => back_listeners.splice(back_listeners.indexOf(answer), 1);
      },
    };
  `);
  await page.goto('/elements/Sheet');
  const open = page.getByText('As high as its content').first();
  const close = page.getByText('Close');

  for (const leave of [
    () => close.click(),
    () => page.mouse.click(200, 300),
    () => press_back(page),
  ]) {
    await open.click();
    // With the whole button in sight the sheet has risen, so the next way of leaving meets an open
    // sheet.
    await expect(close).toBeInViewport({ ratio: 1 });
    await leave();
    await expect(close).toHaveCount(0);
  }
  // With the sheet closed, nothing may take the back button any more.
  expect(await press_back(page)).toBe(false);
  await see_view(page, 'Sheet');
});

test('a sheet is dragged up and down, and what floats in it stays in sight', async ({ page }) => {
  await page.goto('/elements/Sheet');
  await page.getByText('With two heights').click();
  const text = page.getByText('Drag me up');
  const floating = page.getByText('Always in sight');
  const top = async () => (await text.boundingBox())?.y ?? Number.NaN;
  const drag_to = async (y: number) => {
    // Grips the sheet at the text, wherever that stands now, so one drag can follow another.
    await page.mouse.move(100, await top());
    await page.mouse.down();
    await page.mouse.move(100, 400, { steps: 5 });
    await page.mouse.move(100, y, { steps: 10 });
    await page.mouse.up();
  };

  await expect.poll(top).toBeLessThan(560);
  await expect(floating).toBeInViewport({ ratio: 1 });
  await drag_to(150);
  // The finger lets go at 150 and the text must end above that.
  await expect.poll(top).toBeLessThan(150);
  await expect(floating).toBeInViewport({ ratio: 1 });
  await drag_to(840);
  await expect(text).toHaveCount(0);
});

test('a sheet that is opened from another one gives way to it again', async ({ page, server }) => {
  // `text` is declared further down, which works because `sheet` is first called after that.
  const sheet = (name: string) =>
    element('Sheet', name, { container_layout: 'column' }, { elements: [text(name)] });
  const text = (name: string) => element('Text', `${name}_text`, { text: `The ${name} one` });
  const views = [view('sheets', {}, { elements: [sheet('lower'), sheet('upper')] })];
  await open_app(page, server, { views });
  await see_view(page, 'sheets');
  const tell = (name: string, step: string) =>
    page.evaluate(`Lib().native_bridge.currentView.find_instance_by_id('${name}').${step}()`);

  await tell('lower', 'do_show');
  await expect(page.getByText('The lower one')).toBeInViewport();
  await tell('upper', 'do_show');
  await expect(page.getByText('The upper one')).toBeInViewport();
  await tell('upper', 'do_hide');
  await expect(page.getByText('The upper one')).toHaveCount(0);
  await expect(page.getByText('The lower one')).toBeInViewport();
});
