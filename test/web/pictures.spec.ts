/*
 * Tests pictures, links and authors' markup on pages that each test builds for itself and opens
 * with open_page. Many picture requests are answered by page.route handlers inside the tests,
 * which decide what arrives, fails or is held back; those handlers have to be in place before the
 * page asks. Several tests give an element a second set of properties through while_wide and
 * resize the window across 600 px to switch between the two. What the network was asked for is
 * recorded and compared with what the page shows.
 */
import type { Page } from '@playwright/test';
import { text, value } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { element, open_page, web_address, web_page } from '../views.ts';

/**
 * Wraps a plain string as a stored expression, so that the property is a value to be worked out
 * and not a literal.
 */
const said = (arbitrary_text: string) => value('ArbitraryText', { arbitrary_text });
/**
 * The comparison is strict: a page of 800 px is wide, one of 400 or of exactly 600 is not.
 */
const is_wide = value(
  'PageData',
  { name: 'Current Page Width' },
  { name: 'greater_than', args: 600 },
);
/**
 * States are keyed by their position, so this is a list of one. Its properties take the place of
 * the element's own while the condition holds.
 */
const while_wide = (properties: object) => ({
  0: { name: 'wide', condition: is_wide, properties },
});

/** Twice as wide as high; the address is that of an uploaded file. */
const stored = (name: string) => `//any.files.apps.localhost/${name}`;
/**
 * The returned array is the one that the handler goes on pushing to, so it grows after the return.
 * A test that wants to count afresh has to empty it in place with `length = 0`; a new array would
 * not be filled. Call this before opening the page, or the first requests would miss the handler.
 */
async function serve_pictures(page: Page): Promise<string[]> {
  const asked: string[] = [];
  await page.route('**/*.files.apps.localhost/**', (route) => {
    const { pathname } = new URL(route.request().url());
    asked.push(pathname);
    // The path is recorded before this answer, so requests for a missing picture are in the list
    // too.
    if (pathname.endsWith('missing.png')) return route.fulfill({ status: 404 });
    // The answer is 200 by 100 whatever size the address asks for. Only the ratio of two to one
    // matters to the tests: a box 400 wide becomes 200 high.
    const body = '<svg xmlns="http://www.w3.org/2000/svg" width="200" height="100"/>';
    return route.fulfill({ contentType: 'image/svg+xml', body });
  });
  return asked;
}
const size_of = async (page: Page, name: string) => {
  // boundingBox gives null for an element without a box. Falling back to [0, 0] lets a poll try
  // again where destructuring null would throw.
  const { width = 0, height = 0 } = (await page.locator(`.${name}`).boundingBox()) ?? {};
  return [Math.round(width), Math.round(height)];
};

