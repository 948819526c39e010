/** Web pages without a mouse. */
import type { Locator, Page } from '@playwright/test';
import { flowing } from '../../example/app/older_layout.ts';
import { type Action, on_tap, value } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { boxes, older_page } from '../older_pages.ts';
import { element, group, open_page, reusable, web_page } from '../views.ts';

const fits = { fit_height: true, min_height_css: '0px' };
/**
 * Each text shows its own id unless the properties say otherwise. They are spread last, so
 * `text('choice', { text: ... })` replaces both the id and, where given, the values from `fits`.
 */
const text = (id: string, properties = {}) =>
  element('Text', id, { text: id, ...fits, ...properties });
/**
 * Flips the visibility, so an even number of presses brings the element back to where it began.
 * The tests below count on this.
 */
const toggle = (element_id: string): Action => ['ToggleElement', { element_id }];
const hidden = { is_visible: false, collapse_when_hidden: true };

/** The id of the element that has the focus. */
const focused = (page: Page) =>
  page.evaluate('document.activeElement.kestro_data?.kestro_instance.element_id()');
/**
 * Reads the focus after each press and not just at the end, so the result holds every stop in its
 * order. A stop that is no element of the app counts too, as undefined.
 */
async function tab_through(page: Page, count: number): Promise<unknown[]> {
  const reached = [];
  for (let step = 0; step < count; step++) {
    await page.keyboard.press('Tab');
    reached.push(await focused(page));
  }
  return reached;
}

for (const kestro_version of [20, 30]) {
  test(`whatever can be clicked is reached and pressed by keys (${kestro_version})`, async ({
    page,
    server,
  }) => {
    // 'one,two' is split at the comma, which makes two cells. Each shows its own piece through
    // `ElementParent`, and the tap workflow belongs to the whole group, so each cell must be a
    // button of its own.
    const choices = element(
      'RepeatingGroup',
      'choices',
      {
        group_type: 'text',
        container_layout: 'column',
        ...fits,
        order: 4,
        fixed_rows: false,
        fixed_columns: false,
        cell_min_height_css: '20px',
        data_source: value(
          'ArbitraryText',
          { arbitrary_text: 'one,two' },
          { name: 'split_by', properties: { separator: ',' } },
        ),
      },
      { elements: [text('choice', { text: value('ElementParent') })] },
    );
    const elements = [
      text('words', { order: 0 }),
      group('card', 30, { order: 1 }, { elements: [text('in_card')] }),
      group('form', 60, { order: 2 }, { elements: [element('Button', 'button', { text: 'Go' })] }),
      text('off', { order: 3, button_disabled: true }),
      choices,
      text('told', { order: 5, ...hidden }),
    ];
    // All five share one effect, so whichever of them is pressed, `told` appears or vanishes.
    // `off` has a workflow as well: it must be skipped because it is disabled and not because
    // nothing would happen.
    const workflows = ['words', 'card', 'form', 'off', 'choices'].map((id) =>
      on_tap(id, toggle('told')),
    );
    await open_page(page, server, {
      settings: { kestro_version },
      pages: [web_page('index', {}, { elements, workflows })],
    });
    // The list must match in number and order. `form` has a workflow but no entry here, because it
    // holds a real button; `off` is still announced as a button although it can't be pressed.
    await expect(page.getByRole('button')).toHaveText([
      'words',
      'in_card',
      'Go',
      'off',
      'one',
      'two',
    ]);
    // The id of a cell is only checked by its beginning, which it takes from the group.
    const cell = expect.stringMatching(/^choices/);
    // `form` is a stop of its own before the button inside it, though it isn't listed as a button
    // above. `off` is passed over between `button` and the cells.
    expect(await tab_through(page, 6)).toEqual(['words', 'card', 'form', 'button', cell, cell]);
    const told = page.locator('.kestro-element', { hasText: /^told$/ });
    await expect(told).toBeHidden();
    // The focus is still on the last cell reached, so Enter presses that one. The space bar then
    // presses `words`, which hides `told` again: both keys and two kinds of element are covered by
    // one toggle.
    await page.keyboard.press('Enter');
    await expect(told).toBeVisible();
    await page.getByRole('button', { name: 'words' }).press(' ');
    await expect(told).toBeHidden();
  });
}

