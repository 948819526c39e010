/*
 * Drives a browser through small apps and checks what happens between pages: addresses, the way
 * back and forward, scroll places, the line that shows a wait, sign-in and reload. Most tests
 * build their pages from stored elements and workflows, hand them to open_page with the server,
 * then press by visible text and wait for the text of the page that should follow. Two tests about
 * signing in open the server's own address instead. Listeners, routes and awaited events are set
 * up before the step that sets them off, since what has already happened is not reported to them.
 */
import { user_types } from '../../example/app/data.ts';
import { on_tap, value } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { element, group, open_page, web_address, web_page } from '../views.ts';

/**
 * The id doubles as the label, so a test finds the button by the same word that on_tap uses for
 * its workflow.
 */
const button = (id: string) =>
  element('Button', id, { text: id, single_height: true, min_height_css: '40px' });
const text = (id: string) => element('Text', id, { text: id, fit_height: true });

/** From the first page over the second to the third, with one press. */
const pages = (properties = {}) => [
  web_page(
    'first',
    {},
    {
      elements: [button('go')],
      workflows: [
        on_tap(
          'go',
          [
            'ChangePage',
            { element_id: 'second', data_to_send: 'a?b=1&debug_mode=true', ...properties },
          ],
          ['ChangePage', { element_id: 'third', ...properties }],
        ),
      ],
    },
  ),
  web_page('second', {}, { elements: [text('on the second')] }),
  web_page('third', {}, { elements: [text('on the third')] }),
];

// The one press runs two ChangePage actions in a row. The second can only take effect if the
// workflow survives the opening of the second page, so the text of the third page proves that it
// went on.
test('a workflow opens a page and goes on there, with the data that it sends', async ({
  page,
  server,
}) => {
  await open_page(page, server, { pages: pages() });
  // Collected only after the first page is open, so the list holds just the moves that the press
  // causes. The second page may be passed too quickly to be seen, but its path stays here.
  const paths: string[] = [];
  page.on('framenavigated', (frame) => paths.push(new URL(frame.url()).pathname));
  await page.getByText('go').click();
  await expect(page.getByText('on the third')).toBeVisible();
  // The data become one encoded piece of the path: ? turns into %3F, = into %3D and & into %26.
  // Unencoded, debug_mode=true would be read as a parameter of the address.
  expect(paths).toContain('/second/a%3Fb%3D1%26debug_mode%3Dtrue');
  await expect.poll(() => new URL(page.url()).search).toBe('');
});

test('the way back passes over a page that leads on by itself', async ({ page, server }) => {
  // A plain link leads to the guarded page, whose PageLoaded workflow leads on to the third
  // without a press.
  const link = element('Link', 'away', { text: 'away', page: 'guarded', fit_height: true });
  const guard = {
    id: 'guard',
    type: 'PageLoaded',
    properties: {},
    actions: { 0: { id: 'lead', type: 'ChangePage', properties: { element_id: 'third' } } },
  };
  // Only the third page is taken over; the first two are skipped, as this test brings its own.
  const [, , third] = pages();
  const app = {
    pages: [
      web_page('first', {}, { elements: [link] }),
      web_page('guarded', {}, { workflows: [guard] }),
      third as ReturnType<typeof web_page>,
    ],
  };
  await open_page(page, server, app);
  await page.getByText('away').click();
  await expect(page.getByText('on the third')).toBeVisible();
  // One step back has to reach the first page. If the guarded page had kept its place in the
  // history, it would open here and lead forward to the third again.
  await page.goBack();
  await expect(page.getByText('away')).toBeVisible();
});

test('who has the page read to him, and presses nothing, has his way back too', async ({
  page,
  server,
}) => {
  const lead = on_tap('go', ['ChangePage', { element_id: 'third' }]);
  const first = web_page('first', {}, { elements: [button('go')], workflows: [lead] });
  // slice(1) drops the first page of the shared set, so that the one made above, which goes
  // straight to the third, takes its place.
  await open_page(page, server, { pages: [first, ...pages().slice(1)] as (typeof first)[] });
  // A dispatched event runs the click handlers without any real pointer input, so the browser does
  // not count it as an act of the user. The step to the third page must leave a way back all the
  // same.
  await page.getByText('go').dispatchEvent('click');
  await expect(page.getByText('on the third')).toBeVisible();
  await page.goBack();
  await expect(page.getByText('go')).toBeVisible();
});

