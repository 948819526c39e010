/*
 * Checks how a page of 400 parts is drawn: at first enough to fill the window, then the rest in
 * order, unless printing, a workflow, a part named in the address or a reload needs the whole at
 * once. The display helper draws the page and reads its texts in one evaluation.
 */
import type { Page } from '@playwright/test';
import { expect, test } from '../fixtures.ts';
import { element, group, open_page, web_page } from '../views.ts';

const COUNT = 400;
const names = Array.from({ length: COUNT }, (_, order) => `Part ${order}`);
const parts = names.map((text, order) =>
  group(`part${order}`, 30, { order }, { elements: [element('Text', `text${order}`, { text })] }),
);
const end = element('FloatingGroup', 'above', { min_height_css: '20px' });
const pages = [web_page('empty'), web_page('long', {}, { elements: [...parts, end] })];

/**
 * Kept as a string so that display can run it in the same task as the drawing, before any later
 * step adds parts.
 */
const texts = '[...document.querySelectorAll(".main-page .Text")].map((node) => node.innerText)';
/** The texts that stand before anything else can happen. */
const display = (page: Page, then = '') =>
  page.evaluate<string[]>(
    `Lib().element.display(appquery.get_page_by_name('long')); ${then}; ${texts}`,
  );

test('a long page fills the window, and what is below follows in its order', async ({
  page,
  server,
}) => {
  await open_page(page, server, { pages });
  const first = await display(page);
  expect(first.length * 30).toBeGreaterThan(page.viewportSize()?.height ?? 0);
  expect(first).toEqual(names.slice(0, first.length));
  expect(first.length).toBeLessThan(COUNT / 2);
  await expect(page.locator('.FloatingGroup')).toBeAttached();
  await expect.poll(() => page.evaluate(texts)).toEqual(names);
});

test('whoever needs all of a long page has it at once', async ({ page, server }) => {
  await open_page(page, server, { pages });
  expect(await display(page, "dispatchEvent(new Event('beforeprint'))")).toEqual(names);

  await open_page(page, server, { pages });
  const workflow = 'Lib().workflow.run_workflows({ element: Lib().element.get_page() }, [])';
  expect(await display(page, workflow)).toEqual(names);

  // The address now names part300, which can't be scrolled to until it is drawn, so the whole page
  // has to be there at once.
  await page.evaluate('Lib().element.get_page().destroy(); location.hash = "part300"');
  expect(await display(page)).toEqual(names);

  await open_page(page, server, { pages });
  await page.reload();
  expect(await display(page)).toEqual(names);
});
