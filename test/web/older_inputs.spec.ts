/*
 * Checks how input fields are drawn and laid out, on newer pages and on older ones whose elements
 * have fixed places. For older pages drawn gives each element its left, top, width and height,
 * flowing turns them into layout data for a given width, and older_page joins both into a page.
 * The tests then read real boxes from the browser with places, polling where the layout follows
 * typing, a new window size or a font.
 */
import { flowing } from '../../example/app/older_layout.ts';
import { on_tap, told_by, text as words } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { boxes, drawn, older_page, places } from '../older_pages.ts';
import { element, open_page, web_page } from '../views.ts';

const size = { single_height: true, min_height_css: '44px' };
const choices = { choices: 'tea\ncoffee' };
/**
 * Months count from 0 in Date.UTC, so 2 is March; the field is expected to read "Tuesday, March 5,
 * 2024".
 */
const date = { content: Date.UTC(2024, 2, 5, 14, 20), date_format: 'us_long' };

test('inputs look the same whether hooks draw them or components', async ({ page, server }) => {
  const types: [string, object][] = [
    ['Input', { content: 1234.5, content_format: 'currency', padding_left: 12 }],
    ['Input', { placeholder: 'Nothing yet' }],
    ['Checkbox', { label: 'I agree', contents: 'checked' }],
    ['MultiLineInput', { content: 'One\nand another' }],
    ['Dropdown', { ...choices, default: 'coffee' }],
    ['DateInput', date],
  ];
  // The position goes into the id, because Input occurs twice. An element's own properties are
  // spread last and so win over the shared size.
  const elements = types.map(([type, properties], order) =>
    element(type, `${type}_${order}`, { order, ...size, ...properties }),
  );
  const looks = [];
  for (const kestro_version of [20, 30]) {
    const pages = [web_page('index', {}, { elements })];
    await open_page(page, server, { pages, settings: { kestro_version } });
    // Waiting for the formatted amount and date makes sure that the fields are filled before the
    // picture is taken.
    await expect(page.locator('.Input').first()).toHaveValue('$1,234.5');
    await expect(page.locator('.date_div')).toHaveValue('Tuesday, March 5, 2024');
    looks.push(await page.screenshot());
  }
  // The pictures are compared byte for byte, so a difference in a single pixel fails the test.
  expect(looks[0]?.equals(looks[1] as Buffer)).toBe(true);
});

test('on an older page inputs have the places where they were drawn, and grow with what they hold', async ({
  page,
  server,
}) => {
  const elements = {
    name: drawn('Input', [20, 20, 340, 40], { placeholder: 'Name' }),
    notes: drawn('MultiLineInput', [20, 70, 340, 40], {
      stretch_to_fit: true,
      placeholder: 'Notes',
    }),
    agree: drawn('Checkbox', [20, 120, 100, 20], {
      label: 'I agree with all that is written in small letters',
      font_size: 16,
      line_height: 1.25,
    }),
    size: drawn('Dropdown', [20, 150, 340, 40], choices),
    cup: drawn('RadioButtons', [20, 200, 340, 20], { ...choices, columns: 1 }),
    day: drawn('DateInput', [20, 230, 340, 40], { ...date, input_type: 'date_time' }),
    stars: drawn('SliderInput', [20, 280, 340, 40]),
    tea: drawn('AutocompleteDropdown', [20, 330, 340, 40], { choices_style: 'static', ...choices }),
    file: drawn('FileInput', [20, 380, 340, 40]),
    told: drawn('Text', [20, 430, 340, 20], {
      text: words('<', told_by('name', 'get_data'), '> <', told_by('cup', 'get_data'), '>'),
    }),
  };
  const data = flowing(390, elements, [[Object.keys(elements)]]);
  await open_page(page, server, {
    pages: [older_page({ width: 390, height: 500 }, elements, data)],
  });
  await page.getByPlaceholder('Notes').click();
  await expect(page.getByRole('slider')).toBeVisible();
  // The height before typing, with the field already focused, so that the growth comes from the
  // four lines alone.
  const low = (await places(page, 'notes'))[0]?.[3] ?? 0;
  await page.keyboard.type('One\nand\nanother\nline');
  await expect.poll(async () => (await places(page, 'notes'))[0]?.[3]).toBeGreaterThan(low);
  const [notes, agree, size_box, cup, day] = await places(
    page,
    'notes',
    'agree',
    'size',
    'cup',
    'day',
  );
  // The second box has to start at or below the end of the first. Drawn, the notes reach from 70
  // to 110 and the checkbox starts at 120, so once the notes grow by more than 10 everything after
  // them has to move. A missing second box fails as well.
  const below = (one: typeof notes, other: typeof notes) =>
    expect(other?.[1]).toBeGreaterThanOrEqual((one?.[1] ?? 0) + (one?.[3] ?? 0));
  below(notes, agree);
  below(agree, size_box);
  below(cup, day);
  // A line is 16 × 1.25 = 20 pixels high, so more than 40 means that the label wraps onto a third
  // line instead of being cut to the 20 it was drawn with.
  expect(agree?.[3]).toBeGreaterThan(40);
  for (const width of [390, 320, 600]) {
    await page.setViewportSize({ width, height: 844 });
    const boxes = () =>
      Promise.all(['.Input', '.tt-input'].map((one) => page.locator(one).boundingBox()));
    // Drawn at 20 with a width of 340 on a page of 390, the fields leave 20 free on the left and
    // 30 on the right. Both margins stay while the width follows the window: 270 at 320, 550 at
    // 600.
    const wide = { x: 20, width: width - 50, height: 40 };
    await expect.poll(boxes).toMatchObject([wide, wide]);
  }

  // The text element repeats both values, which shows that the fields pass on what they hold and
  // do not merely display it.
  await page.getByPlaceholder('Name').fill('Ann');
  await page.getByLabel('coffee').check();
  await expect(page.getByText('<Ann> <coffee>')).toBeVisible();
});

