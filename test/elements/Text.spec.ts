/*
 * Measures where texts of the example page stand, and follows a link from one of them to a new
 * page.
 */
import { expect, test } from '../fixtures.ts';

test('formatted letters stand where they belong', async ({ page }) => {
  await page.goto('/elements/Text');
  const place = async (text: string) => {
    const box = await page.getByText(text, { exact: true }).boundingBox();
    if (!box) throw new Error(`"${text}" can't be seen`);
    return { top: box.y, middle: box.x + box.width / 2, right: box.x + box.width };
  };
  const [high, low] = [await place('high'), await place('low')];
  expect(high.top).toBeLessThan(low.top);
  // 195 is half of a width of 390, and 370 leaves 20 at the right. A precision of 0 allows less
  // than half a pixel of difference.
  expect((await place('In the middle')).middle).toBeCloseTo(195, 0);
  expect((await place('The end')).right).toBeCloseTo(370, 0);
});

test('a link in a text leads there', async ({ page, context }) => {
  await page.goto('/elements/Text');
  // The route is set on the context, as one on the page would not cover the page that the link
  // opens.
  await context.route('https://example.com/**', (route) => route.fulfill({ body: 'There' }));
  const opened = context.waitForEvent('page');
  await page.getByRole('link', { name: 'somewhere' }).click();
  expect((await opened).url()).toBe('https://example.com/');
});