test('where its address asks for it, an app leads to other pages and back without loading them', async ({
  page,
  server,
}) => {
  // Keeping the parameters carries __internalNav=true along to the second and third page; the
  // check of the address near the end relies on it.
  const app = { pages: pages({ keep_current_page_params: true }) };
  await open_page(page, server, app, 'first?__internalNav=true');
  await page.getByText('go').waitFor();
  // A mark on the global object lives as long as the document does. Any full load on the way would
  // lose it, and the last expectation would fail.
  await page.evaluate('globalThis.is_first_document = true');
  await page.getByText('go').click();
  await expect(page.getByText('on the third')).toBeVisible();
  // The workflow made two moves, so two steps back are needed: from the third page to the second,
  // then to the first.
  await page.goBack();
  await expect(page.getByText('on the second')).toBeVisible();
  await page.goBack();
  await expect(page.getByText('go')).toBeVisible();
  await page.goForward();
  await expect(page.getByText('on the second')).toBeVisible();
  // After all these moves just one page may stand in the document; one left over from an earlier
  // step would raise the count.
  await expect(page.locator('.main-page')).toHaveCount(1);
  expect(new URL(page.url()).search).toBe('?__internalNav=true');
  expect(await page.evaluate('is_first_document')).toBe(true);
});

test('the ways back and forward show what their address names, also when it asks for nothing', async ({
  page,
  server,
}) => {
  // Unlike the test above, nothing here asks to keep the parameters, so the move to the second
  // page does not carry the request for internal navigation along. Going back and forward then
  // passes between an address that has it and one that need not.
  const link = element('Link', 'away', { text: 'away', page: 'second', fit_height: true });
  const [, second, third] = pages();
  const first = web_page('first', {}, { elements: [link] });
  const app = { pages: [first, second, third] as (typeof first)[] };
  await open_page(page, server, app, 'first?__internalNav=true');
  await page.getByText('away').click();
  await expect(page.getByText('on the second')).toBeVisible();
  await page.goBack();
  await expect(page.getByText('away')).toBeVisible();
  await page.goForward();
  await expect(page.getByText('on the second')).toBeVisible();
});

test('a page opens at its top, and the ways back and forward lead to where one was', async ({
  page,
  server,
}) => {
  // The link has 1500 pixels above and below it, so it can't be reached without scrolling and
  // there is room to scroll past it. The two pages link to each other.
  const long = (id: string, to: string) => {
    const elements = [
      group(`${id}_above`, 1500, { order: 0 }),
      element('Link', `${id}_link`, { text: `from ${id}`, page: to, fit_height: true, order: 1 }),
      group(`${id}_below`, 1500, { order: 2 }),
    ];
    return web_page(id, {}, { elements });
  };
  const app = { pages: [long('first', 'second'), long('second', 'first')] };
  await open_page(page, server, app, 'first?__internalNav=true');
  await page.getByText('from first').click();
  // Being attached is enough: the link lies far down, and the page is expected to stand at its
  // top.
  await expect(page.getByText('from second')).toBeAttached();
  const top = () => page.evaluate(() => Math.round(scrollY));
  // The click had to scroll the first page down to its link, so 0 shows that this place was not
  // carried over to the second page.
  expect(await top()).toBe(0);
  await page.evaluate(() => scrollTo(0, 2000));
  await page.goBack();
  // How far the click scrolled depends on the window, hence a lower bound and a look at whether
  // the link is in view. The second page was scrolled by the test itself, so there the exact 2000
  // is expected.
  await expect.poll(top).toBeGreaterThan(500);
  await expect(page.getByText('from first')).toBeInViewport();
  await page.goForward();
  await expect.poll(top).toBe(2000);
  await page.reload();
  await expect.poll(top).toBe(2000);
});

