/*
 * Moves a mouse over three stacked groups and checks which workflows run and which group counts as
 * pressed. Before each test the view is opened and the app's run_workflows is wrapped, so that the
 * ids of the events collect in a global list. The tests compare that whole list, which also shows
 * when something ran twice or should not have run.
 */
import type { Page } from '@playwright/test';
import { expect, see_view, test } from '../fixtures.ts';
import { group, open_app, view } from '../views.ts';

const workflow = (id: string, element_id: string, type: string, properties = {}) => ({
  id,
  type,
  actions: {},
  properties: { element_id, ...properties },
});

/**
 * The heights give the points used below: tapped reaches from 0 to 100, held to 200 and outer to
 * 300, with inner in its upper 50. So 225 lies on both inner and outer.
 */
const plain = view(
  'plain',
  {},
  {
    elements: [
      group('tapped', 100, { order: 1 }),
      group('held', 100, { order: 2 }),
      group('outer', 100, { order: 3 }, { elements: [group('inner', 50)] }),
    ],
    workflows: [
      workflow('tap', 'tapped', 'ButtonClicked'),
      workflow('short tap', 'held', 'ButtonClicked'),
      workflow('soon', 'held', 'ElementPressed', { min_duration: 300 }),
      workflow('later', 'held', 'ElementPressed', { min_duration: 700 }),
      workflow('around', 'outer', 'ButtonClicked'),
    ],
  },
);

/** What has run so far, and what the elements know of the finger. */
const ran = (page: Page) => page.evaluate('globalThis.ran');
const is_pressed = (page: Page, id: string) =>
  page.evaluate(`Lib().native_bridge.currentView.find_instance_by_id('${id}').state('is_pressed')`);

test.beforeEach(async ({ page, server }) => {
  await open_app(page, server, { views: [plain] });
  await see_view(page, 'plain');
  // The wrapper notes the ids and still calls the real function, so the app behaves as before. It
  // needs the view to be open, because Lib comes from the running app.
  await page.evaluate(`(() => {
    const { workflow } = Lib();
    const run = workflow.run_workflows;
    globalThis.ran = [];
    workflow.run_workflows = (context, events) => {
      ran.push(...events.map((event) => event.id()));
      return run(context, events);
    };
  })()`);
});

test('a tap counts where it begins and ends on the element', async ({ page }) => {
  await page.mouse.click(50, 50);
  await expect.poll(() => ran(page)).toEqual(['tap']);

  await page.mouse.move(50, 50);
  await page.mouse.down();
  await expect.poll(() => is_pressed(page, 'tapped')).toBe(true);
  // Leaving the element ends the press while the button is still down, and letting go at 400 adds
  // no second tap to the list.
  await page.mouse.move(50, 400, { steps: 5 });
  await expect.poll(() => is_pressed(page, 'tapped')).toBe(false);
  await page.mouse.up();

  // Nobody waits for a tap on the inner one.
  await page.mouse.click(50, 225);
  await expect.poll(() => ran(page)).toEqual(['tap', 'around']);
});

test('who holds longer runs more, and no longer taps', async ({ page }) => {
  await page.mouse.click(50, 150);
  await expect.poll(() => ran(page)).toEqual(['short tap']);
  // The mouse is still at 150 after the click. Holding it there passes 300 and then 700
  // milliseconds, so both workflows run in that order.
  await page.mouse.down();
  await expect.poll(() => ran(page)).toEqual(['short tap', 'soon', 'later']);
  expect(await is_pressed(page, 'held')).toBe(true);
  await page.mouse.up();
  await expect.poll(() => is_pressed(page, 'held')).toBe(false);
  expect(await ran(page)).toEqual(['short tap', 'soon', 'later']);
});

test('an expression that asks whether an element is pressed has it feel the finger, and the tap stays with what holds it', async ({
  page,
}) => {
  expect(await is_pressed(page, 'inner')).toBe(false);
  // It feels a finger once it has been drawn anew. Who lets go elsewhere has not tapped.
  await expect(async () => {
    // Each try first lets go at 600, outside the groups, so a press left over from a failed try
    // ends without a tap.
    await page.mouse.move(50, 600);
    await page.mouse.up();
    await page.mouse.move(50, 225);
    await page.mouse.down();
    await expect.poll(() => is_pressed(page, 'inner'), { timeout: 2000 }).toBe(true);
  }).toPass();
  await page.mouse.up();
  await expect.poll(() => is_pressed(page, 'inner')).toBe(false);
  await expect.poll(() => ran(page)).toEqual(['around']);
});