test('a field of an older page that was filled while it was hidden shows all of its text', async ({
  page,
  server,
}) => {
  const size = { font_size: 16, line_height: 1.25 };
  // The notes take their content from the name field outside the group, so they can be filled
  // while the group is folded away.
  const content = told_by('name', 'get_data');
  const inside = {
    notes: drawn('MultiLineInput', [0, 0, 340, 40], { stretch_to_fit: true, content, ...size }),
  };
  // The group has layout data of its own, made for its inner width of 340, apart from the data of
  // the page.
  const parts = { elements: inside, responsive_data: flowing(340, inside, [[['notes']]]) };
  const elements = {
    ...boxes({ toggles: [0, 0, 340, 40] }),
    name: drawn('MultiLineInput', [0, 50, 340, 40]),
    folds: drawn('Group', [0, 100, 340, 40], {}, parts),
  };
  const data = flowing(340, elements, [[Object.keys(elements)]]);
  const workflows = [on_tap('toggles', ['ToggleElement', { element_id: 'folds' }])];
  const size_of_page = { width: 340, height: 300 };
  await open_page(page, server, {
    pages: [older_page(size_of_page, elements, data, { workflows })],
  });
  const height = async () => (await places(page, 'notes'))[0]?.[3];
  await expect.poll(height).toBe(40);
  // The point lies within the box "toggles", which covers the top 40 pixels. The first click hides
  // the group, the second shows it again.
  await page.mouse.click(10, 10);
  // A hidden element has no box, so there is no height to read. Filling starts only after that,
  // when the field can't measure its text.
  await expect.poll(height).toBeUndefined();
  // Only the name field is meant; the selector leaves out a textarea of the folded group.
  await page.locator('textarea:visible').fill('One\nand\nanother\nline\nand\none more');
  await page.mouse.click(10, 10);
  // Six lines of 16 × 1.25 = 20 pixels need 120, and the field's own edges come on top. A height
  // kept from before would still be 40.
  await expect.poll(height).toBeGreaterThan(120);
});

