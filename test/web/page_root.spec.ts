/*
 * Checks what belongs to a page as a whole: what is drawn behind it, how wide it grows, which
 * workflows start with it and what it leaves when destroyed. Apps are built from pages with a few
 * groups and opened through open_page. Expectations are read from computed styles, measured boxes,
 * values of the running page and, for a lost picture, the colour of a pixel on the screen.
 */
import { PNG } from 'pngjs';
import { expect, test } from '../fixtures.ts';
import { element, group, open_page, reusable, web_address, web_page } from '../views.ts';

/**
 * A filled square of 40 by 40 pixels as a data address, so no request is needed. The encoding
 * matters because the # of a colour would otherwise end the address.
 */
const picture = (color: string) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="40" height="40"><rect width="40" height="40" fill="${color}"/></svg>`,
  )}`;

/**
 * Puts the prefix before each name, so that background_style becomes backdrop_background_style.
 */
const behind = (settings: object) =>
  Object.fromEntries(Object.entries(settings).map(([name, value]) => [`backdrop_${name}`, value]));

test('a page has a colour, a gradient, a picture or a film behind it', async ({ page, server }) => {
  const backdrops = {
    gradient: {
      background_style: 'gradient',
      background_gradient_direction: 'bottom',
      background_gradient_from: '#FFFFFF',
      background_gradient_to: '#AAAAAA',
    },
    picture: {
      background_style: 'image',
      background_image: picture('teal'),
      repeat_background_vertical: true,
      center_background: true,
    },
    slow: {
      background_style: 'image',
      background_image: picture('teal'),
      image_paralax: true,
      paralax_speed: 0.5,
    },
    film: { background_style: 'video', video_source: 'data:video/mp4,' },
  };
  // The group is 2000 pixels high so that the page can scroll, which the moving picture needs.
  const pages = Object.entries(backdrops).map(([id, settings]) =>
    web_page(id, behind(settings), { elements: [group('tall', 2000)] }),
  );
  const root = page.locator('.main-page');
  await open_page(page, server, { pages }, 'gradient');
  // The computed value is expected to name the end colour, #AAAAAA or 170, before the start
  // colour, #FFFFFF or 255.
  await expect(root).toHaveCSS('background-image', /gradient\(.*170, 170, 170.*255, 255, 255/);
  await open_page(page, server, { pages }, 'picture');
  await expect(root).toHaveCSS('background-image', /^url\("data:image/);
  await expect(root).toHaveCSS('background-repeat', 'repeat-y');
  // Centred from side to side but starting at the top, and repeated downwards only.
  await expect(root).toHaveCSS('background-position', '50% 0%');

  await open_page(page, server, { pages }, 'slow');
  const slow = page.locator('.parallax-slider');
  await expect(slow).toHaveAttribute('src', /^data:image/);
  // The moving picture is an element of its own. If the page drew it as well, a still copy would
  // remain behind it.
  await expect(root).toHaveCSS('background-image', 'none');
  await page.evaluate('scrollTo(0, 600)');
  // At a speed of 0.5, scrolling by 600 pixels moves the picture up by 300.
  await expect.poll(async () => (await slow.boundingBox())?.y).toBe(-300);

  await open_page(page, server, { pages }, 'film');
  await expect(page.locator('#big-video-wrap video')).toHaveJSProperty('muted', true);
  // The film has its wrapper outside what the other backdrops use, so destroying this page checks
  // that the wrapper goes too, and that body and root element keep no inline styles.
  await page.evaluate('Lib().element.get_page().destroy()');
  expect(await page.locator('body > *').count()).toBe(0);
  expect(
    await page.evaluate('document.body.style.cssText + document.documentElement.style.cssText'),
  ).toBe('');
});

test('a page runs its workflows once it is loaded', async ({ page, server }) => {
  // The pause of 1500 milliseconds leaves time to see the group before it goes. Without it the
  // first expectation could come too late.
  const loaded = {
    id: 'loaded',
    type: 'PageLoaded',
    properties: {},
    actions: {
      0: { id: 'waits', type: 'PauseWFClient', properties: { length: 1500 } },
      1: { id: 'hides', type: 'HideElement', properties: { element_id: 'greeting' } },
    },
  };
  const elements = [group('greeting', 50, { collapse_when_hidden: true })];
  for (const kestro_version of [20, 30]) {
    const pages = [web_page('index', {}, { elements, workflows: [loaded] })];
    await open_page(page, server, { pages, settings: { kestro_version } });
    await expect(page.locator('.Group')).toBeVisible();
    await expect(page.locator('.Group')).toBeHidden();
  }
});

// Nothing in this test shows the hidden group. Whatever runs inside it has to start with the page
// itself.
test('what can’t wait begins with the page, also in a group that nobody sees', async ({
  page,
  server,
}) => {
  const fits = { fit_height: true, min_height_css: '0px' };
  const loaded = {
    id: 'loaded',
    type: 'PageLoaded',
    properties: {},
    actions: {
      0: {
        id: 'tells',
        type: 'DisplayGroupData',
        properties: { element_id: 'told', data_source: 'loaded' },
      },
    },
  };
  // The workflow belongs to the reusable element and not to the page, so it can start only if the
  // element placed in the hidden group is set up.
  const greets = reusable(
    'greets',
    { custom_element_platform: 'web' },
    { elements: [group('told', 20, { group_type: 'text' })], workflows: [loaded] },
  );
  // Leaves a mark on the global object, which tells that the script ran although its element is
  // not to be seen.
  const html = '<script>globalThis.tracked = true</script>';
  const hidden = group(
    'hidden',
    50,
    { is_visible: false, collapse_when_hidden: true },
    {
      elements: [
        element('HTML', 'tracker', { ...fits, html }),
        element('CustomElement', 'placed', { ...fits, custom_id: 'greets' }),
      ],
    },
  );
  await open_page(page, server, {
    pages: [web_page('index', {}, { elements: [group('seen', 50), hidden] })],
    element_definitions: [greets],
  });
  await expect(page.locator('.seen')).toBeVisible();
  await expect.poll(() => page.evaluate('globalThis.tracked')).toBe(true);
  // Either element may not exist yet. The optional steps then give undefined, and the poll asks
  // again instead of failing.
  const told = `Lib().element.get_page().find_instance_by_id_no_retry('placed')
    ?.find_instance_by_id_no_retry('told')?.state('group_data')`;
  await expect.poll(() => page.evaluate(told)).toBe('loaded');
  // Checked last, to make sure that starting the tracker and the workflow did not make the group
  // visible.
  await expect(page.locator('.hidden')).toBeHidden();
});

for (const kestro_version of [20, 30]) {
  test(`a page grows no wider than it may: version ${kestro_version}`, async ({ page, server }) => {
    const elements = [group('box', 50)];
    const pages = [
      web_page('narrow', { max_width_px: 600 }, { elements }),
      web_page('wide', {}, { elements }),
    ];
    await page.setViewportSize({ width: 1000, height: 700 });
    const place = page.locator('.main-page');
    await open_page(page, server, { pages, settings: { kestro_version } }, 'narrow');
    // In a window of 1000 pixels the 400 that are left over are split evenly, so the page starts
    // at 200. Its height is that of the window although its group has only 50.
    expect(await place.boundingBox()).toMatchObject({ x: 200, width: 600, height: 700 });
    await open_page(page, server, { pages, settings: { kestro_version } }, 'wide');
    // Without a greatest width the page fills the window from edge to edge.
    expect(await place.boundingBox()).toMatchObject({ x: 0, width: 1000 });
  });
}

test('a picture behind a page that a bad network has lost comes later', async ({
  page,
  server,
}) => {
  // The first request sets the end of the outage, 500 milliseconds later, and further requests
  // leave it as it is. Counting time and not requests lets the page ask as often as it likes.
  let lost_until = 0;
  await page.route('**/behind.svg', (route) => {
    lost_until ||= Date.now() + 500;
    // Turns the data address back into plain SVG: what follows the comma, decoded.
    const body = decodeURIComponent(picture('teal').split(',')[1] ?? '');
    return Date.now() < lost_until
      ? route.abort()
      : route.fulfill({ contentType: 'image/svg+xml', body });
  });
  const background_image = `${web_address(server, 'small-app')}/behind.svg`;
  const backdrop = behind({ background_style: 'image', background_image });
  await open_page(page, server, { pages: [web_page('index', backdrop)] });
  const corner = () => page.screenshot({ clip: { x: 0, y: 0, width: 1, height: 1 } });
  // Teal is red 0, green 128, blue 128, and 255 means opaque. The clip is a single pixel, so the
  // data has just these four numbers. A style alone would not tell whether the picture had really
  // arrived.
  await expect
    .poll(async () => [...PNG.sync.read(await corner()).data])
    .toEqual([0, 128, 128, 255]);
});