test('who comes back to a long list is where he left it, however late its data come', async ({
  page,
  server,
}) => {
  // Equal least and greatest heights fix each row at 100 pixels, so the length of the list depends
  // on the number of books and not on their titles.
  const book = element('Link', 'book', {
    text: value('ElementParent', {}, { name: 'title_text' }),
    page: 'second',
    single_height: true,
    min_height_css: '100px',
    max_height_css: '100px',
  });
  const books = element(
    'RepeatingGroup',
    'books',
    {
      group_type: 'custom.book',
      data_source: value('Search', { type_to_find: 'custom.book' }),
      show_all_items: true,
      fixed_rows: false,
      fixed_columns: true,
      columns: 1,
      container_layout: 'column',
      fit_height: true,
      min_height_css: '0px',
    },
    { elements: [book] },
  );
  const app = [web_page('first', {}, { elements: [books] }), ...pages().slice(1)];
  await open_page(page, server, { pages: app, user_types });
  const last = page.getByText('The Time Machine');
  await last.scrollIntoViewIfNeeded();
  // Read after the last book was scrolled into view, so that the click need not move the page
  // again and this is the place to come back to.
  const top = await page.evaluate(() => scrollY);
  expect(top).toBeGreaterThan(1000);
  await last.click();
  await expect(page.getByText('on the second')).toBeVisible();
  // Set only once the list has been left, so that just the data for the way back come 700 ms late.
  // Until then the list may be too short to scroll to the old place, and a single early attempt
  // would stop short of it.
  await page.route('**/elasticsearch/**', async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 700));
    await route.continue();
  });
  await page.goBack();
  await expect.poll(() => page.evaluate(() => scrollY)).toBe(top);
});

test('a thin line tells of a long wait, and of no short one', async ({ page, server }) => {
  const head = element('FloatingGroup', 'head', {
    background_style: 'bgcolor',
    bgcolor: '#FFFFFF',
    min_width_css: '100%',
    container_layout: 'row',
    single_height: true,
    min_height_css: '40px',
  });
  // The group of 50 pixels keeps the buttons clear of the floating head, which covers the top 40.
  const elements = [group('below_head', 50), button('long'), button('quiet'), head];
  const workflows = [
    on_tap('long', ['PauseWFClient', { length: 1500 }]),
    on_tap('quiet', ['PauseWFClient', { length: 1000, hide_status_bar: true }]),
  ];
  await open_page(page, server, { pages: [web_page('index', {}, { elements, workflows })] });
  const line = page.locator('#nprogress .bar');
  // A tiny corner at the very top, where the head lies and the line is expected to be drawn.
  const edge = () => page.screenshot({ clip: { x: 0, y: 0, width: 9, height: 2 } });
  await page.getByRole('button', { name: 'long' }).hover();
  const free = await edge();
  await page.getByText('long').click();
  await expect(line).toBeVisible();
  // A visible element may still be covered by another, which toBeVisible does not notice.
  // Differing pictures of the corner show that the line is really painted over the head.
  expect((await edge()).equals(free), 'it lies above the head of the page').toBe(false);
  await expect(line).toHaveCount(0);
  await page.getByText('quiet').click();
  // With hide_status_bar the line is put into the document but must not show. Waiting for it to be
  // attached first keeps the check for hidden from passing before the wait has begun.
  await expect(line).toBeAttached();
  await expect(line).toBeHidden();
  await expect(line).toHaveCount(0);
});

test('a reader signs in at the catalogue, and comes back to where he was', async ({
  page,
  server,
}) => {
  await page.goto(`${web_address(server)}/?shelf=2`);
  await page.getByText('Sign in with a catalogue account').click();
  await page.getByLabel('Name').fill('Clara');
  await page.getByLabel('Password').fill('wuthering');
  await page.getByRole('button').click();
  await expect(page.getByText('Everybody’s books')).toBeVisible();
  await expect(page.getByText('Sign in with a catalogue account')).toBeHidden();
  // The whole query is compared, so the shelf must have survived the way through the sign-in and
  // nothing may have been added to it.
  expect(new URL(page.url()).search).toBe('?shelf=2');
});

test('a link that somebody made up signs nobody in', async ({ page, server }) => {
  // The state has the form of an answer to a sign-in, but nobody began one in this browser, so its
  // resume belongs to nothing that was started here.
  const state = { oauth_provider: 'apiconnector2-readers', resume: 'made-up' };
  const forged = new URLSearchParams({ code: 'of a stranger', state: JSON.stringify(state) });
  // Listening starts before the page opens, because a workflow set off by the address would be
  // requested during loading.
  const started: string[] = [];
  page.on('request', (request) => started.push(new URL(request.url()).pathname));
  await page.goto(`${web_address(server)}/?${forged}`);
  await expect(page.getByText('Sign in with a catalogue account')).toBeVisible();
  expect(new URL(page.url()).search).toBe('');
  expect(started).not.toContain('/workflow/start');
});

