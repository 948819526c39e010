/*
 * Measures in a real browser how much room texts, and elements with words in them, take up. The
 * tests cover a text cut at its greatest height, long words in a narrow window, the cost of
 * measuring many texts, words centred in a tall box, and the room kept for hidden texts. Several
 * of them run for version 20 and for version 30, as the same stored elements must come out alike
 * in both. The expected pixels follow from the shared `letters` and `limited`, so a change there
 * changes the numbers in the tests.
 */
import { on_tap, told_by, text as words } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { element, group, open_app, open_page, view, web_page, while_it } from '../views.ts';

/**
 * A line is 16 × 1.25 = 20 px high. One line thus gives the height 20 expected below, and a limit
 * of 200 px holds exactly ten lines.
 */
const letters = { font_size: 16, line_height: 1.25, font_face: 'Arial' };
/**
 * The sentence has 74 characters with its last space, 888 in all. That is far more than ten lines
 * in a window as narrow as a phone's.
 */
const long = 'All that is said here needs many lines, if nobody makes the window wider. '.repeat(
  12,
);
const limited = { ...letters, fit_height: true, max_height_css: '200px' };

for (const kestro_version of [20, 30]) {
  test(`a text takes the room that it may have before it ends with an ellipsis: version ${kestro_version}`, async ({
    page,
    server,
  }) => {
    // This text has no greatest height, so it must show all its lines and stretch its row, while
    // `limited` stops at 200.
    const stretched = { ...letters, vert_alignment: 'stretch', horiz_alignment: 'stretch' };
    const row = { container_layout: 'row', fit_height: true, single_height: false };
    const elements = [
      element('Text', 'limited', { ...limited, text: long, order: 0 }),
      group(
        'row',
        10,
        { ...row, min_height_css: '30px', max_height_css: '', order: 1 },
        {
          elements: [element('Text', 'beside', { ...stretched, text: long })],
        },
      ),
      element('Input', 'field', { order: 2, single_height: true, min_height_css: '40px' }),
      element('Text', 'typed', { ...limited, text: words(told_by('field', 'get_data')), order: 3 }),
    ];
    await open_page(page, server, {
      pages: [web_page('index', {}, { elements })],
      settings: { kestro_version },
    });
    const height = async (name: string) => {
      // Elements are found by their place among the texts, which follows their `order`. Another
      // text put between them would shift these numbers.
      const at = ['limited', 'beside', 'typed'].indexOf(name);
      return (await page.locator('.Text').nth(at).boundingBox())?.height;
    };
    await expect.poll(() => height('limited')).toBe(200);
    const all = await height('beside');
    expect(all).toBeGreaterThan(300);
    await page.locator('.Input').fill('short');
    // Leaving the field hands over its value, which the text 'typed' then shows.
    await page.locator('.Input').blur();
    await expect.poll(() => height('typed')).toBe(20);
    await page.locator('.Input').fill(long);
    await page.locator('.Input').blur();
    await expect.poll(() => height('typed')).toBe(200);
    await page.setViewportSize({ width: 800, height: 844 });
    // The window is about twice as wide now, so the text needs roughly half the lines. If it was
    // 360 px high before, it has to fall below 240.
    await expect.poll(() => height('beside')).toBeLessThan(Number(all) / 1.5);
    await page.setViewportSize({ width: 390, height: 844 });
    // Back at the first width the height must be exactly the old one, so nothing of the wide
    // layout may linger.
    await expect.poll(() => height('beside')).toBe(all);
  });
}

test('no word is too long for a narrow window, on web pages and on phones', async ({
  page,
  server,
}) => {
  await page.setViewportSize({ width: 320, height: 568 });
  // One word without a space or hyphen, so it fits into 320 px only if it may be broken inside.
  const word = 'Elternsprechtagsterminvereinbarungsbestätigung';
  const size = { fit_height: true, font_size: 17 };
  const elements = [
    element('Button', 'button', { ...size, text: word, order: 0 }),
    element('Button', 'icon', { ...size, text: word, button_type: 'label_icon', order: 1 }),
    element('Checkbox', 'box', { ...size, label: word, input_type: 'icon_label', order: 2 }),
  ];
  // Kept apart because only the web page gets it: the phone view has three words to check, the web
  // page four.
  const radio = element('RadioButtons', 'radio', { ...size, choices: word, order: 3 });
  const rests = () =>
    page.getByText(word).evaluateAll((words) =>
      words.map((word) => {
        // A range measures the letters themselves. The element's box could end inside the window
        // while its word runs out of it.
        const range = document.createRange();
        range.selectNodeContents(word);
        return range.getBoundingClientRect().right <= innerWidth;
      }),
    );
  await open_app(page, server, { views: [view('small', {}, { elements })] });
  await expect.poll(rests).toEqual([true, true, true]);
  await open_page(page, server, {
    pages: [web_page('index', {}, { elements: [...elements, radio] })],
  });
  await expect.poll(rests).toEqual([true, true, true, true]);
});

