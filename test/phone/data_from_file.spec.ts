/*
 * Uploads one large file of separated values and has an app make a thing of each line, once from a
 * phone app and once from a web page. The live count on the screen tells when the import is
 * complete. Meanwhile the longest pause of the event loop is measured, to show that other work
 * gets its turn.
 */
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { on_tap, type Stored, text, value } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { element, open_app, open_page, view, web_page } from '../views.ts';

const size = { single_height: true, min_height_css: '40px' };
const user_types = {
  dish: {
    display: 'dish',
    fields: {
      name_text: { display: 'name', value: 'text' },
      cost_number: { display: 'cost', value: 'number' },
      since_date: { display: 'since', value: 'date' },
    },
    privacy_role: { everyone: { permissions: { view_all: true, search_for: true } } },
  },
};
const COUNT = 100_000;
/**
 * Each record holds what a simple split would break: a separator, doubled quotes and a line break
 * inside quotes, and a decimal comma. The line with position 7 has the cost "7,5".
 */
const lines = Array.from(
  { length: COUNT },
  (_, at) => `"Dish ${at}; with ""salt""\nand pepper";"${at},5";31.12.2025`,
);
const file = ['name;cost;since', ...lines].join('\r\n');

for (const place of ['phone', 'web page']) {
  test(`a file of 100,000 lines is taken over from a ${place}, and others go on meanwhile`, async ({
    page,
    server,
  }) => {
    // Triples the time limit of the test.
    test.slow();
    // The upload comes first, since the action takes the reply to it as its file.
    const stored = await fetch(`${server.url}/fileupload`, {
      method: 'POST',
      body: JSON.stringify({ name: 'dishes.csv', contents: btoa(file), type: 'text/csv' }),
    });
    const dishes = value('Search', { type_to_find: 'custom.dish' }, { name: 'count' });
    const take: [string, Stored] = [
      'UploadCSVData',
      { data_type: 'custom.dish', separator: 'semicolon', file: await stored.json() },
    ];
    const parts = {
      elements: [
        element('Button', 'take', { text: 'Take', order: 0, ...size }),
        element('Text', 'count', { text: text('There are ', dishes), order: 1, ...size }),
      ],
      workflows: [on_tap('take', take)],
    };
    const app = { user_types };
    if (place === 'phone')
      await open_app(page, server, { ...app, views: [view('home', {}, parts)] });
    else await open_page(page, server, { ...app, pages: [web_page('index', {}, parts)] });
    await expect(page.getByText('There are 0')).toBeVisible();
    // Watches the event loop of the process that runs this test, and starts just before the tap so
    // that the preparation does not count.
    const delay = monitorEventLoopDelay({ resolution: 5 });
    delay.enable();
    // The limit grows with the import: if it takes 30 seconds, no single pause may reach 10.
    const begun = Date.now();
    await page.getByText('Take').click();
    await expect(page.getByText(`There are ${COUNT}`)).toBeVisible({ timeout: 300_000 });
    delay.disable();
    // In nanoseconds. Who makes the things in one go holds up the others nearly all the time.
    expect(delay.max / 1e6).toBeLessThan((Date.now() - begun) / 3);
  });
}
