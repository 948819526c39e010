import type { ApplicationVersion } from '../../src/lang/app/ApplicationVersion.ts';
import { expect, see_view, test } from '../fixtures.ts';

declare const appquery: Pick<ApplicationVersion, 'element'>;

test('the built app knows all element types, and builds those that it meets', async ({ page }) => {
  await page.goto('/');
  await see_view(page, 'Home');
  const button = await page.evaluate(() => {
    const element = appquery.element('book_save');
    const known = ['bgcolor', 'icon_size', 'min_height_css'].map((name) =>
      element?.get_styleable_static_property(name),
    );
    return [known, element?.E.events, element?.is_styleable_property('icon_placement')];
  });
  expect(button).toEqual([
    ['var(--color_primary_default)', 22, '52px'],
    ['ButtonClicked', 'ElementPressed', 'OnError'],
    true,
  ]);
  const built = await page.evaluate(() =>
    performance.getEntriesByType('measure').map(({ name }) => name),
  );
  expect(built).toContain('element type Button');
  expect(built).not.toContain('element type HTML');
});
