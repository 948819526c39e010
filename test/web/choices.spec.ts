/*
 * Drives the inputs that pick a value, namely dropdowns, radio buttons, sliders and search boxes,
 * and reads the result back from the page. Beside most inputs stands a Text element bound to the
 * input's state, and the tests wait for that text after each action, which checks the stored value
 * and not just the look of the control. Teas are written to the server before the page opens, and
 * one is removed while it is open. Options come either from lines of text or from a search over
 * these things.
 */
import type { Locator } from '@playwright/test';
import { told_by, value, text as words } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { element, open_page, web_page } from '../views.ts';

const size = { single_height: true, min_height_css: '44px' };
/**
 * The angle brackets make an empty value visible: a cleared input reads `size is <>`.
 */
const echo = (id: string, order = 0) =>
  element('Text', `echo_${id}`, {
    order,
    fit_height: true,
    text: words(`${id} is <`, told_by(id, 'get_data'), '>'),
  });

const fields = { name_text: { display: 'name', value: 'text' } };
const everyone = { permissions: { view_all: true, search_for: true } };
const user_types = {
  tea: { display: 'Tea', fields, privacy_role: { everyone } },
  user: { display: 'User', fields, privacy_role: { everyone } },
};
/**
 * Options come from a search sorted by name, and the injected value reads `name_text` from the tea
 * behind each option.
 */
const teas = {
  choices_style: 'dynamic',
  dynamic_type: 'custom.tea',
  data_source: value('Search', { type_to_find: 'custom.tea', sort_field: 'name_text' }),
  option_display_expression: value('InjectedValue', {}, { name: 'name_text' }),
};

test('one of several is chosen from a list or by its button, and stays chosen', async ({
  page,
  server,
}) => {
  // The name serves as the id too, so the later removal can address the tea as `Darjeeling`.
  for (const name_text of ['Assam', 'Darjeeling']) {
    server.write([{ id: name_text, type: 'custom.tea', changes: { name_text } }]);
  }
  const choices = 'small\nlarge';
  const elements = [
    element('Dropdown', 'size', { choices, order: 0, ...size }),
    echo('size', 1),
    element('Dropdown', 'tea', { ...teas, order: 2, ...size }),
    element('Text', 'echo_tea', {
      order: 3,
      fit_height: true,
      text: words('tea is <', told_by('tea', 'get_data', 'name_text'), '>'),
    }),
    element('RadioButtons', 'cup', {
      choices: '0\n1\n2\n0',
      default: 0,
      columns: 3,
      order: 4,
      fit_height: true,
    }),
    echo('cup', 5),
  ];
  await open_page(page, server, { pages: [web_page('index', {}, { elements })], user_types });
  const [first, second] = [page.locator('select').first(), page.locator('select').last()];
  await expect(first).toHaveClass(/shows-placeholder/);
  // The placeholder and a blank option precede the teas, which follow in name order.
  await expect(second.locator('option')).toHaveText([
    'Choose an option...',
    '',
    'Assam',
    'Darjeeling',
  ]);
  await first.selectOption('large');
  await expect(page.getByText('size is <large>')).toBeVisible();
  await first.selectOption('');
  await expect(page.getByText('size is <>')).toBeVisible();

  await second.selectOption('Darjeeling');
  await expect(page.getByText('tea is <Darjeeling>')).toBeVisible();
  // Writing null as the changes takes the chosen tea away while the page is open. The dropdown
  // must then give up its choice and show the placeholder again.
  server.write([{ id: 'Darjeeling', type: 'custom.tea', changes: null }]);
  await expect(page.getByText('tea is <>')).toBeVisible();
  await expect(second).toHaveClass(/shows-placeholder/);

  // The choices name 0 twice, yet this locator must match a single control, so the repeated line
  // may not yield a second button. The default is the number 0, which has to count as set although
  // it is falsy.
  await expect(page.getByLabel('0')).toBeChecked();
  await page.getByLabel('2').check();
  await expect(page.getByText('cup is <2>')).toBeVisible();
});

