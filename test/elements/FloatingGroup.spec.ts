/*
 * Scrolls the example page and compares where floating and ordinary texts stand, then asks the
 * browser which of them a finger would reach.
 */
import { expect, see_view, test } from '../fixtures.ts';

test('floating groups keep their place while the view scrolls, or follow it slowly', async ({
  page,
}) => {
  await page.goto('/elements/FloatingGroup');
  const top = async (text: string) => (await page.getByText(text).boundingBox())?.y ?? Number.NaN;
  await expect(page.getByText('Over the lines')).toBeInViewport({ ratio: 1 });
  const before = [await top('Over the lines'), await top('At half the speed')] as const;

  await page.mouse.move(100, 400);
  await page.mouse.wheel(0, 200);
  // The wheel turns by 200, and at half the speed the text ends 100 lower in the window. Once that
  // is reached the scrolling is over, so the other text can be read without a poll.
  await expect.poll(() => top('At half the speed')).toBe(before[1] + 100);
  expect(await top('Over the lines')).toBe(before[0]);

  // Where nothing floats, the lines feel the finger; what lies behind them does not.
  const hit = (text: string) =>
    page.getByText(text).evaluate((element) => {
      const { x, y, width, height } = element.getBoundingClientRect();
      return element.contains(document.elementFromPoint(x + width / 2, y + height / 2));
    });
  expect([
    await hit('Line 12'),
    await hit('Over the lines'),
    await hit('Behind the lines'),
  ]).toEqual([true, true, false]);
  await page.getByText('Over the lines').click();
  await see_view(page, 'Button');
});
