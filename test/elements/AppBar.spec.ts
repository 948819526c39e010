/*
 * Runs small apps, built from stored elements, in a browser and looks at the bar of a view: its
 * heading, its way back and its size. Each view is made of a bar and a group, and the tests move
 * between views by messages to the current one.
 */
import { expect, see_view, test } from '../fixtures.ts';
import { element, group, open_app, view } from '../views.ts';

/**
 * The given properties are spread last, so they win over the defaults: `End` turns the way back
 * off like this.
 */
const bar = (title: string, properties = {}) =>
  element('AppBar', `${title}_bar`, { title, show_back_button: true, ...properties });
const view_with = (name: string, properties = {}) =>
  view(name, {}, { elements: [bar(name, properties), group(`below ${name}`, 50)] });

test('a bar has the title of its view and the way back, unless the view has no way back', async ({
  page,
  server,
}) => {
  const views = [
    view_with('Shelf'),
    view_with('Book'),
    view_with('End', { show_back_button: false }),
  ];
  await open_app(page, server, { views });
  const back = page.getByLabel(/back/);
  const push = (name: string) =>
    page.evaluate(`Lib().native_bridge.currentView.message('push_page', '${name}')`);

  // The heading is awaited first, because a count of 0 would also hold on a page that is still
  // empty.
  await expect(page.getByRole('heading', { name: 'Shelf' })).toBeVisible();
  await expect(back).toHaveCount(0);
  await push('Book');
  await expect(page.getByRole('heading', { name: 'Book' })).toBeVisible();
  await back.click();
  await see_view(page, 'Shelf');
  await push('End');
  await expect(page.getByRole('heading', { name: 'End' })).toBeVisible();
  await expect(back).toHaveCount(0);
});

test('the bar of a view tells how wide and high it is, and the view counts as loaded', async ({
  page,
  server,
}) => {
  await open_app(page, server, { views: [view_with('Shelf')] });
  await see_view(page, 'Shelf');
  const ask = (question: string) =>
    page.evaluate(`(() => {
      const view = Lib().native_bridge.currentView;
      const bar = view.find_instance_by_id('Shelf_bar');
      return ${question};
    })()`);
  // The size is a state of the bar's instance, which may be filled in after the first drawing,
  // hence the poll.
  await expect
    .poll(() => ask("[bar.state('current_width'), bar.state('current_height')]"))
    .toEqual([390, 64]);
  await expect.poll(() => ask('Lib().element.page_done_loading(view, true)')).toBe(true);
});
