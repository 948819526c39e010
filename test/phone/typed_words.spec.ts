/*
 * Checks where typed words end up when somebody turns to another person whose data are still on
 * their way. The tests open charts of Ann and Ben, hold back what the page asks, tap Ben, type,
 * and then let the answers through. Afterwards they read the stored fields of both, so a word that
 * went to the wrong one shows.
 */
import type { Page } from '@playwright/test';
import { FRONTS, open_charts } from '../charts.ts';
import { expect, test } from '../fixtures.ts';
import { read } from '../page_data.ts';

/** From now on nothing that the page asks about people has an answer, until it is released. */
async function hold(page: Page) {
  // All held requests wait for the same promise, so one call of release lets them go. The route
  // stays, but later requests pass it at once.
  const { promise: released, resolve: release } = Promise.withResolvers<void>();
  await page.route(/elasticsearch\/m?(get|search)$/, async (route) => {
    await released;
    await route.continue();
  });
  return release;
}

/** What stands in the field of each, once all is there. */
const told = (page: Page, field: string) =>
  expect.poll(() => read(page, `['ann', 'ben'].map((id) => db.get(id).child('${field}').get())`));

test('a chart that opens again for Ben writes nothing into that of Ann', async ({
  page,
  server,
}) => {
  const people = {
    ann: { state_text: 'tea', state_boolean: false },
    ben: { state_text: 'coffee' },
  };
  await open_charts(page, server, 'phone', people, ['state', 'search']);
  await page.getByText('ann!').click();
  const field = page.getByPlaceholder('state', { exact: true });
  await expect(field).toHaveValue('tea');
  await page.getByText('Close!').click();
  await expect(field).toHaveCount(0);
  const release = await hold(page);
  await page.getByText('ben!').click();
  await page.getByText('Open!').click();
  await page.getByText('state?', { exact: true }).click();
  await field.pressSequentially('likes');
  const found = page.getByPlaceholder('search', { exact: true });
  await found.pressSequentially('likes');
  release();
  await expect(page.getByText('search: ben', { exact: true })).toBeVisible();
  // What comes is what he meant.
  await page.keyboard.type(' milk');
  await expect(found).toHaveValue('likes milk');
  await found.blur();
  await told(page, 'state_text').toEqual(['tea', 'likes']);
  await told(page, 'state_boolean').toEqual([false, true]);
  await told(page, 'search_text').toEqual([null, 'likes milk']);
});

for (const front of FRONTS) {
  for (const end of ['left before', 'typed on']) {
    test(`words for Ben never stand with Ann, who is still in sight: ${front}, ${end}`, async ({
      page,
      server,
    }) => {
      await open_charts(page, server, front, { ann: {}, ben: { state_text: 'coffee' } }, ['state']);
      await page.getByText('ann!').click();
      // Ann has to be in sight before the hold begins, or her own data could be held back too.
      await expect(page.getByText('state: ann', { exact: true })).toBeVisible();
      const release = await hold(page);
      await page.getByText('ben!').click();
      const field = page.getByPlaceholder('state', { exact: true });
      await field.pressSequentially('likes');
      if (end === 'left before') await field.blur();
      release();
      // Words typed while Ann was still in sight are let go when Ben's note comes. The field loses
      // the focus as well, so that ' milk' goes nowhere.
      await expect(field).toHaveValue('coffee');
      await expect(field).not.toBeFocused();
      await page.keyboard.type(' milk');
      await told(page, 'state_text').toEqual([null, 'coffee']);
      await page.reload();
      await told(page, 'state_text').toEqual([null, 'coffee']);
    });
  }
}