// The boxes are placed by coordinates, `two` right below `one` with a gap of 10 (0 + 40, then 50).
// Only `one` has a workflow, so the first Tab has to land there.
test('a box of an older page is pressed by keys, too', async ({ page, server }) => {
  const elements = boxes({ one: [0, 0, 100, 40], two: [0, 50, 100, 40] });

  const data = flowing(300, elements, [[['one', 'two']]]);
  const workflows = [on_tap('one', toggle('two'))];
  await open_page(page, server, {
    pages: [older_page({ width: 300 }, elements, data, { workflows })],
  });
  // Both boxes must be seen first; otherwise the count of one after Enter wouldn't show that `one`
  // was pressed and `two` hidden.
  await expect(page.locator('.Group:visible')).toHaveCount(2);
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await expect(page.locator('.Group:visible')).toHaveCount(1);
});

/**
 * The popup has the id 'form' in each test that uses it, so workflows can show and hide it by that
 * name.
 */
const form = (...elements: ReturnType<typeof element>[]) =>
  element('Popup', 'form', { container_layout: 'column' }, { elements });
const field = (id: string, properties = {}) =>
  element('Input', id, { min_height_css: '30px', ...properties });

for (const kestro_version of [20, 30]) {
  test(`the keyboard goes into a popup, stays there, and returns (${kestro_version})`, async ({
    page,
    server,
  }) => {
    const elements = [
      field('before', { order: 0 }),
      element('Button', 'opens', { text: 'Open', order: 1 }),
      field('after', { order: 2 }),
      form(field('name', { order: 0 }), element('Button', 'done', { text: 'Done', order: 1 })),
    ];
    // Opening and closing are both done by workflows on buttons, so the return of the focus is
    // tested apart from Escape, which comes later.
    const workflows = [
      on_tap('opens', ['ShowElement', { element_id: 'form' }]),
      on_tap('done', ['HideElement', { element_id: 'form' }]),
    ];
    const pages = [web_page('index', {}, { elements, workflows })];
    await open_page(page, server, { pages, settings: { kestro_version } });
    const opens = page.getByRole('button', { name: 'Open' });
    await opens.press('Enter');
    await expect(page.getByRole('dialog')).toBeVisible();
    // Seven presses are more than the two elements in the popup, so the focus has to go round at
    // least once. Other stops, such as the popup itself, are allowed, but none of the page behind
    // it.
    const reached = await tab_through(page, 7);
    expect(reached).toEqual(expect.arrayContaining(['name', 'done']));
    // The template string turns an undefined stop into text, which `includes` accepts and doesn't
    // find.
    expect(reached.filter((id) => ['before', 'opens', 'after'].includes(`${id}`))).toEqual([]);
    await page.getByRole('button', { name: 'Done' }).press('Enter');
    await expect(opens).toBeFocused();
    await page.keyboard.press('Enter');
    // The focus is on the popup itself once it has opened. Waiting for that keeps Escape from
    // being pressed too early, while the button still has the focus.
    await expect.poll(() => focused(page)).toBe('form');
    await page.keyboard.press('Escape');
    await expect(opens).toBeFocused();
    // The focus came back to its place in the order and not merely to the button's looks: the next
    // Tab goes on to `after` and doesn't start again at `before`.
    expect(await tab_through(page, 1)).toEqual(['after']);
  });
}

