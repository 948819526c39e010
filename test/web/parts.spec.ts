/*
 * Disturbs the network while a page loads its scripts, styles, icons and fonts, and checks that
 * the page still comes up. Routes abort, hold or answer requests by their count or address, and
 * then the test waits for words or fields to appear. Other tests count requests and documents, so
 * that the page neither asks for a lost cause again nor starts over without need.
 */
import { expect, test } from '../fixtures.ts';
import { element, open_page, web_address, web_page } from '../views.ts';

/**
 * Matches the scripts for inputs and tables whatever follows the dash in their file names.
 */
const PARTS = /\/assets\/(inputs|tables)-[^/]*\.js/;
const text = element('Text', 'greeting', { text: 'Good morning' });
const field = element('Input', 'name', { placeholder: 'Your name' });

test('a page that has no inputs shows its words without them', async ({ page, server }) => {
  // The requests are kept open and never let go, so the words can't have waited for these parts.
  const held: (() => void)[] = [];
  await page.route(PARTS, (route) => {
    held.push(() => route.continue());
  });
  await open_page(page, server, { pages: [web_page('index', {}, { elements: [text] })] });
  await expect(page.getByText('Good morning')).toBeVisible();
  // The next page may need them.
  await expect.poll(() => held.length).toBeGreaterThan(0);
});

test('a part that a bad network has swallowed is asked for again', async ({ page, server }) => {
  let lost = 0;
  // The counter is shared by both parts: the first two requests are lost, whichever they are for,
  // and from the third on they pass.
  await page.route(PARTS, (route) => (lost++ < 2 ? route.abort() : route.continue()));
  await open_page(page, server, { pages: [web_page('index', {}, { elements: [text, field] })] });
  await expect(page.getByPlaceholder('Your name')).toBeVisible();
});

for (const file of ['web', 'inputs']) {
  test(`a page begins by itself after a network that lost ${file}, or fell silent in it`, async ({
    page,
    server,
  }) => {
    let asked = 0;
    // Two kinds of failure in turn: the first request breaks off at once, the second hangs. A page
    // that listens for errors alone would get past the first but not the second.
    await page.route(new RegExp(`/assets/${file}-[^/]*\\.js`), (route) => {
      asked++;
      if (asked === 1) return route.abort();
      // Without an answer it waits for ever.
      return asked === 2 ? undefined : route.continue();
    });
    await open_page(page, server, { pages: [web_page('index', {}, { elements: [text, field] })] });
    await expect(page.getByPlaceholder('Your name')).toBeVisible();
    // The field alone would not show that the page went through both failures. A third request
    // does.
    expect(asked).toBeGreaterThan(2);
  });
}

test('a style sheet that a bad network has lost comes later', async ({ page, server }) => {
  let lost = 0;
  const styles = /\/assets\/web-[^/]*\.css/;
  await page.route(styles, (route) => (lost++ < 2 ? route.abort() : route.continue()));
  await open_page(page, server, { pages: [web_page('index', {}, { elements: [text] })] });
  // Browsers give the body a margin of their own, so 0 shows that the style sheet was applied in
  // the end.
  await expect(page.locator('body')).toHaveCSS('margin', '0px');
  await expect(page.getByText('Good morning')).toBeVisible();
});

test('a style sheet that is gone is left alone', async ({ page, server }) => {
  let asked = 0;
  await page.route('**/gone.css', (route) => {
    asked++;
    // A 404 is an answer, unlike an aborted request: asking again would bring the same.
    return route.fulfill({ status: 404 });
  });
  const fonts = { Own: `${web_address(server, 'small-app')}/gone.css` };
  const words = element('Text', 'words', { text: 'Good morning', font_family: 'Own' });
  const pages = [web_page('index', {}, { elements: [words] })];
  await open_page(page, server, { settings: { fonts }, pages });
  await expect.poll(() => asked).toBe(1);
  // The poll above is content with the first request. Only after some time without a second one is
  // it clear that none follows.
  await page.waitForTimeout(2000);
  expect(asked).toBe(1);
});

