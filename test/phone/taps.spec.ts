/*
 * Runs one small bar app on three fronts and checks that taps on Sell count right while fresh data
 * lag behind, and that the button is disabled once the stock is gone. The same group and workflow
 * go into a phone view and a web page, so both tests apply to each front. Each test writes its own
 * drink to the server before it opens the app, since the bar shows the first drink that a search
 * finds.
 */
import { followed_by, on_tap, text, told_by, value } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { read } from '../page_data.ts';
import { element, group, open_app, open_page, view, web_page } from '../views.ts';

const everyone = { permissions: { view_all: true, search_for: true } };
const number = { display: 'number', value: 'number' };
const user_types = {
  drink: { display: 'Drink', fields: { stock_number: number }, privacy_role: { everyone } },
  sale: { display: 'Sale', fields: { left_number: number }, privacy_role: { everyone } },
};
const drinks = value('Search', { type_to_find: 'custom.drink' });
const stock = told_by('bar', 'get_group_data', 'stock_number');
const one_less = followed_by(stock, { name: 'minus', args: 1 });
const bar = group(
  'bar',
  200,
  { group_type: 'custom.drink', data_source: followed_by(drinks, { name: 'first_element' }) },
  {
    elements: [
      element('Text', 'stock', { text: text('In stock: ', stock) }),
      element('Button', 'sell', {
        text: 'Sell',
        button_disabled: followed_by(stock, { name: 'less_than', args: 1 }),
      }),
    ],
  },
);
/**
 * The sale comes first, so that both steps start from the same stock: with 10 left it stores 9,
 * and then the drink changes to 9. The other way round, the sale could read the lowered stock and
 * store 8.
 */
const sell = on_tap(
  'sell',
  [
    'NewThing',
    { thing_type: 'custom.sale', initial_values: { 0: { key: 'left_number', value: one_less } } },
  ],
  [
    'ChangeThing',
    {
      to_change: told_by('bar', 'get_group_data'),
      changes: { 0: { key: 'stock_number', value: one_less } },
    },
  ],
);
const parts = { elements: [bar], workflows: [sell] };
const app = {
  views: [view('start', {}, parts)],
  pages: [web_page('index', {}, parts)],
  user_types,
};

const fronts = {
  'a phone': open_app,
  'a web page': open_page,
  'a web page on the older core': (...[page, server, app]: Parameters<typeof open_page>) =>
    open_page(page, server, app, 'index?newautorun=false'),
};
for (const [name, open] of Object.entries(fronts)) {
  test(`${name} counts each tap, also while newer data of what it changes are on their way`, async ({
    page,
    server,
  }) => {
    server.write([{ id: 'beer', type: 'custom.drink', changes: { stock_number: 10 } }]);
    await open(page, server, app);
    await expect(page.getByText('In stock: 10')).toBeVisible();
    // Fresh data are held back for 5 seconds, but the label has only 2 to change, so it has to
    // count from what the page already knows.
    server.misbehave({ path: '/elasticsearch/mget', delay: 5000, times: 9 });
    for (const left of [9, 8, 7]) {
      const answered = page.waitForResponse(/workflow.start/);
      await page.getByText('Sell').click();
      await expect(page.getByText(`In stock: ${left}`)).toBeVisible({ timeout: 2000 });
      await answered;
    }
    const sales = `db.find('custom.sale', []).all().map((one) => one.child('left_number').get())`;
    // One sale for each tap, each with its own number. A tap that counted from old stock would
    // store a number twice.
    await expect.poll(() => read(page, `${sales}.sort()`)).toEqual([7, 8, 9]);
  });

  test(`${name} tells who can't see that nothing is left to sell`, async ({ page, server }) => {
    server.write([{ id: 'beer', type: 'custom.drink', changes: { stock_number: 1 } }]);
    await open(page, server, app);
    const button = page.getByRole('button', { name: 'Sell' });
    await expect(button).toBeEnabled();
    await button.click();
    await expect(button).toBeDisabled();
  });
}