test('the keys go from a button through the menu that it opens, and on', async ({
  page,
  server,
}) => {
  const button = (id: string, order: number) => element('Button', id, { text: id, order });
  // The menu comes last by its order, behind `after`. Its `reference` to the button is what lets
  // the keys enter it right after `opens`.
  const menu = { reference: 'opens', container_layout: 'column', max_width_css: '90px', order: 3 };
  const elements = [
    button('opens', 0),
    field('after', { order: 1 }),
    element('GroupFocus', 'menu', menu, { elements: [button('copy', 0), button('move', 1)] }),
  ];
  const workflows = [
    on_tap('opens', toggle('menu')),
    on_tap('move', ['HideElement', { element_id: 'menu' }]),
  ];
  await open_page(page, server, { pages: [web_page('index', {}, { elements, workflows })] });
  // Taking items out of an array may give undefined for the type checker, hence the `?.` and the
  // casts further down.
  const [opens, entry] = ['opens', 'copy'].map((name) => page.getByRole('button', { name }));
  await opens?.press('Enter');
  await expect(entry as Locator).toBeVisible();
  // From `opens` the keys go through the menu and then to `after`, as if the menu stood between
  // the two. Leaving it closes it, without any workflow.
  expect(await tab_through(page, 3)).toEqual(['copy', 'move', 'after']);
  await expect(entry as Locator).toBeHidden();
  // Two Tabs lead to `move`. Escape closes the menu by itself, Enter through the workflow of
  // `move`; in both cases the focus was inside what vanishes and must return to `opens`.
  for (const key of ['Escape', 'Enter']) {
    await opens?.press('Enter');
    await expect(entry as Locator).toBeVisible();
    await tab_through(page, 2);
    await page.keyboard.press(key);
    await expect(entry as Locator).toBeHidden();
    await expect(opens as Locator).toBeFocused();
  }
});

test('a date is chosen by keys, and who only passes by goes on in the form', async ({
  page,
  server,
}) => {
  const elements = [
    field('before', { order: 0 }),
    element('DateInput', 'date', { order: 1, min_height_css: '30px' }),
    field('after', { order: 2 }),
  ];
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  const calendar = page.locator('.picker--opened');
  const date = page.locator('.date_picker_element input');
  // The class is set by the date picker, so this waits until the picker has taken over the field.
  // Keys pressed earlier would reach a plain input.
  await expect(date).toHaveClass(/picker__input/);
  await page.locator('input.before').focus();
  await page.keyboard.press('Tab');
  await expect(date).toBeFocused();
  // Reaching the field by Tab must not open the calendar, or the next Tab would go into it instead
  // of on to `after`.
  await page.keyboard.press('Tab');
  expect(await focused(page)).toBe('after');
  await expect(calendar).toHaveCount(0);
  await page.keyboard.press('Shift+Tab');
  // The arrow is what opens the calendar from the keyboard, and the focus moves from the field
  // into its holder.
  await page.keyboard.press('ArrowDown');
  await expect(calendar).toBeVisible();
  await expect(page.locator('.picker__holder')).toBeFocused();
  // Going backwards out of the calendar closes it and stops at its own field, not at `before`.
  await page.keyboard.press('Shift+Tab');
  await expect(calendar).toHaveCount(0);
  await expect(date).toBeFocused();
  await page.keyboard.press('ArrowDown');
  await expect(page.locator('.picker__holder')).toBeFocused();
  // Past its three buttons. Meanwhile the days that may be chosen change, and it is drawn anew.
  await page.keyboard.press('Tab');
  // The month counts from 0, so this is the first of January 2000. `muted` keeps the picker from
  // firing its events for the change. The focus is on a button of the calendar at this moment, and
  // drawing anew must not lose its place.
  await page.evaluate(
    "$('.date_picker_element input').pickadate('picker').set({ min: [2000, 0, 1] }, { muted: true })",
  );
  // With the Tab before the redraw these are four: one for each of the three buttons and one that
  // leaves the calendar, closes it and goes on to `after`.
  await tab_through(page, 3);
  await expect(calendar).toHaveCount(0);
  expect(await focused(page)).toBe('after');
  await page.keyboard.press('Shift+Tab');
  await page.keyboard.press('ArrowDown');
  await expect(page.locator('.picker__holder')).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(calendar).toHaveCount(0);
  await expect(date).toBeFocused();
  await page.keyboard.press('ArrowDown');
  await expect(page.locator('.picker__holder')).toBeFocused();
  await page.keyboard.press('Enter');
  // The day depends on when the test runs, so any digit will do.
  await expect(date).toHaveValue(/\d/);
  await expect(calendar).toHaveCount(0);
  // Choosing a day gives the focus back to the field without opening the calendar again, so one
  // Tab leads on.
  await page.keyboard.press('Tab');
  expect(await focused(page)).toBe('after');
});