test('a slider is moved by hand and by keys, and one without a way stands still', async ({
  page,
  server,
}) => {
  const elements = [
    element('SliderInput', 'stars', { order: 0, max_value: 5, ...size }),
    echo('stars', 1),
    element('SliderInput', 'price', { order: 2, range_type: 'range', ...size }),
    element('Text', 'echo_price', {
      order: 3,
      fit_height: true,
      text: words('price ends at <', told_by('price', 'get_data', 'end'), '>'),
    }),
    element('SliderInput', 'still', { order: 4, min_value: 7, max_value: 7, ...size }),
    echo('still', 5),
  ];
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  const handles = page.getByRole('slider');
  // Three sliders give four handles, because the range has one for each end: index 0 is `stars`, 1
  // and 2 are `price`, and 3 is `still`.
  await expect(handles).toHaveCount(4);
  await handles.first().focus();
  // Three steps right and one left pass through 1, 2, 3 and end at 2.
  for (const key of ['ArrowRight', 'ArrowRight', 'ArrowRight', 'ArrowLeft']) {
    await page.keyboard.press(key);
  }
  await expect(page.getByText('stars is <2>')).toBeVisible();
  // Index 2 is the end handle of the range. Pressing, moving in five steps and releasing are sent
  // separately, so the slider sees a real drag.
  await handles.nth(2).hover();
  await page.mouse.down();
  await page.mouse.move(200, 120, { steps: 5 });
  await page.mouse.up();
  await expect(page.getByText('price ends at <5>')).toBeVisible();
  // Minimum and maximum are both 7, a range of no length, and the slider must still render and
  // report 7.
  await expect(page.getByText('still is <7>')).toBeVisible();
});

test('a search box offers what begins with the letters, by hand and by keys', async ({
  page,
  server,
}) => {
  for (const name_text of ['Assam', 'Darjeeling', 'Darjeeling (green)', 'Earl Grey']) {
    server.write([{ id: name_text, type: 'custom.tea', changes: { name_text } }]);
  }
  const people = value('Search', { type_to_find: 'user', sort_field: 'name_text' });
  // `field` is the path read from the chosen thing; without one, the value itself is shown, as for
  // `cup`, whose options are plain lines.
  const shown = (id: string, order: number, ...field: string[]) =>
    element('Text', `shown_${id}`, {
      order,
      fit_height: true,
      text: words(`${id} is <`, told_by(id, 'get_data', ...field), '>'),
    });
  const lines = { choices_style: 'static', choices: 'small cup\nlarge cup\npot' };
  // The id becomes the placeholder, by which the boxes are found below.
  const box = (id: string, order: number, properties: object) =>
    element('AutocompleteDropdown', id, { placeholder: id, order, ...size, ...properties });
  const elements = [
    box('tea', 0, { data_source: teas.data_source, field_to_search: 'name_text' }),
    shown('tea', 1, 'name_text'),
    box('cup', 2, lines),
    shown('cup', 3),
    box('guest', 6, { data_source: people, field_to_search: 'name_text', no_language: true }),
    box('free', 4, { ...lines, allow_not_in_list: true }),
    element('Text', 'typed', {
      order: 5,
      fit_height: true,
      text: words('typed is <', told_by('free', 'get_typed_content'), '>'),
    }),
  ];
  await open_page(page, server, { pages: [web_page('index', {}, { elements })], user_types });
  const [tea, cup, free] = ['tea', 'cup', 'free'].map((name) => page.getByPlaceholder(name));
  const offered = page.getByRole('option');
  await tea?.pressSequentially('d');
  // A count of 0 would hold at once, before any offer could arrive, so the test waits first. One
  // letter must offer nothing, although two teas begin with it.
  await page.waitForTimeout(200);
  await expect(offered).toHaveCount(0);
  // The box now holds `dar`, which matches both Darjeeling teas regardless of case.
  await tea?.pressSequentially('ar');
  await expect(offered).toHaveText(['Darjeeling', 'Darjeeling (green)']);
  await offered.last().click();
  await expect(page.getByText('tea is <Darjeeling (green)>')).toBeVisible();
  await expect(offered).toHaveCount(0);

  await tea?.fill('');
  await tea?.pressSequentially('ass');
  await expect(offered).toHaveText(['Assam']);
  // Tab does two things here: it takes the offered Assam and moves the focus on to the next box.
  await page.keyboard.press('Tab');
  await expect(page.getByText('tea is <Assam>')).toBeVisible();
  await expect(cup as Locator).toBeFocused();

  // No user is written in this test, so Ida has to be in the app already.
  await page.getByPlaceholder('guest').pressSequentially('ida');
  await expect(offered).toHaveText(['Ida']);
  await offered.click();

  // `cup` is the second word of two lines, so a match may begin at a later word, while `pot` drops
  // out. The first arrow reaches `small cup`, the second `large cup`, which Enter takes.
  await cup?.pressSequentially('cup');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  await expect(page.getByText('cup is <large cup>')).toBeVisible();
  // Text outside the list is discarded on leaving the box: the earlier choice is gone and the
  // input is emptied.
  await cup?.fill('bucket');
  await cup?.blur();
  await expect(page.getByText('cup is <>')).toBeVisible();
  await expect(cup as Locator).toHaveValue('');

  // With `allow_not_in_list` the same word survives the blur, and the typed content is read
  // through `get_typed_content` instead of `get_data`.
  await free?.fill('bucket');
  await free?.blur();
  await expect(page.getByText('typed is <bucket>')).toBeVisible();
  await expect(free as Locator).toHaveValue('bucket');
});