test('a picture is fetched once, at the size of its box, and gives that its height', async ({
  page,
  server,
}) => {
  const asked = await serve_pictures(page);
  // With no minimum height, the height that is measured comes from the picture or from the aspect
  // ratio alone.
  const fits = { fit_height: true, min_height_css: '0px' };
  const image = (id: string, name: string, more = {}) =>
    element('Image', id, { ...fits, src: said(stored(name)), alt_tag: name, ...more });
  // The last element has no `src`, and the exact list of requests checked below leaves no room for
  // one made on its behalf.
  const elements = [
    image('whole', 'whole.png', { order: 0 }),
    image('lost', 'missing.png', { order: 1 }),
    image('framed', 'framed.png', {
      order: 2,
      use_aspect_ratio: true,
      aspect_ratio_width: 4,
      aspect_ratio_height: 3,
    }),
    element('Image', 'none', { ...fits, order: 3 }),
  ];
  await page.setViewportSize({ width: 400, height: 700 });
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  // The height is polled because it follows only when the picture has arrived: 400 * 100 / 200 =
  // 200.
  await expect.poll(() => size_of(page, 'whole')).toEqual([400, 200]);
  expect(await size_of(page, 'lost')).toEqual([400, 0]);
  // The aspect ratio of the element wins over that of the picture: 400 * 3 / 4 = 300, not 200.
  expect(await size_of(page, 'framed')).toEqual([400, 300]);
  // A box 400 wide is asked for at w=512, not at its exact width. `h` stays empty where the height
  // depends on the picture, and is 512 * 3 / 4 = 384 where the element's own ratio fixes it.
  await expect(page.getByRole('img', { name: 'whole.png' })).toHaveAttribute('src', /w=512.*whole/);
  // What is missing may only have been lost on its way.
  expect(asked.filter((path) => !path.includes('missing')).sort()).toEqual([
    expect.stringMatching(/w=512,h=,.*whole/),
    expect.stringMatching(/w=512,h=384,.*framed/),
  ]);

  // While the window moves nothing is asked for.
  asked.length = 0;
  // Three sizes follow each other without a pause, and only the last may lead to a request: one
  // for w=1024, which covers the final 900 px.
  for (const width of [500, 700, 900]) await page.setViewportSize({ width, height: 700 });
  await expect.poll(() => size_of(page, 'whole')).toEqual([900, 450]);
  await expect.poll(() => asked.filter((path) => path.includes('whole')).length).toBe(1);
  expect(asked.join()).toMatch(/w=1024.*whole/);
});

test('a picture that a bad network has lost comes later, and one that is gone is left alone', async ({
  page,
  server,
}) => {
  const asked: string[] = [];
  await page.route('**/*.svg', (route) => {
    const path = new URL(route.request().url()).pathname;
    asked.push(path);
    if (path === '/gone.svg') return route.fulfill({ status: 404 });
    // The path has been pushed already, so the first request for lost.svg counts 1 and is aborted,
    // and the second counts 2 and is served. An abort is a failure of the network, unlike the 404
    // above, which is an answer; only the first is worth another try.
    if (asked.filter((one) => one === path).length < 2) return route.abort();
    return route.fulfill({
      contentType: 'image/svg+xml',
      body: '<svg xmlns="http://www.w3.org/2000/svg"/>',
    });
  });
  const box = { single_height: true, min_height_css: '50px' };
  const elements = ['gone', 'lost'].map((name, order) =>
    element('Image', name, {
      order,
      src: `${web_address(server, 'small-app')}/${name}.svg`,
      ...box,
    }),
  );
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  await expect(page.locator('.lost img')).toHaveAttribute('src', /lost/);
  // That no further request comes can't be polled for, so the test leaves a second in which a
  // repeated one for gone.svg would show up.
  await page.waitForTimeout(1000);
  expect(asked.filter((one) => one === '/gone.svg')).toHaveLength(1);
});

test('a picture stays while a bad network loses it at the size of a wider window', async ({
  page,
  server,
}) => {
  await serve_pictures(page);
  const src = said(stored('whole.png'));
  const image = element('Image', 'whole', { fit_height: true, min_height_css: '0px', src });
  await page.setViewportSize({ width: 400, height: 700 });
  await open_page(page, server, { pages: [web_page('index', {}, { elements: [image] })] });
  await expect.poll(() => size_of(page, 'whole')).toEqual([400, 200]);
  let lost = 0;
  // Playwright tries the handler registered last first, so this one takes the requests for w=1024
  // away from serve_pictures, which still answers the rest.
  await page.route(/w=1024/, (route) => {
    lost++;
    return route.abort();
  });
  await page.setViewportSize({ width: 900, height: 700 });
  // More than one loss shows that the page has tried again and failed again. Only then does it
  // mean something that the picture at w=512 is still there.
  await expect.poll(() => lost).toBeGreaterThan(1);
  await expect(page.locator('.whole img')).toHaveAttribute('src', /w=512/);
});

