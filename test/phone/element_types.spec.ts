/*
 * Asks the built app, inside the browser, what it knows of one button, and compares the answers
 * with fixed values. Home has to be shown first, since the button is looked up in the running app.
 * A look into the registry then tells a built element type from one that is still waiting.
 */
import type { ApplicationVersion } from '../../src/lang/app/ApplicationVersion.ts';
import { expect, see_view, test } from '../fixtures.ts';

declare const appquery: Pick<ApplicationVersion, 'element'>;
declare const safe_require: { safe_require(path: string): { registered_elements: object } };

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
  // A property descriptor shows what is stored without running a getter: Button is already an
  // object, HTML still a function.
  const built = await page.evaluate(() => {
    const { registered_elements } = safe_require.safe_require(
      './core/core_elements/core_elements_utilities/element_registry',
    );
    // What is still to be built has its builder there.
    return ['Button', 'HTML'].map(
      (type) => typeof Object.getOwnPropertyDescriptor(registered_elements, type)?.value,
    );
  });
  expect(built).toEqual(['object', 'function']);
});
