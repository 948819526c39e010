/*
 * Checks how texts, buttons, icons, links, pictures and markup are drawn in earlier apps, on older
 * pages with drawn boxes and on the editor's canvas. Elements are given as data, and the tests
 * read styles, sizes and texts back from the browser. Where markup holds a script, the global
 * `runs` is set to 0 before the page's own scripts and counts how often it ran.
 */
import type { Page } from '@playwright/test';
import { flowing } from '../../example/app/older_layout.ts';
import { on_tap, text, value } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { drawn, older_page, places } from '../older_pages.ts';
import { element, open_page, web_page } from '../views.ts';

/** Apps of this runtime version have no components. */
const settings = { kestro_version: 20 };
const fits = { fit_height: true, min_height_css: '0px' };
/**
 * Equal minimum and maximum fix the height.
 */
const sized = (height: number) => ({
  single_height: true,
  min_height_css: `${height}px`,
  max_height_css: `${height}px`,
});
/**
 * Wraps a fixed text as an expression, for properties that are computed. One test below has its
 * own `said`, which hides this one there.
 */
const said = (arbitrary_text: string) => value('ArbitraryText', { arbitrary_text });

/** Twice as wide as high. */
const picture = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="200" height="100"><rect width="200" height="100" fill="teal"/></svg>',
)}`;

/**
 * Polls until all the styles fit at once. Their names go in as an argument because the inner
 * function runs in the browser, where the variables of the test do not exist.
 */
const has_styles = (page: Page, name: string, styles: Record<string, string>) =>
  expect
    .poll(() =>
      page.locator(`.kestro-element.${name}`).evaluate((node, names) => {
        const style = getComputedStyle(node) as unknown as Record<string, string>;
        return Object.fromEntries(names.map((one) => [one, style[one]]));
      }, Object.keys(styles)),
    )
    .toEqual(styles);

test('earlier apps show texts, buttons, icons, links, pictures and markup', async ({
  page,
  server,
}) => {
  const elements = [
    element('Text', 'text', { ...fits, order: 0, text: 'a [b]bold[/b] word', font_size: 20 }),
    element('Button', 'button', { ...sized(40), order: 1, text: 'Press', button_type: 'icon' }),
    element('Icon', 'icon', { ...sized(40), order: 2, icon: 'fa fa-star', icon_color: '#FF0000' }),
    element('Link', 'link', { ...fits, order: 3, text: 'to [i]there[/i]', page: 'there' }),
    element('Image', 'image', { ...fits, order: 4, src: said(picture), alt_tag: 'Teal' }),
    element('HTML', 'html', { ...fits, order: 5, html: '<u>own</u><script>runs++</script>' }),
    element('Text', 'answer', {
      order: 6,
      text: 'Pressed',
      is_visible: false,
      collapse_when_hidden: true,
    }),
  ];
  const workflows = [on_tap('button', ['ShowElement', { element_id: 'answer' }])];
  // Has to come before the page opens, since the script in the markup increments a variable that
  // must exist by then.
  await page.addInitScript('globalThis.runs = 0');
  await page.setViewportSize({ width: 400, height: 700 });
  await open_page(page, server, {
    settings,
    pages: [web_page('index', {}, { elements, workflows }), web_page('there')],
  });
  await expect(page.locator('.Text b')).toHaveText('bold');
  await has_styles(page, 'Icon', { color: 'rgb(255, 0, 0)', display: 'flex' });
  // The character is the star of Font Awesome, drawn as text inside an SVG.
  await expect(page.locator('.Icon svg text')).toHaveText('\uf005');
  await expect(page.locator('a.Link')).toHaveAttribute('href', /\/there$/);
  await expect(page.locator('a.Link i')).toHaveText('there');
  const image = page.getByRole('img', { name: 'Teal' });
  // The picture takes the window's width of 400 and, being twice as wide as high, is 400 / 2 = 200
  // high. It may not have loaded yet, hence the poll.
  await expect.poll(async () => (await image.boundingBox())?.height).toBe(200);
  await expect(page.locator('.HTML u')).toHaveText('own');
  // Exactly one: the script in the markup runs when it is drawn, and no second drawing runs it
  // again.
  expect(await page.evaluate('runs')).toBe(1);
  await page.getByRole('button', { name: 'Press' }).click();
  await expect(page.getByText('Pressed')).toBeVisible();
});

test('a script that a link holds is only text, on newer pages and on older ones', async ({
  page,
  server,
}) => {
  const said = value('GetParamFromUrl', { parameter_name: 'name' });
  // The tags around the value belong to the author and become a real element; only the part from
  // the address is to be taken as text.
  const html = text('<u>Hello ', said, '</u>');
  const drawn_html = { html: drawn('HTML', [10, 10, 300, 40], { html }) };
  const lines = flowing(400, drawn_html, [[['html']]]);
  const older = older_page({ width: 400, height: 100 }, drawn_html, lines);
  const newer = web_page(
    'index',
    {},
    { elements: [element('HTML', 'html', { ...sized(50), html })] },
  );
  // As markup, this image would fail to load and run its handler. It counts on `top`, so a run
  // inside a frame would be noticed as well.
  const script = '<img src="/none" onerror="top.runs++">';
  await page.addInitScript('globalThis.runs = 0');
  for (const shown of [newer, older]) {
    await open_page(page, server, { pages: [shown] }, `index?name=${encodeURIComponent(script)}`);
    // The value appears letter for letter after 'Hello', tag and all, within the author's
    // underlined element.
    await expect(page.locator('.HTML u')).toHaveText(`Hello ${script}`);
    expect(await page.evaluate('runs')).toBe(0);
  }
});

test('on older pages icons, links, pictures and markup fit their boxes, or grow', async ({
  page,
  server,
}) => {
  const border = { border_style: 'solid', border_width: 2 };
  const long = 'A link that says much more than its author thought it ever would';
  const elements = {
    icon: drawn('Icon', [10, 10, 30, 40], { icon: 'fa fa-star', ...border }),
    link: drawn('Link', [10, 60, 100, 20], { text: long, page: 'index', font_size: 16 }),
    letterboxed: drawn('Image', [200, 10, 100, 100], { src: said(picture) }),
    adjusted: drawn('Image', [320, 10, 100, 20], {
      src: said(picture),
      stretch_or_rescale: 'adjust_height',
    }),
    cut: drawn('Image', [440, 10, 100, 200], {
      src: picture,
      crop_data: { width_factor: 1.5, height_factor: 2, left_offset: 0.1, top_offset: 0.05 },
    }),
    markup: drawn('HTML', [10, 300, 200, 50], {
      html: '<div style="height: 80px"></div><input>',
      stretch_to_fit: true,
    }),
    frame: drawn('HTML', [300, 300, 200, 50], { html: '<b>framed</b>', useiframe: true }),
  };
  await page.setViewportSize({ width: 700, height: 500 });
  // Outermost are the lines down the page, then the columns of a line, then what stands one below
  // the other in a column: 'link' is drawn under 'icon', and 'markup' starts the second line at
  // 300.
  const lines = [
    [['icon', 'link'], ['letterboxed'], ['adjusted'], ['cut']],
    [['markup'], ['frame']],
  ];
  const app = {
    pages: [older_page({ width: 700, height: 500 }, elements, flowing(700, elements, lines))],
  };
  await open_page(page, server, app);
  await has_styles(page, 'Icon', { fontSize: '21px', fontFamily: 'FontAwesome' });
  const heights = async (...names: string[]) =>
    (await places(page, ...names)).map((place) => place?.[3]);
  // 'adjusted' is 100 wide and so becomes 50 high in place of the 20 drawn, while 'letterboxed'
  // keeps its box of 100.
  await expect.poll(() => heights('adjusted', 'letterboxed')).toEqual([50, 100]);
  // A missing box counts as 0 and fails the comparisons. The link outgrows its 20 pixels by
  // wrapping, and the markup its 50, as it holds a block of 80 with a field after it.
  const [link = 0, markup = 0] = await heights('link', 'markup');
  expect(link).toBeGreaterThan(50);
  expect(markup).toBeGreaterThan(80);
  const images = page.locator('.Image img');
  // In its box of 100 by 100 the picture is 50 high, with (100 - 50) / 2 = 25 above it.
  await expect(images.nth(0)).toHaveCSS('margin-top', '25px');
  await expect(images.nth(0)).toHaveCSS('height', '50px');
  // The crop is given in parts of the box of 100 by 200: the top is 0.05 * 200 = 10 and the width
  // 1.5 * 100 = 150.
  await expect(images.nth(2)).toHaveCSS('margin-top', '10px');
  await expect(images.nth(2)).toHaveCSS('width', '150px');
  await expect(page.frameLocator('.HTML iframe').locator('b')).toHaveText('framed');
});

test('the canvas of the editor shows what links, pictures and markup are made of', async ({
  page,
  server,
}) => {
  // Depends on the current user. In its place the canvas shows the author's example or, for
  // 'unknown', which has none, a description of the expression.
  const email = value('CurrentUser', {}, { name: 'email' });
  const elements = [
    element('Link', 'link', { ...fits, order: 0, text: email, editor_preview_link: 'An example' }),
    element('Image', 'unknown', { ...sized(50), order: 1, src: email }),
    element('Image', 'example', {
      ...sized(50),
      order: 2,
      src: email,
      editor_preview_image: picture,
    }),
    element('HTML', 'html', {
      ...sized(50),
      order: 3,
      html: '<b>own</b><script>top.runs++</script>',
    }),
  ];
  await page.addInitScript('globalThis.runs = 0');
  await open_page(
    page,
    server,
    { pages: [web_page('index', {}, { elements })] },
    'index?mode=edit',
  );
  const inside = (id: string) => page.locator(`[data-element=${id}]`);
  await expect(inside('link')).toHaveText('An example');
  await expect(inside('unknown')).toHaveText(/Current User/);
  await expect(inside('example').locator('img')).toHaveAttribute('src', picture);
  await expect(page.frameLocator('#user_preview_iframe').locator('b')).toHaveText('own');
  // The markup is shown in a frame, and its script must not run there. If it did, `top` would lead
  // it to the counter of this window.
  expect(await page.evaluate('runs')).toBe(0);
  // A click means the element.
  const covered = await inside('html').boundingBox();
  // Takes a point 10 pixels inside the markup's box and asks for the topmost node. It has to be a
  // layer above the frame, or the frame's content would receive the click.
  const hit = await page.evaluate(
    ([x, y]) => document.elementFromPoint(x ?? 0, y ?? 0)?.className,
    [(covered?.x ?? 0) + 10, (covered?.y ?? 0) + 10],
  );
  expect(hit).toBe('kestro-invisible-layer');
});