test('many texts are measured together, and grow when they may', async ({ page, server }) => {
  // Hovering raises the limit from 200 to 300 px, so a text that was cut has to be measured anew
  // and show more lines.
  const states = while_it('is_hovered', { max_height_css: '300px' });
  const elements = Array.from({ length: 200 }, (_, order) =>
    element('Text', `text_${order}`, { ...limited, text: long, order }, { states }),
  );
  // A page would draw them in as many pieces as the machine needs frames for them.
  const all = element('Group', 'all', { container_layout: 'column' }, { elements });
  const browser = await page.context().newCDPSession(page);
  // Counting is switched on before the page opens, so that the first drawing is included.
  await browser.send('Performance.enable');
  await open_page(page, server, { pages: [web_page('index', {}, { elements: [all] })] });
  const text = page.locator('.Text').first();
  // Waits until a text has its final height; counting earlier would miss layouts still to come.
  await expect.poll(async () => (await text.boundingBox())?.height).toBe(200);
  const { metrics } = await browser.send('Performance.getMetrics');
  // Changing and measuring the texts one by one would force about one layout for each, some 200.
  // Fewer than 100 shows that they are measured in groups.
  expect(metrics.find(({ name }) => name === 'LayoutCount')?.value).toBeLessThan(100);
  await text.hover();
  await expect.poll(async () => (await text.boundingBox())?.height).toBe(300);
});

for (const kestro_version of [20, 30]) {
  test(`texts, links and alerts stand in the middle of their height: version ${kestro_version}`, async ({
    page,
    server,
  }) => {
    // Around one line of 20 px in a box of 100 px, about 40 px are left above and below. The
    // checks ask for more than 30, and for a difference under 3.
    const tall = { ...letters, min_height_css: '100px', vertical_centering: true };
    // 'marked' goes through the markup and 'plain' does without it, so both ways of drawing a text
    // are measured.
    const elements = [
      element('Text', 'marked', { ...tall, order: 0, text: '[b]marked[/b]' }),
      element('Text', 'plain', { ...tall, order: 1, text: 'plain', no_bbcode: true }),
      element('Link', 'link', { ...tall, order: 2, text: 'link' }),
      element('Alert', 'alert', { ...tall, order: 3, text: 'alert' }),
    ];
    const shown = ['AlertShowMessage', { element_id: 'alert', hold: 60_000 }] as const;
    const workflows = [on_tap('plain', [...shown])];
    await open_page(page, server, {
      pages: [web_page('index', {}, { elements, workflows })],
      settings: { kestro_version },
    });
    // The press on 'plain' brings up the alert, which couldn't be measured before it shows.
    await page.getByText('plain').click();
    for (const text of ['marked', 'plain', 'link', 'alert']) {
      const { above, below } = await page.getByText(text, { exact: true }).evaluate((node) => {
        const range = document.createRange();
        range.selectNodeContents(node);
        const words = range.getBoundingClientRect();
        // Without an element around them the words are compared with themselves. That gives 0
        // above, and the check for more than 30 fails.
        const box = node.closest('.kestro-element')?.getBoundingClientRect() ?? words;
        return { above: words.top - box.top, below: box.bottom - words.bottom };
      });
      // Soft checks let the loop go on, so a run tells about the four elements together and names
      // the ones that are off.
      expect.soft(above, text).toBeGreaterThan(30);
      expect.soft(Math.abs(above - below), text).toBeLessThan(3);
    }
  });
}

for (const kestro_version of [20, 30]) {
  test(`texts that nobody has seen keep their room: version ${kestro_version}`, async ({
    page,
    server,
  }) => {
    // Hidden without collapsing: the elements can't be seen, but their room has to stay, so their
    // texts must be measured before anybody has seen them.
    const hidden = { is_visible: false, collapse_when_hidden: false };
    const box = { container_layout: 'column', fit_height: true, min_height_css: '0px' };
    const told = { ...letters, fit_height: true, text: long };
    const inside = [
      element('Text', 'inside', told),
      element('Link', 'link', { ...told, order: 1 }),
    ];
    // Hidden in two ways: the first text by itself, the other text and the link through the group
    // around them.
    const elements = [
      element('Text', 'first', { ...told, ...hidden, order: 0 }),
      element('Group', 'box', { ...box, ...hidden, order: 1 }, { elements: inside }),
      element('Button', 'show', { text: 'show', order: 2, min_height_css: '40px' }),
    ];
    const workflows = [
      on_tap(
        'show',
        ['ShowElement', { element_id: 'first' }],
        ['ShowElement', { element_id: 'box' }],
      ),
    ];
    await open_page(page, server, {
      pages: [web_page('index', {}, { elements, workflows })],
      settings: { kestro_version },
    });
    // With 2000 px of height the button is in view without scrolling. A scroll for the click would
    // change its position, which is measured from the window's edge.
    await page.setViewportSize({ width: 390, height: 2000 });
    const show = page.getByText('show', { exact: true });
    await expect(page.locator('.Text').first()).toBeHidden();
    const before = await show.boundingBox();
    // Three long texts stand above the button. More than 900 px means that they take over 300 each
    // on average, though none is visible.
    expect(before?.y).toBeGreaterThan(900);
    await show.click();
    await expect(page.locator('.Text').last()).toBeVisible();
    // Showing the texts must not move the button by a single pixel.
    expect(await show.boundingBox()).toEqual(before);
  });
}