test('icons and fonts that a bad network has lost come later', async ({ page, server }) => {
  // Each address fails the first time and passes from then on, so every file that is asked for has
  // to be asked for twice.
  const lost = new Set<string>();
  await page.route(/\/(fonts|icon_libraries)\//, (route) => {
    const url = route.request().url();
    if (lost.has(url)) return route.continue();
    lost.add(url);
    return route.abort();
  });
  await page.goto(web_address(server));
  const icon = page.locator('.page_add use');
  // The reference exists in the document before its picture does. It gets a width only once there
  // is something to draw.
  await expect
    .poll(() => icon.evaluate((use) => (use as SVGUseElement).getBBox().width))
    .toBeGreaterThan(0);
  const fonts = () =>
    page.evaluate(() => [...document.fonts].filter(({ status }) => status === 'loaded').length);
  // As many fonts must be loaded as there were font addresses that failed. The next line rules out
  // that both numbers are 0.
  await expect.poll(fonts).toBe([...lost].filter((url) => url.includes('/fonts/')).length);
  expect(await fonts()).toBeGreaterThan(1);
});

test('a page that had to begin again does so as soon the next time', async ({ page, server }) => {
  const asked: number[] = [];
  // The page's own request, and the first of whoever looks after it.
  await page.route(/\/assets\/web-[^/]*\.js$/, (route) =>
    asked.push(Date.now()) < 3 ? route.abort() : route.continue(),
  );
  await open_page(page, server, { pages: [web_page('index', {}, { elements: [text] })] });
  await expect(page.getByText('Good morning')).toBeVisible();
  // Skips the page's own request. If there was no third one, Infinity makes the comparison fail
  // instead of passing on an undefined value.
  const [, second = 0, third = Infinity] = asked;
  expect(third - second, 'what is lost is asked for at once').toBeLessThan(6000);
  // The count of restarts is kept in the history state, which outlives a reload. It has to return
  // to 0, or a later failure would be treated as one of a series.
  await expect.poll(() => page.evaluate(() => history.state?.restarts)).toBe(0);
});

test('a page waits for a busy server, and does not begin again and again', async ({
  page,
  server,
}) => {
  let documents = 0;
  page.on('request', (request) => {
    if (request.isNavigationRequest()) documents++;
  });
  // The server does answer here, but is busy. That is not a lost connection, and loading the
  // document again would only add to its work.
  await page.route(/\/assets\/web-[^/]*\.js$/, (route) => route.fulfill({ status: 503 }));
  await open_page(page, server, { pages: [web_page('index', {}, { elements: [text] })] });
  // Five seconds leave room for a restart that should not happen, and the count of documents would
  // give it away.
  await page.waitForTimeout(5000);
  expect(documents).toBe(1);
});

test('the document names all scripts that a page waits for', async ({ page, server }) => {
  // A set, so that a script that is asked for twice counts once when compared with the names in
  // the document.
  const asked = new Set<string>();
  page.on('request', (request) => {
    if (request.resourceType() === 'script') asked.add(request.url());
  });
  // One element of several kinds, so that the page needs the parts for inputs, tables and films
  // together.
  const elements = [text, field, element('Table', 'table', {}), element('Video', 'film', {})];
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  await expect(page.getByText('Good morning')).toBeVisible();
  const named = await page
    .locator('script[src]')
    .evaluateAll((scripts) => scripts.map((script) => (script as HTMLScriptElement).src));
  expect(named).toHaveLength(7);
  // It is the largest, and browsers ask for six files at once.
  expect(named.findIndex((one) => one.includes('/web-'))).toBeLessThan(6);
  // Compares both ways: a script that was loaded but not named would be found late by the browser,
  // and one that was named but not loaded would be a false promise.
  expect([...asked].sort()).toEqual(named.sort());
});

test('a calendar has its looks where nothing but inputs came late', async ({ page, server }) => {
  // The date field is the page's only element, so no other kind of element can have brought the
  // styles that the calendar needs.
  const elements = [element('DateInput', 'day', { single_height: true, min_height_css: '44px' })];
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  await page.locator('.date_picker_element input').click();
  // The whole box has to lie within the window. Together with its absolute position this tells
  // that the styles are in effect, as an element without them stays in the normal flow.
  await expect(page.locator('.picker--opened .picker__box')).toBeInViewport({ ratio: 1 });
  await expect(page.locator('.picker--opened')).toHaveCSS('position', 'absolute');
});
