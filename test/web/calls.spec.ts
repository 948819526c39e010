/*
 * Checks calls to outside services from the side of the page: the first test intercepts a request
 * the browser sends itself, and the second lets eight calls hang on a local server. In both, the
 * call is defined in the settings and a Text element asks for it through a provider string made of
 * the prefix, the service key and the call key. One test looks at what leaves the browser, the
 * other at whether saving and counting go on while answers are pending.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { on_tap, value, text as words } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { element, open_page, web_page } from '../views.ts';

test('a call without secrets goes from the page straight to its service, which learns nothing else', async ({
  page,
  context,
  server,
}) => {
  const call = (more: object) => ({
    name: 'now',
    method: 'get',
    initialized: true,
    no_types: true,
    data_type: 'text',
    url: 'http://weather.test/now',
    params: { 0: { key: 'town', value: 'Oslo' } },
    ...more,
  });
  const calls = { now: call({ in_browser: true }) };
  const apis = { weather: { human: 'Weather', auth: 'none', calls } };
  const asked: [string, Record<string, string>][] = [];
  // Plants a cookie for the service's own domain, so that the header check at the end has
  // something to find if cookies were sent along.
  await context.addCookies([
    { name: 'secret', value: 'of the app', domain: 'weather.test', path: '/' },
  ]);
  // The route has to exist before the page opens, because the text asks for its data on load. It
  // sees requests of this page, so a call made by the server would leave `asked` empty. The
  // allow-origin header lets the page read an answer from another origin.
  await page.route('http://weather.test/**', async (route) => {
    asked.push([route.request().url(), await route.request().allHeaders()]);
    await route.fulfill({ body: 'snow', headers: { 'access-control-allow-origin': '*' } });
  });
  const weather = value('GetDataFromAPI', { provider: 'apiconnector2.weather.now' });
  const elements = [
    element('Text', 'weather', { text: words('It is ', weather), fit_height: true }),
  ];
  await open_page(page, server, {
    pages: [web_page('index', {}, { elements })],
    settings: { apiconnector2_apis: apis },
  });
  await expect(page.getByText('It is snow')).toBeVisible();
  expect(asked.map(([url]) => url)).toEqual(['http://weather.test/now?town=Oslo']);
  const told = Object.keys(asked[0]?.[1] ?? {});
  // `allHeaders` gives names in lower case, so the pattern needs no case flag.
  expect(told.filter((name) => /cookie|kestro|^x-/.test(name))).toEqual([]);
});

test('while a service leaves all calls unanswered, the page saves and shows what it has saved', async ({
  page,
  server,
}) => {
  // The handler never ends a response, so each request stays open until the connections are closed
  // below.
  const silent = createServer(() => {});
  // Port 0 lets the system pick a free port, which can be read once listening has begun.
  await new Promise<void>((resolve) => silent.listen(0, '127.0.0.1', resolve));
  const { port } = silent.address() as AddressInfo;
  const ask = {
    name: 'ask',
    method: 'get',
    initialized: true,
    no_types: true,
    data_type: 'text',
    url: `http://127.0.0.1:${port}/`,
    params: { 0: { key: 'number' } },
  };
  const provider = 'apiconnector2.oracle.ask';
  // The parameter has no value in the definition; each text passes its own, 0 to 7, so the eight
  // calls differ.
  const answers = Array.from({ length: 8 }, (_, at) =>
    element('Text', `answer${at}`, {
      text: value('GetDataFromAPI', { provider, params_number: `${at}` }),
    }),
  );
  const notes = value('Search', { type_to_find: 'custom.note' }, { name: 'count' });
  await open_page(page, server, {
    pages: [
      web_page(
        'index',
        {},
        {
          elements: [
            ...answers,
            element('Button', 'write', { text: words('Write') }),
            element('Text', 'notes', { text: words('Notes: ', notes), fit_height: true }),
          ],
          workflows: [on_tap('write', ['NewThing', { thing_type: 'custom.note' }])],
        },
      ),
    ],
    settings: { apiconnector2_apis: { oracle: { human: 'Oracle', auth: 'none', calls: { ask } } } },
    user_types: { note: { fields: { text_text: { display: 'text', value: 'text' } } } },
  });
  // The count has to appear, and rise from 0 to 1 after the press, with the eight calls still
  // unanswered.
  await expect(page.getByText('Notes: 0')).toBeVisible();
  await page.getByText('Write').click();
  await expect(page.getByText('Notes: 1')).toBeVisible();
  // `close` waits for open connections to end, so the hanging ones are cut first.
  silent.closeAllConnections();
  silent.close();
});