test('only the picture that was asked for last is shown', async ({ page, server }) => {
  const picture = {
    contentType: 'image/svg+xml',
    body: '<svg xmlns="http://www.w3.org/2000/svg"/>',
  };
  // Two promises steer the race: `is_asked` tells the test that the request for late.svg has come
  // in, and `late` holds back its answer until the test resolves it.
  const late = Promise.withResolvers<void>();
  const is_asked = Promise.withResolvers<void>();
  await page.route('**/quick.svg', (route) => route.fulfill(picture));
  await page.route('**/late.svg', async (route) => {
    is_asked.resolve();
    await late.promise;
    await route.fulfill(picture);
  });
  const from = (name: string) => ({ src: said(`${server.url}/${name}.svg`) });
  const image = element(
    'Image',
    'image',
    { ...from('quick'), single_height: true, min_height_css: '50px' },
    { states: while_wide(from('late')) },
  );
  await page.setViewportSize({ width: 400, height: 700 });
  await open_page(page, server, { pages: [web_page('index', {}, { elements: [image] })] });
  const shown = page.locator('.image img');
  await expect(shown).toHaveAttribute('src', /quick/);
  await page.setViewportSize({ width: 800, height: 700 });
  // Without this wait the window could be narrow again before late.svg was asked for, and no
  // outdated answer would be on its way.
  await is_asked.promise;
  await page.setViewportSize({ width: 400, height: 700 });
  // The page gets time to return to the quick picture before the late answer is let go.
  await page.waitForTimeout(100);
  late.resolve();
  // The expected `src` is there already, so an immediate check would pass too early. The pause
  // gives the late picture its chance to replace it wrongly.
  await page.waitForTimeout(300);
  await expect(shown).toHaveAttribute('src', /quick/);
});

// The same test runs for both versions. The version is part of the title because Playwright wants
// titles in a file to be unique.
for (const kestro_version of [20, 30]) {
  test(`a picture of something else is gone at once, its room is not: version ${kestro_version}`, async ({
    page,
    server,
  }) => {
    const picture = {
      contentType: 'image/svg+xml',
      body: '<svg xmlns="http://www.w3.org/2000/svg" width="200" height="100"/>',
    };
    // second.svg is held back until this resolves, which keeps the page in the state between two
    // pictures for as long as the checks need.
    const late = Promise.withResolvers<void>();
    await page.route('**/first.svg', (route) => route.fulfill(picture));
    await page.route('**/second.svg', async (route) => {
      await late.promise;
      await route.fulfill(picture);
    });
    const from = (name: string) => ({ src: said(`${server.url}/${name}.svg`) });
    const fits = { fit_height: true, min_height_css: '0px' };
    const states = while_wide(from('second'));
    const elements = [
      element('Image', 'image', { ...fits, ...from('first') }, { states }),
      element('Image', 'chosen', {
        order: 1,
        src: `${server.url}/first.svg`,
        stretch_or_rescale: 'zoom',
        single_height: true,
        min_height_css: '50px',
      }),
    ];
    await page.setViewportSize({ width: 400, height: 700 });
    const pages = [web_page('index', {}, { elements })];
    await open_page(page, server, { pages, settings: { kestro_version } });
    // The locators rely on document order: 'image' comes first and 'chosen', with order 1, last.
    const [shown, chosen] = [page.locator('.Image img').first(), page.locator('.Image img').last()];
    await expect(shown).toHaveAttribute('src', /first/);
    await expect(chosen).toHaveCSS('object-fit', 'cover');
    await page.setViewportSize({ width: 800, height: 700 });
    // The old picture has to go although the new one has not arrived. The box keeps the old ratio
    // at its new width meanwhile: 800 * 100 / 200 = 400, so what follows it does not jump.
    await expect(shown).toBeHidden();
    expect((await page.locator('.Image').first().boundingBox())?.height).toBe(400);
    late.resolve();
    await expect(shown).toBeVisible();
    await expect(shown).toHaveAttribute('src', /second/);
  });
}