test('in a narrow window a calendar keeps its width, and Escape closes it before the popup around its field', async ({
  page,
  server,
}) => {
  const date = element('DateInput', 'date', { min_height_css: '30px', order: 1 });
  // The calendar's field shares a row with another, and both the row and `name` may shrink to
  // nothing. The calendar must not take its width from so narrow a place.
  const days = element(
    'Group',
    'days',
    { container_layout: 'row', min_width_css: '0px' },
    { elements: [field('name', { order: 0, min_width_css: '0px' }), date] },
  );
  const elements = [element('Button', 'opens', { text: 'Open', order: 0 }), form(days)];
  const workflows = [on_tap('opens', ['ShowElement', { element_id: 'form' }])];
  await open_page(page, server, { pages: [web_page('index', {}, { elements, workflows })] });
  await page.getByRole('button', { name: 'Open' }).click();
  // Before the popup stands.
  await page.locator('.picker__input').press('ArrowDown');
  // Gives the popup time to finish opening. If it took the focus for itself at the end, the
  // calendar would lose it, and the next check would fail.
  await page.waitForTimeout(700);
  const calendar = page.locator('.picker--opened .picker__holder');
  await expect(calendar).toBeFocused();
  // A ratio of 1 asks for the whole calendar, so keeping its width must not push a part of it out
  // of the window.
  await expect(calendar).toBeInViewport({ ratio: 1 });
  expect((await calendar.boundingBox())?.width).toBeGreaterThan(350);
  // One Escape closes one layer. The popup has to be still there after the first, and only the
  // second closes it.
  await page.keyboard.press('Escape');
  await expect(calendar).toHaveCount(0);
  await expect(page.getByRole('dialog')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(page.getByRole('dialog')).toBeHidden();
});

test('nobody writes a date in vain while the calendar is on its way, and it opens once it is there', async ({
  page,
  server,
}) => {
  // Holds back the picker's script until the test resolves it. The route has to be set before the
  // page is opened, or the script could arrive unhindered.
  const comes = Promise.withResolvers<void>();
  await page.route('**/picker.date*.js', async (route) => {
    await comes.promise;
    await route.continue();
  });
  const elements = [element('DateInput', 'date', { min_height_css: '30px' })];
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  const date = page.locator('.date_picker_element input');
  await date.click();
  // The click comes before the picker is there. What is typed meanwhile must not stay in the
  // field, since the picker wouldn't know of it.
  await page.keyboard.type('12/30/2026');
  await expect(date).toHaveValue('');
  // There is no second click: the first one is remembered and opens the calendar when the script
  // has come.
  comes.resolve();
  await expect(page.locator('.picker--opened')).toBeVisible();
});

test('the keys that end a word in Japanese send no form and close no popup', async ({
  page,
  server,
}) => {
  const elements = [
    element('Button', 'opens', { text: 'Open', order: 1 }),
    form(field('name', { order: 0 }), group('sends', 30, { order: 1 })),
    group('told', 10, { group_type: 'text', order: 2 }),
  ];
  const name = value('GetElement', { element_id: 'name' }, { name: 'get_data' });
  // The order matters: the name is shown in `told` before the popup with its field is hidden.
  const workflows = [
    on_tap('opens', ['ShowElement', { element_id: 'form' }]),
    on_tap(
      'sends',
      ['DisplayGroupData', { element_id: 'told', data_source: name }],
      ['HideElement', { element_id: 'form' }],
    ),
  ];
  await open_page(page, server, { pages: [web_page('index', {}, { elements, workflows })] });
  await page.getByRole('button', { name: 'Open' }).click();
  const input = page.locator('input.name');
  await input.fill('東京');
  // A browser marks keys with `isComposing` while an input method is putting a word together. Here
  // Enter accepts the word and Escape drops it, so neither is meant for the form or the popup.
  for (const key of ['Enter', 'Escape']) {
    await input.dispatchEvent('keydown', { key, isComposing: true });
  }
  // That nothing happens can't be waited for, so the popup gets half a second in which it could
  // wrongly close.
  await page.waitForTimeout(500);
  await expect(input).toBeFocused();
  // The same key without the mark does send the form, and the workflow of `sends` hides the popup.
  // So the silence before was due to the composing.
  await input.press('Enter');
  await expect(input).toBeHidden();
});

test('the keys begin with the head of a page, also with one that is designed once', async ({
  page,
  server,
}) => {
  const link = (id: string) => element('Link', id, { text: id, page: 'index', fit_height: true });
  const floats = { floating_reference: 'top', container_layout: 'row', fit_height: true };
  // Designed once and placed in the page through `custom_id`. It floats at the top like `bar`, but
  // by its own properties and not by those of the element that places it.
  const head = reusable(
    'head',
    { element_type: 'FloatingGroup', custom_element_platform: 'web', ...floats },
    { elements: [link('designed')] },
  );
  const elements = [
    field('form', { order: 0 }),
    element('FloatingGroup', 'bar', { ...floats, order: 1 }, { elements: [link('drawn')] }),
    element('CustomElement', 'placed', { custom_id: 'head', order: 2 }),
  ];
  const pages = [web_page('index', {}, { elements })];
  await open_page(page, server, { pages, element_definitions: [head] });
  await expect(page.getByText('designed')).toBeVisible();
  // `form` comes first by its order, yet the keys reach it last: both heads go before it, and
  // among themselves they keep their order, 1 and then 2.
  expect(await tab_through(page, 3)).toEqual(['drawn', 'designed', 'form']);
});

test('whoever goes through a page by keys is never behind the bars that float over it', async ({
  page,
  server,
}) => {
  const bar = (floating_reference: string) =>
    element('FloatingGroup', `at_${floating_reference}`, {
      floating_reference,
      fit_height: true,
      min_height_css: '80px',
      background_style: 'bgcolor',
      bgcolor: '#6A2C55',
    });
  // Thirty fields of at least 30px make 900px or more, enough to go under both bars while tabbing.
  const fields = Array.from({ length: 30 }, (_, order) => field(`field_${order}`, { order }));
  const elements = [...fields, bar('top'), bar('bottom')];
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  await expect(page.locator('.at_bottom')).toBeVisible();
  await page.locator('.field_0').focus();
  // Asks which element lies 10px inside the left edge, at the top and in the last row of pixels of
  // the focused field. The 1 is taken off because `bottom` is already outside the field. A point
  // outside the window gives null, which counts as covered too.
  const is_covered = () =>
    page.evaluate(() => {
      const node = document.activeElement as HTMLElement;
      const { x, top, bottom } = node.getBoundingClientRect();
      return [top, bottom - 1].some((y) => document.elementFromPoint(x + 10, y) !== node);
    });
  // Going down tests the lower bar, going back the upper one. 25 steps from `field_0` end at
  // `field_25`, so the focus stays among the 30 fields both ways.
  for (const key of ['Tab', 'Shift+Tab']) {
    for (let at = 0; at < 25; at++) {
      await page.keyboard.press(key);
      // The page begins below its upper edge, too: there it can't scroll.
      if (await page.evaluate('scrollY > 0'))
        expect(await is_covered(), `${key} ${at}`).toBe(false);
    }
  }
});

test('a button that floats in a corner moves no page for a field that is seen', async ({
  page,
  server,
}) => {
  // Only 56px wide and 20px above the lower edge, on the right. It covers the corner and not the
  // whole width, unlike the bars in the test before.
  const corner = element('FloatingGroup', 'corner', {
    floating_reference: 'bottom',
    floating_reference_horizontal_resp: 'right',
    ...fits,
    min_height_css: '56px',
    single_width: true,
    min_width_css: '56px',
    max_width_css: '56px',
    margin_bottom: 20,
  });
  // `low` comes after a tall group, near the lower edge where the corner button floats. `rest`
  // makes the page long enough to scroll; without it, staying at 0 would prove nothing.
  const elements = [
    text('go', { order: 0 }),
    group('room', 760, { order: 1 }),
    field('low', { order: 2 }),
    group('rest', 900, { order: 3 }),
    corner,
  ];
  const workflows = [on_tap('go', ['SetFocusToElement', { element_id: 'low' }])];
  await open_page(page, server, { pages: [web_page('index', {}, { elements, workflows })] });
  await expect(page.locator('.corner')).toBeVisible();
  await page.getByText('go').click();
  // The workflow sets the focus some time after the click. The scroll position is read only then,
  // as before that it would be 0 in any case.
  await expect.poll(() => focused(page)).toBe('low');
  expect(await page.evaluate('scrollY')).toBe(0);
});