test('what an older page shows in its fields and beside its boxes covers nothing, also once its font has come', async ({
  page,
  server,
}) => {
  const font_family = 'Broad Letters';
  // Holds back the stylesheet until the test resolves it, so the page can be examined first with a
  // substitute font and then with the real one.
  const comes = Promise.withResolvers<void>();
  await page.route('**/late.css', async (route) => {
    await comes.promise;
    const source = `${server.url}/fonts/young-serif/400Regular/YoungSerif_400Regular.ttf`;
    // size-adjust doubles the glyphs, so the arrival of the font changes the line breaks and
    // heights beyond doubt.
    const body = `@font-face { font-family: '${font_family}'; size-adjust: 200%; src: url(${source}); }`;
    await route.fulfill({ contentType: 'text/css', body });
  });
  // Browsers load fonts from another origin only if the answer allows it, so the header is added
  // to the server's own reply.
  await page.route('**/*.ttf', async (route) => {
    const headers = { 'access-control-allow-origin': '*' };
    await route.fulfill({ response: await route.fetch(), headers });
  });
  const long = 'Words that need more room than their author thought. '.repeat(6);
  const look = { font_family, font_size: 16, line_height: 1.25 };
  const elements = {
    notes: drawn('MultiLineInput', [20, 20, 300, 40], {
      ...look,
      stretch_to_fit: true,
      content: long,
    }),
    after_notes: drawn('Group', [20, 70, 300, 20]),
    agree: drawn('Checkbox', [20, 100, 300, 20], { ...look, label: long }),
    after_agree: drawn('Group', [20, 130, 300, 20]),
  };
  const data = flowing(340, elements, [[Object.keys(elements)]]);
  await page.setViewportSize({ width: 340, height: 900 });
  // Until the font's stylesheet has come the page counts as loading.
  const opened = open_page(page, server, {
    pages: [older_page({ width: 340, height: 200, element_version: 5 }, elements, data)],
    settings: { fonts: { [font_family]: 'http://fonts.test/late.css' } },
  });
  // The notes are clear if the box is as high as its text needs and the next group starts no
  // higher than its end. For the checkbox the label itself is measured, since its text may reach
  // beyond the box. The fallback of 1e9 makes a missing label count as not clear.
  const is_clear = async () => {
    const [notes, after_notes] = await places(page, 'notes', 'after_notes');
    const [after_agree] = await places(page, 'after_agree');
    const needs = await page.locator('textarea').evaluate((field) => field.scrollHeight);
    const label = await page.locator('label').boundingBox();
    const [, top = 0, , height = 0] = notes ?? [];
    return {
      notes: height >= needs && (after_notes?.[1] ?? 0) >= top + height,
      agree: (after_agree?.[1] ?? 0) >= (label?.y ?? 1e9) + (label?.height ?? 0),
    };
  };
  await expect(page.locator('label')).toBeVisible();
  await expect.poll(is_clear).toEqual({ notes: true, agree: true });
  const before = (await places(page, 'after_agree'))[0]?.[1] ?? 0;
  comes.resolve();
  await opened;
  // Proves that the broad font has really taken effect before the last check; otherwise that check
  // could pass on the old layout.
  await expect
    .poll(async () => (await places(page, 'after_agree'))[0]?.[1])
    .toBeGreaterThan(1.5 * before);
  await expect.poll(is_clear).toEqual({ notes: true, agree: true });
});

test('radio buttons of an older page stand in as many columns as were chosen', async ({
  page,
  server,
}) => {
  const options = { choices: 'tea\ncoffee\nmilk\nwater\njuice', columns: 3 };
  const elements = { cup: drawn('RadioButtons', [0, 0, 300, 60], options) };
  await page.setViewportSize({ width: 300, height: 300 });
  const data = flowing(300, elements, [[['cup']]]);
  await open_page(page, server, {
    pages: [older_page({ width: 300, height: 200 }, elements, data)],
  });
  const tops = () =>
    page
      .getByRole('radio')
      .evaluateAll((all) => all.map((one) => Math.round(one.getBoundingClientRect().y)));
  await expect(page.getByRole('radio')).toHaveCount(5);
  const [first = 0, ...others] = await tops();
  // Five choices in three columns make rows of three and two. Compared with the first button, the
  // next two stand level and the last two lower; the 5 pixels allow for small differences within a
  // row.
  expect(others.map((top) => top > first + 5)).toEqual([false, false, true, true]);
  expect(
    await page
      .locator('label')
      .first()
      .evaluate((one) => one.clientWidth),
  ).toBe(70);
});