test('a picture in a text that can’t be loaded shows nothing', async ({ page, server }) => {
  const missing = `${server.url}/pictures/missing.svg`;
  // The same address is used once without a size and once with 40 by 30, as only the second has
  // room to keep.
  const text = `[img]${missing}[/img][img=40x30]${missing}[/img]`;
  const elements = [element('Text', 'text', { text, fit_height: true })];
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  const pictures = page.locator('.text img');
  await expect(pictures).toHaveCount(2);
  // `all` does not wait for elements, so the count above has to be settled first, or this loop
  // could run over an empty list.
  for (const picture of await pictures.all()) await expect(picture).toBeHidden();
  // A picture that counts as hidden and still has a box of 40 by 30 is made invisible, not taken
  // out of the layout.
  expect(await pictures.last().boundingBox()).toMatchObject({ width: 40, height: 30 });
});

test('links lead to pages with what they are to know, and outside', async ({ page, server }) => {
  // The bold markup in the text lets the test check that a link draws formatted text and not the
  // brackets.
  const link = (id: string, properties = {}) =>
    element('Link', id, { text: `to [b]${id}[/b]`, fit_height: true, ...properties });
  const outside = (url: string) => ({ linktype: 'url', url });
  const elements = [
    link('page', {
      page: 'other',
      add_parameters: true,
      url_parameters: { 0: { key: 'from', value: 'here' }, 1: { key: 'id', value: 'x' } },
    }),
    link('site', { ...outside('example.com/a'), open_in_new_tab: true, nofollow: true }),
    link('mail', outside('mailto:ann@example.com')),
    link('code', outside('javascript://%0aalert(1)')),
    { ...link('off', { page: 'other' }), states: while_wide({ link_disabled: true }) },
    link('glyph', { show_icon: true, icon: 'fa fa-star' }),
    link('symbol', { show_icon: true, icon: 'phosphor fill star', font_size: 20 }),
  ];
  const other = element('Text', 'there', { text: 'You are there' });
  // At 800 px the state of 'off' holds from the start, so that link begins disabled.
  await page.setViewportSize({ width: 800, height: 700 });
  await open_page(page, server, {
    pages: [web_page('index', {}, { elements }), web_page('other', {}, { elements: [other] })],
  });
  const addresses = ['page', 'site', 'mail', 'code'].map((name) =>
    page.locator(`a.${name}`).getAttribute('href'),
  );
  // The results stand in the order of the names above. The pattern ends after from=here, so the
  // parameter `id` with the value 'x' must not appear. An address without a scheme gets two
  // slashes in front and takes the scheme of the page; one with javascript: gets no href.
  expect(await Promise.all(addresses)).toEqual([
    expect.stringMatching(/\/other\?from=here$/),
    '//example.com/a',
    'mailto:ann@example.com',
    null,
  ]);
  await expect(page.locator('a.site')).toHaveAttribute('target', '_blank');
  await expect(page.locator('a.site')).toHaveAttribute('rel', 'nofollow');
  await expect(page.locator('a.page b')).toHaveText('page');
  // An icon takes the place of the text: the words given to link() must not be drawn beside it.
  await expect(page.locator('a.glyph')).toHaveText('');
  await expect(page.locator('a.glyph .fa-star')).toBeVisible();
  const symbol = page.locator('a.symbol use');
  // The symbol is a reference into a sprite file, with the name of the icon as fragment. The
  // pattern leaves the version in the file name open.
  await expect(symbol).toHaveAttribute('href', /phosphor-[\d.]+-fill\.svg#star$/);
  expect(await page.locator('a.symbol svg').boundingBox()).toMatchObject({ width: 20, height: 20 });
  const off = page.locator('a.off');
  await expect(off).toHaveCSS('pointer-events', 'none');
  // 500 px is below the limit, so the condition fails and the link can be clicked again.
  await page.setViewportSize({ width: 500, height: 700 });
  await expect(off).toHaveCSS('pointer-events', 'auto');
  await page.locator('a.page').click();
  await expect(page.getByText('You are there')).toBeVisible();
});

test('where its address asks for it, links and texts lead on without loading the page', async ({
  page,
  server,
}) => {
  // The address is put together from an expression and a fixed rest, and then set into a [url]
  // tag, so the tag has to cope with a value that is worked out in the page.
  const address = text(value('PageData', { name: 'Website Home' }), 'third?__internalNav=true');
  const pages = [
    web_page(
      'index',
      {},
      {
        elements: [
          element('Link', 'link', { text: 'on', page: 'other', keep_current_page_params: true }),
        ],
      },
    ),
    web_page(
      'other',
      {},
      {
        elements: [element('Text', 'text', { text: text('[url=', address, ']further[/url]') })],
      },
    ),
    web_page('third', {}, { elements: [element('Text', 'end', { text: 'The end' })] }),
  ];
  // The parameter is given here once. The link hands it on through keep_current_page_params, and
  // the address inside the text brings its own.
  await open_page(page, server, { pages }, 'index?__internalNav=true');
  await page.getByText('on').waitFor();
  // A global lives as long as its document. Had one of the two clicks loaded a new one, reading
  // the name at the end would throw.
  await page.evaluate('globalThis.is_first_document = true');
  await page.getByText('on').click();
  await page.getByText('further').click();
  await expect(page.getByText('The end')).toBeVisible();
  expect(await page.evaluate('is_first_document')).toBe(true);
});

const counts = '<output>0</output><script>count()</script>';

test('an author’s markup runs once, in the page or in a document of its own', async ({
  page,
  server,
}) => {
  const errors: string[] = [];
  // Playwright reports uncaught exceptions as 'pageerror', not here. The name of the missing
  // function can turn up in this list only if something in the page writes it to the console.
  page.on('console', (entry) => errors.push(entry.text()));
  const html = (id: string, markup: string, more = {}) =>
    element('HTML', id, { html: markup, fit_height: true, ...more });
  const wide_markup = while_wide({ html: '<b>wide</b>' });
  const elements = [
    html('inline', `<input name="typed">${counts}`),
    html('broken', '<script>no_such_thing()</script>'),
    { ...html('frame', '<i>narrow</i>', { useiframe: true }), states: wide_markup },
  ];
  // Init scripts run before the scripts of a document, so count() exists when the author's markup
  // calls it.
  await page.addInitScript('globalThis.runs = 0; globalThis.count = () => { runs++ }');
  await page.setViewportSize({ width: 400, height: 700 });
  await open_page(page, server, {
    settings: { cookie_opt_in: true },
    pages: [web_page('index', {}, { elements })],
  });
  const framed = page.frameLocator('.frame iframe');
  await expect(framed.locator('i')).toHaveText('narrow');
  await expect(page.locator('.frame iframe')).toHaveAttribute(
    'sandbox',
    'allow-scripts allow-same-origin',
  );
  // Typed text would be lost if the markup were written again, and `runs` would become 2. Both are
  // checked after the frame has changed to 'wide', which proves that the page has reacted to the
  // new width.
  await page.locator('.inline input').fill('kept');
  await page.setViewportSize({ width: 800, height: 700 });
  await expect(framed.locator('b')).toHaveText('wide');
  await expect(page.locator('.inline input')).toHaveValue('kept');
  expect(await page.evaluate('runs')).toBe(1);
  await expect.poll(() => errors.join()).toContain('no_such_thing');
});

test('in safe mode a page writes no markup of its author', async ({ page, server }) => {
  // The flag has to be set before the app's own scripts run, hence an init script and not a later
  // evaluate.
  await page.addInitScript('globalThis.kestro_safe_mode = true');
  const elements = [
    element('HTML', 'markup', { html: '<b>danger</b>', fit_height: true }),
    element('Text', 'text', { text: 'safe', order: 1 }),
  ];
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  // Waiting for the text shows that the page has been drawn; an empty element before that would
  // prove nothing.
  await expect(page.getByText('safe')).toBeVisible();
  await expect(page.locator('.markup')).toBeEmpty();
});
