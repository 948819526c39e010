/** A picker with many options: rows are drawn as somebody comes near them. */
import type { Locator } from '@playwright/test';
import { on_tap, value } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { element, open_app, view, while_it } from '../views.ts';

/**
 * Must stay well above 100, the limit below for how many options may be drawn at first.
 */
const COUNT = 200;
const column = { container_layout: 'column', fit_height: true };

const option = element('Text', 'option', { text: value('ElementParent'), fit_height: true });
const cell = element(
  'SelectableListItem',
  'cell',
  { ...column, group_type: 'text' },
  { elements: [option], states: while_it('selected', { bgcolor: '#6A2C55' }) },
);
/**
 * Static choices are one string with a line for each option. Labels count from 1, so index 0
 * becomes `Option 1`.
 */
const choices = element(
  'SelectableList',
  'choices',
  {
    ...column,
    choices_style: 'static',
    choices: Array.from({ length: COUNT }, (_, at) => `Option ${at + 1}`).join('\n'),
    select_type: 'single',
  },
  { elements: [cell] },
);
const below = element('Text', 'below', { text: 'That is all', fit_height: true, order: 2 });

const chosen = `Lib().native_bridge.currentView.find_instance_by_id('choices').state('value')`;

/**
 * The same list and the same text below it are put into two surroundings, and the loop makes one
 * test of each. Only the sheet has to be opened by its button first.
 */
const places = {
  'a sheet': view(
    'picker',
    {},
    {
      elements: [
        element('Button', 'choose', { text: 'Choose' }),
        element(
          'Sheet',
          'sheet',
          { ...column, default_snap_layout: 'fit_content' },
          { elements: [choices, below] },
        ),
      ],
      workflows: [on_tap('choose', ['ShowElement', { element_id: 'sheet' }])],
    },
  ),
  'a view': view('picker', {}, { elements: [choices, below] }),
};

for (const [place, picker] of Object.entries(places)) {
  test(`of many options in ${place} those near the seen ones are drawn, and each can be chosen`, async ({
    page,
    server,
  }) => {
    await open_app(page, server, { views: [picker] });
    if (place === 'a sheet') await page.getByText('Choose').click();
    const options = page.getByText(/^Option \d+$/);
    // Without `exact` this would also find `Option 120` and the others that begin alike, and the
    // check would fail for having several matches.
    await expect(page.getByText('Option 12', { exact: true })).toBeVisible();
    await page.waitForTimeout(500);
    expect(await options.count()).toBeLessThan(100);
    const [first, last] = ['Option 1', `Option ${COUNT}`].map((one) =>
      page.getByText(one, { exact: true }),
    ) as [Locator, Locator];
    // Both tops are read in one call in the page, and their difference does not depend on how far
    // it is scrolled.
    const height = async () =>
      first.evaluate(
        (one, other) => (other?.getBoundingClientRect().y ?? 0) - one.getBoundingClientRect().y,
        await page.getByText('That is all').elementHandle(),
      );
    // Taken while fewer than half of the rows are drawn, so it shows the room that is kept for the
    // others.
    const expected = await height();

    await first.hover();
    await expect(async () => {
      await page.mouse.wheel(0, 2000);
      await expect(last).toBeInViewport({ timeout: 50 });
    }).toPass();
    // Rows that were drawn on the way down stay, so at the end all 200 are in the document.
    expect(await options.count()).toBe(COUNT);
    // What stands below keeps its place when rows come, but for parts of points that add up.
    expect(Math.abs((await height()) - expected)).toBeLessThan(2);
    await last.click();
    // The last option has index 199 in the array but is held as 200: the state counts from one.
    await expect.poll(() => page.evaluate(chosen)).toEqual([COUNT]);
  });
}
