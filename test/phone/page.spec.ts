/*
 * Measures in a browser how views scroll and how they make room for a keyboard. Coloured groups of
 * known height serve as marks, found again by their computed background. A script that runs before
 * the app takes hold of its keyboard listener, and `move_keyboard` calls that listener with a
 * height. Positions and heights are polled, since the app adapts some time after the call.
 */
import type { Page } from '@playwright/test';
import { expect, see_view, test } from '../fixtures.ts';
import { element, group, open_app, view } from '../views.ts';

const colours = ['#FF0000', '#00FF00', '#0000FF'];
/** The keyboard concerns only views that have one. */
const field = element('Input', 'field');
/**
 * Three groups of 600 make 1800, more than the window's 844, so that there is something to scroll.
 * Red starts at 0, green at 600 and blue at 1200.
 */
const tall = colours.map((bgcolor, at) =>
  group(`group${at}`, 600, { bgcolor, order: at }, { elements: [field] }),
);

/** How far down the screen the view's element stands. */
const top_of = (page: Page, colour: string) =>
  page.evaluate(
    (background) =>
      [...document.querySelectorAll('div')]
        .find((element) => getComputedStyle(element).backgroundColor === background)
        ?.getBoundingClientRect().top,
    colour,
  );

/**
 * Until there is a current view this throws inside the page. The words returned instead let a poll
 * go on rather than end the test.
 */
const height_of_view = (page: Page) =>
  page.evaluate(`(() => {
    try {
      return Lib().native_bridge.currentView.state('current_height');
    } catch {
      return 'not measured yet';
    }
  })()`);

// Hands the app's own listener to the window, where `move_keyboard` finds it. The function
// returned is what the app gets for ending its watch.
test.beforeEach(({ page }) =>
  page.addInitScript(`device_answers = {
    watch_keyboard(hear) { globalThis.move_keyboard = hear; return () => {}; },
  }`),
);

/** The window is 844 high. A first view follows the keyboard as soon as it has been seen. */
async function move_keyboard(page: Page, height: number): Promise<void> {
  await page.waitForFunction('globalThis.move_keyboard');
  await page.evaluate(`move_keyboard({ height: ${height}, duration: 0 })`);
}

test('a view scrolls to an element, and stays above the keyboard', async ({ page, server }) => {
  await open_app(page, server, { views: [view('scrolls', {}, { elements: tall })] });
  await see_view(page, 'scrolls');
  // Browsers give computed colours as rgb(), so '#0000FF' has to be asked for in this form.
  const blue = () => top_of(page, 'rgb(0, 0, 255)');
  expect(await blue()).toBe(1200);
  // The second child is green, at 600. With 20 the view scrolls to 620, which leaves blue at 1200
  // - 620 = 580.
  await page.evaluate("Lib().native_bridge.currentView.children[1].message('scroll_to_self', 20)");
  await expect.poll(blue).toBe(580);

  await move_keyboard(page, 300);
  await page.mouse.move(100, 100);
  // Further than the content reaches, so the view stops at its end. Blue's lower edge then stands
  // on the keyboard at 544, and its top at -56.
  await page.mouse.wheel(0, 5000);
  await expect.poll(blue).toBe(844 - 300 - 600);
  await move_keyboard(page, 0);
  await expect.poll(blue).toBe(844 - 600);
});

test('a view that stands still has the room that the keyboard leaves', async ({ page, server }) => {
  const elements = tall.slice(0, 1);
  const stands = view('stands', { view_type: 'not_scrollable' }, { elements });
  await open_app(page, server, { views: [stands] });
  await see_view(page, 'stands');
  const height = () => height_of_view(page);
  // Waits for the full height first, so that 544 below is the answer to the keyboard and not a
  // first measurement.
  await expect.poll(height).toBe(844);
  await move_keyboard(page, 300);
  await expect.poll(height).toBe(544);
});

test('a view has the room that a keyboard leaves which is there already', async ({
  page,
  server,
}) => {
  // The app finds no keyboard listener here, only a visual viewport that is 544 high from the
  // start and never sends an event. The height has to be read, not waited for.
  await page.addInitScript(`
    delete device_answers.watch_keyboard;
    const visualViewport = Object.assign(new EventTarget(), { scale: 1, height: 544 });
    Object.defineProperty(window, 'visualViewport', { value: visualViewport });
  `);
  const elements = tall.slice(0, 1);
  const stands = view('stands', { view_type: 'not_scrollable' }, { elements });
  await open_app(page, server, { views: [stands] });
  await see_view(page, 'stands');
  await expect.poll(() => height_of_view(page)).toBe(544);
});

test('the field that somebody types into stays above the keyboard', async ({ page, server }) => {
  const size = { single_height: true, min_height_css: '50px' };
  const name = element('Input', 'name', { ...size, placeholder: 'Your name', order: 2 });
  // With 700 above it, the field starts below the keyboard's edge at 544, and the 700 after it
  // leave room to scroll.
  const elements = [group('above', 700, { order: 1 }), name, group('below', 700, { order: 3 })];
  await open_app(page, server, { views: [view('form', {}, { elements })] });
  await see_view(page, 'form');
  const bottom = async () => {
    const box = await page.getByPlaceholder('Your name').boundingBox();
    return box && box.y + box.height;
  };
  await page.getByPlaceholder('Your name').click();
  // Makes sure that the field would be covered; otherwise the last check could pass without any
  // scrolling.
  expect(await bottom()).toBeGreaterThan(844 - 300);
  await move_keyboard(page, 300);
  await expect.poll(bottom).toBeLessThanOrEqual(844 - 300);
});