test('who has lost his network is told that he waits', async ({ page, server }) => {
  const elements = [button('ready'), button('long')];
  const workflows = [on_tap('long', ['PauseWFClient', { length: 1500 }])];
  await open_page(page, server, { pages: [web_page('index', {}, { elements, workflows })] });
  // Pressing a button fetches the script of the line, even one without a workflow. The wait is set
  // up before the press so that a quick answer is not missed.
  const loaded = page.waitForResponse(/nprogress.*js/);
  await page.getByText('ready').click();
  // A response is reported once its headers are there; finished() waits for the body too, which
  // going offline could otherwise cut off.
  await (await loaded).finished();
  await page.context().setOffline(true);
  await page.getByText('long').click();
  await expect(page.locator('#nprogress .bar')).toBeVisible();
});

test('a line that could not be loaded harms nobody, and comes with the next wait', async ({
  page,
  server,
}) => {
  const failures: Error[] = [];
  page.on('pageerror', (failure) => failures.push(failure));
  // With the press, and when the wait begins.
  await page.route(/nprogress.*js/, (route) => route.abort(), { times: 2 });
  const elements = [button('long')];
  const workflows = [on_tap('long', ['PauseWFClient', { length: 1500 }])];
  await open_page(page, server, { pages: [web_page('index', {}, { elements, workflows })] });
  const failed = page.waitForEvent('requestfailed');
  await page.getByText('long').click();
  await failed;
  // Longer than the pause of 1500, so the first wait is over before the second press. By then both
  // aborted requests are used up, and the script can load.
  await page.waitForTimeout(1600);
  await page.getByText('long').click();
  await expect(page.locator('#nprogress .bar')).toBeVisible();
  expect(failures).toEqual([]);
});

test('a page tells of a newer version of its app, and loads it when its reader wants to', async ({
  page,
  server,
}) => {
  // Begun before the page opens, since its socket connects while loading. A frame may arrive as
  // text or as bytes, so it is turned into a string before the search.
  const told = page
    .waitForEvent('websocket')
    .then((socket) =>
      socket.waitForEvent('framereceived', ({ payload }) =>
        String(payload).includes('last-change'),
      ),
    );
  const settings = { client_safe: { kestro_version: 30, app_language: 'en_us' } };
  await open_page(page, server, { pages: [web_page('index', {}, { elements: [text('a page')] })] });
  await told;
  const news = page.getByRole('button', { name: 'new version' });
  // The first last-change message must not by itself announce a new version. Only what is served
  // after it may bring the button.
  await expect(news).toHaveCount(0);
  server.serve({ _id: 'small-app', app_version: 'live', settings });
  await expect(page.getByText('a page')).toBeVisible();
  // No load may come before the press, so the wait starts right before it and the event can only
  // belong to the reload.
  const loaded = page.waitForEvent('load');
  await news.click();
  await loaded;
});

test('an empty address leads nowhere, and loads no page again', async ({ page, server }) => {
  const elements = [
    button('open'),
    button('open beside'),
    element('Link', 'link', { linktype: 'url', url: ' ', text: 'linked', fit_height: true }),
  ];
  const workflows = [
    on_tap('open', ['OpenURL', { url: '' }]),
    on_tap('open beside', ['OpenURL', { url: ' ', open_in_new_tab: true }]),
  ];
  await open_page(page, server, { pages: [web_page('index', {}, { elements, workflows })] });
  await page.evaluate('globalThis.is_first_document = true');
  // An exact match is needed, as "open" is also the beginning of "open beside".
  for (const name of ['open', 'open beside', 'linked']) {
    await page.getByText(name, { exact: true }).click();
  }
  // Nothing is expected to happen, so there is no event to wait for; the pause gives a load or a
  // new tab time to appear. An empty address otherwise resolves to the page's own and would load
  // it again.
  await page.waitForTimeout(500);
  expect(await page.evaluate('is_first_document')).toBe(true);
  expect(page.context().pages()).toHaveLength(1);
});
