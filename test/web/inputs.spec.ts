/*
 * Fills in input elements as people do, by keys, mouse and what a browser fills in, and compares
 * what the field shows with what the page makes of it. The tests build small pages from `input`,
 * `echo` and `page_about`, or open the reading list, and `read` asks the page's own data. Many of
 * them are about timing: `page.route` holds back data or scripts while somebody is already typing
 * or choosing. Such a route is set before the request it is meant for, and let go by the test at a
 * chosen moment.
 */
import type { Page, Route } from '@playwright/test';
import {
  followed_by,
  on_change,
  on_tap,
  only_if,
  told_by,
  value,
  text as words,
} from '../../example/app/stored_forms.ts';
import type { RunningServer } from '../../example/server/server.ts';
import { expect, test } from '../fixtures.ts';
import { read } from '../page_data.ts';
import { element, group, open_page, web_address, web_page } from '../views.ts';

const size = { single_height: true, min_height_css: '44px' };
/**
 * The placeholder is the id, which is how the tests find a field.
 */
const input = (id: string, content_format = 'text', properties = {}) =>
  element('Input', id, { placeholder: id, content_format, ...size, ...properties });
/**
 * Writes the value of a field between angle brackets, so that an empty one shows as `<>` and stray
 * spaces would be seen.
 */
const echo = (id: string, order = 0) =>
  element('Text', `echo_${id}`, {
    order,
    fit_height: true,
    text: words(`${id} is <`, told_by(id, 'get_data'), '>'),
  });

test('fields show each value in its format, and read what is typed in it', async ({
  page,
  server,
}) => {
  // Each case has the format, its properties, the keys typed, what the field shows then and what
  // its value is. The last two differ: 25 typed as a percentage shows as "25%" but is 0.25. Keys
  // that do not fit are dropped, as the "x" in "12x7" or the second point in "1.2.5".
  const cases = [
    ['int_number', {}, '12x7', '127', '127'],
    ['int_number', { show_thousands: true }, '1234567', '1,234,567', '1234567'],
    ['float_number', {}, '1.2.5', '1.25', '1.25'],
    ['float_number', { decimal_place: 2 }, '3.5', '3.50', '3.5'],
    ['currency', {}, '1234.5', '$1,234.5', '1234.5'],
    ['percentage', {}, '25', '25%', '0.25'],
    ['us_phone', {}, '2125550100', '(212) 555-0100', '2125550100'],
    ['date', {}, '03152024', '03/15/2024', 'Mar 15, 2024'],
    ['numerical_ref', {}, '0a07', '007', '007'],
    ['email', {}, 'ann@shop.example', 'ann@shop.example', 'ann@shop.example'],
  ] as const;
  // Some formats occur twice, so the place in the list is part of the id.
  const elements = cases.flatMap(([format, more], at) => [
    input(`${format}_${at}`, format, more),
    echo(`${format}_${at}`),
  ]);
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  for (const [at, [format, , typed, shown, value]] of cases.entries()) {
    const id = `${format}_${at}`;
    const field = page.getByPlaceholder(id, { exact: true });
    await field.click();
    // Its mask places the cursor.
    await page.waitForTimeout(50);
    // Key by key, since the mask works on each key; `fill` would set the text in one go.
    await field.pressSequentially(typed);
    await field.blur();
    // Soft, so one format that fails does not hide the results of those after it.
    await expect.soft(field, format).toHaveValue(shown);
    // Open at the end, because a date is followed by its time.
    await expect.soft(page.locator(`.echo_${id}`)).toContainText(`<${value}`);
  }
});

test('a phone number that a browser fills in loses its country, not its end', async ({
  page,
  server,
}) => {
  const elements = [input('us_phone', 'us_phone'), echo('us_phone')];
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  const field = page.getByPlaceholder('us_phone');
  // The mask comes after the field; this property is there once it has been put on.
  await expect(field).toHaveJSProperty('inputmask.isRTL', false);
  // The leading 1 is dropped only where ten digits remain. "12125550100" has eleven and loses it,
  // while "1212555010" has ten and stays whole.
  for (const [given, value] of [
    ['+1 (212) 555-0100', '2125550100'],
    ['12125550100', '2125550100'],
    ['1212555010', '1212555010'],
  ] as const) {
    // Sets the whole text at once, as a browser does when it fills in a form.
    await field.fill(given);
    await field.blur();
    await expect(page.getByText(`us_phone is <${value}>`)).toBeVisible();
    // Emptied between the cases, so that no value seen next can be left over from the one before.
    await field.fill('');
    await field.blur();
    await expect(field).toHaveValue('');
    await expect(page.getByText('us_phone is <>')).toBeVisible();
  }
  // Somebody hurries past it.
  await field.evaluate(async (node) => {
    node.focus();
    node.blur();
    await new Promise((resolve) => setTimeout(resolve, 100));
  });
  // Read once, without retrying: parts of an empty mask must not be left in the field after focus
  // and blur in one breath.
  expect(await field.inputValue()).toBe('');
  await field.pressSequentially('+1 212 555 0100');
  await expect(field).toHaveValue('(212) 555-0100');
});

const fields = {
  name_text: { display: 'name', value: 'text' },
  note_text: { display: 'note', value: 'text' },
};
/**
 * Writing into a bound field needs a permission of its own, which names the field; the other
 * permissions are for reading.
 */
const binding = { auto_binding: true, binding_fields: { 0: 'note_text' } };
const everyone = { permissions: { view_all: true, search_for: true, ...binding } };
const user_types = { person: { display: 'Person', fields, privacy_role: { everyone } } };

/**
 * The name is the id, so a second call with the same name changes that person and does not add
 * another.
 */
const write = (server: RunningServer, name_text: string, note_text: string) =>
  server.write([{ id: name_text, type: 'custom.person', changes: { name_text, note_text } }]);

const people = value('Search', { type_to_find: 'custom.person', sort_field: 'name_text' });
/**
 * First by name. That makes it easy to change who is shown: "Aaron" comes before "Ann" and takes
 * the card.
 */
const first = followed_by(people, { name: 'first_element' });
const notes = `db.find('custom.person', []).all().map((one) => one.child('note_text').get())`;

/** A page that shows somebody, with an input for the note about him. */
const page_about = (data_source: object, type = 'Input') => {
  const note = element(type, 'note', { auto_binding: true, bind_field: 'note_text', ...size });
  const shown = { group_type: 'custom.person', data_source };
  return web_page('index', {}, { elements: [group('card', 200, shown, { elements: [note] })] });
};

for (const type of ['Input', 'MultiLineInput']) {
  test(`what is typed for Ann is not saved with whoever takes her place: ${type}`, async ({
    page,
    server,
  }) => {
    write(server, 'Ann', 'likes tea');
    await open_page(page, server, { pages: [page_about(first, type)], user_types });
    const note = page.locator(`.${type}`);
    await expect(note).toHaveValue('likes tea');
    await note.focus();
    await page.keyboard.press('End');
    await page.keyboard.type(' and milk');
    // The field has the focus and holds text that is not saved yet when the card turns to another
    // person.
    write(server, 'Aaron', 'likes coffee');
    await expect(note).toHaveValue('likes coffee');
    await expect(note).not.toBeFocused();
    // The new words went to Ann, whom they were typed for, and Aaron's note is untouched. Sorted,
    // because the order in which they are found does not matter.
    await expect
      .poll(() => read(page, `${notes}.sort()`))
      .toEqual(['likes coffee', 'likes tea and milk']);
  });
}

test('what is typed while the data of the next thing are on their way is saved with the one in sight', async ({
  page,
  server,
}) => {
  // Writes Ann anew with another friend; the page shows the note of that friend and not of Ann.
  const meet = (friend: string) => {
    const friend_custom_person = `1348695171700984260__LOOKUP__${friend}`;
    const changes = { name_text: 'Ann', friend_custom_person };
    server.write([{ id: 'Ann', type: 'custom.person', changes }]);
  };
  write(server, 'Bob', 'likes tea');
  write(server, 'Cid', 'likes coffee');
  meet('Bob');
  const friend = { friend_custom_person: { display: 'friend', value: 'custom.person' } };
  const person = { ...user_types.person, fields: { ...fields, ...friend } };
  const pages = [page_about(followed_by(first, { name: 'friend_custom_person' }))];
  await open_page(page, server, { pages, user_types: { person } });
  const note = page.locator('.Input');
  await expect(note).toHaveValue('likes tea');

  // First it asks for Ann anew, then for Cid.
  const asked: Route[] = [];
  await page.route('**/mget', async (route) => {
    // `push` gives the new length, so the first request goes through and those after it are held.
    if (asked.push(route) === 1) await route.continue();
  });
  meet('Cid');
  // With the second request under way, the page knows that the friend has changed but has no note
  // of the new one yet. Bob's is still in sight.
  await expect.poll(() => asked.length).toBe(2);
  await note.focus();
  await page.keyboard.press('End');
  await page.keyboard.type(' and milk');
  // Only now does Cid's note arrive, after the typing is done.
  await asked[1]?.continue();
  // Requests from here on are no longer held, for nobody would let them go.
  await page.unroute('**/mget');
  await expect(note).toHaveValue('likes coffee');
  const told = `['Bob', 'Cid'].map((id) => db.get(id).child('note_text').get())`;
  // The words belong to Bob, who was in sight when they were typed, though Cid was already the
  // friend.
  await expect.poll(() => read(page, told)).toEqual(['likes tea and milk', 'likes coffee']);
});

test('who only copies from a field takes nothing back that others write into it', async ({
  page,
  server,
}) => {
  write(server, 'Ann', 'likes tea');
  await open_page(page, server, { pages: [page_about(first)], user_types });
  const note = page.locator('.Input');
  await expect(note).toHaveValue('likes tea');
  await note.focus();
  await page.keyboard.press('Control+a');
  await page.keyboard.press('Control+c');
  write(server, 'Ann', 'likes coffee');
  // Waits until the other's text has reached the page. Without this, leaving the field could come
  // first and the test would prove nothing.
  await expect.poll(() => read(page, notes)).toEqual(['likes coffee']);
  // Leaving a field is when its text is saved. Nothing was typed here, so the old text must not go
  // out over the new one.
  await note.blur();
  await expect(note).toHaveValue('likes coffee');
});

test('who closes a page in the middle of a word is asked to wait, and nothing is lost', async ({
  page,
  server,
}) => {
  write(server, 'Ann', 'likes tea');
  const first = value('Search', { type_to_find: 'custom.person' }, { name: 'first_element' });
  const bound = element('Input', 'note', { auto_binding: true, bind_field: 'note_text', ...size });
  const card = group(
    'card',
    200,
    { group_type: 'custom.person', data_source: first },
    { elements: [bound] },
  );
  await open_page(page, server, {
    pages: [web_page('index', {}, { elements: [card] })],
    user_types,
  });
  const note = page.locator('.Input');
  await expect(note).toHaveValue('likes tea');
  await note.click();
  await page.keyboard.press('End');
  await page.keyboard.type(' and milk');
  // Listens before closing and is awaited afterwards; the other way round the question could come
  // unheard.
  const asked = page.waitForEvent('dialog');
  // Without this option the page would close and its handlers for leaving would not be asked.
  await page.close({ runBeforeUnload: true });
  // Dismissing means staying, so the page lives on and can finish saving.
  await (await asked).dismiss();
  await expect
    .poll(() =>
      read(page, "db.find('custom.person', []).all().map((one) => one.child('note_text').get())"),
    )
    .toEqual(['likes tea and milk']);
  // Loaded anew, the text can come only from what was saved, not from what the field still held.
  await page.reload();
  await expect(note).toHaveValue('likes tea and milk');
});

test('a form is filled in by keyboard: who only passes a field changes nothing, and Enter sends it', async ({
  page,
  server,
}) => {
  // Hidden texts serve as signs: each is shown by one workflow, so seeing it means that the
  // workflow ran.
  const shown = (id: string) =>
    element('Text', id, { text: id, is_visible: false, collapse_when_hidden: true });
  const elements = [
    input('first', 'text', { content: 'Ann', order: 0 }),
    input('second', 'password', { order: 1 }),
    element('Checkbox', 'agree', { label: 'I agree', order: 2, fit_height: true }),
    element('Button', 'send', { text: 'send', order: 3, ...size }),
    shown('changed'),
    shown('sent'),
    shown('agreed'),
  ];
  const show = (element_id: string): [string, { element_id: string }] => [
    'ShowElement',
    { element_id },
  ];
  const is_read = { condition: told_by('second', 'get_data', { name: 'is_not_empty' }) };
  // "send" runs only if the second field has a value, so "sent" also proves that the typed word
  // was taken in.
  const workflows = [
    on_change('first', show('changed')),
    on_change('agree', show('agreed')),
    only_if(is_read.condition, on_tap('send', show('sent'))),
  ];
  await open_page(page, server, { pages: [web_page('index', {}, { elements, workflows })] });
  await page.locator('.first').focus();
  // Passes the first field, which already holds "Ann", without typing.
  await page.keyboard.press('Tab');
  await page.keyboard.type('tea');
  await page.keyboard.press('Tab');
  await page.keyboard.press('Space');
  await expect(page.getByText('agreed')).toBeVisible();
  await expect(page.getByLabel('I agree')).toBeChecked();
  // Back from the checkbox to the password, so that Enter is pressed in a field and not on the
  // button.
  await page.keyboard.press('Shift+Tab');
  await page.keyboard.press('Enter');
  await expect(page.getByText('sent')).toBeVisible();
  // Checked last, when a workflow started by the passing would have had time to show its text.
  await expect(page.getByText('changed')).toBeHidden();
});

test('a day and an hour are chosen in lists, and who only looks changes nothing', async ({
  page,
  server,
}) => {
  // Months count from 0 here, so 2 is March: the fifth, at 14:20.
  const start = Date.UTC(2024, 2, 5, 14, 20);
  const date = (id: string, properties: object, order: number) =>
    element('DateInput', id, { ...size, content: start, order, ...properties });
  const elements = [
    date('day', { min_date: Date.UTC(2024, 2, 3), date_format: 'us_long' }, 0),
    date('hour', { input_type: 'date_time', min_hour: 9 }, 2),
    echo('day', 1),
    echo('hour', 3),
  ];
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  const field = page.locator('.date_div').first();
  await expect(field).toHaveValue('Tuesday, March 5, 2024');
  // A long table would hold thousands of nodes that nobody sees.
  await expect(page.locator('body > .picker')).toHaveCount(3);
  await expect(page.locator('.picker__box > *')).toHaveCount(0);
  await field.click();
  await expect(page.locator('.picker--opened .picker__month')).toHaveText('March');
  await page.keyboard.press('Escape');
  // Opened and closed without a choice, the field keeps its hour, though it shows only the day.
  // Choosing a day below sets it to midnight.
  await expect(page.getByText('day is <Mar 5, 2024 2:20 pm>')).toBeVisible();
  await field.click();
  const day = (name: string) => page.locator('.picker--opened').getByLabel(name, { exact: true });
  // The third is the first day allowed, so the second can be seen but not chosen.
  await expect(day('2 March, 2024')).toHaveClass(/disabled/);
  await day('12 March, 2024').click();
  await expect(field).toHaveValue('Tuesday, March 12, 2024');
  await expect(page.getByText('day is <Mar 12, 2024 12:00 am>')).toBeVisible();

  // A day without its hour is no answer yet.
  const [with_hour, hour] = [page.locator('.date_div').last(), page.locator('.time_div')];
  await expect(hour).toHaveValue('14:20');
  await with_hour.click();
  await day('6 March, 2024').click();
  // Here the field has an hour of its own, and 2:20 pm stays when only the day changes.
  await expect(page.getByText('hour is <Mar 6, 2024 2:20 pm>')).toBeVisible();
  await hour.click();
  // The list begins at hour 9, so 8:30 is not in it at all.
  await expect(page.locator('.picker--opened [aria-label="8:30"]')).toHaveCount(0);
  await page.locator('.picker--opened').getByText('16:30').click();
  await expect(page.getByText('hour is <Mar 6, 2024 4:30 pm>')).toBeVisible();
});

/** The time zone of a field is that of a city, which comes late. */
const zone_of_city = {
  tz_type: 'dynamic',
  tz_dynamic: value(
    'Search',
    { type_to_find: 'custom.city' },
    { name: 'first_element' },
    { name: 'zone_text' },
  ),
};
const with_cities = {
  user_types: {
    city: { display: 'City', fields: { zone_text: { display: 'zone', value: 'text' } } },
  },
};
/**
 * Holds back every search until the function it gives is called, so that the zone of the city
 * stays unknown for as long as a test wants. Call it before the page is opened, or the first
 * search gets through.
 */
async function with_slow_city(page: Page, server: RunningServer) {
  server.write([{ id: 'tokyo', type: 'custom.city', changes: { zone_text: 'Asia/Tokyo' } }]);
  const { promise: answered, resolve: answer } = Promise.withResolvers<void>();
  await page.route('**/elasticsearch/**', async (route) => {
    await answered;
    await route.continue();
  });
  return answer;
}

test('who has chosen a day without its hour is asked for the hour', async ({ page, server }) => {
  const start = element('DateInput', 'start', {
    ...size,
    ...zone_of_city,
    input_type: 'date_time',
    mandatory: true,
  });
  const elements = [start, element('Button', 'Book', { ...size, text: 'Book', order: 1 })];
  const workflows = [
    on_tap('Book', [
      'DisplayGroupData',
      { element_id: 'Book', data_source: told_by('start', 'get_data') },
    ]),
  ];
  const answer = await with_slow_city(page, server);
  const pages = [web_page('index', {}, { elements, workflows })];
  await open_page(page, server, { pages, ...with_cities });
  await page.locator('.date_div').click();
  await page.locator('.picker--opened .picker__day--today').click();
  await expect(page.locator('.picker--opened')).toHaveCount(0);
  // Listens before the answer is let go, since the response could otherwise be over before anybody
  // waits for it.
  const told = page.waitForResponse('**/elasticsearch/**');
  answer();
  await told;
  // The day is chosen but no hour, and the field is mandatory. Instead of going on, the page opens
  // the list of hours by itself: nobody clicks the time field before the next line.
  await page.getByText('Book').click();
  await page.locator('.picker--opened').getByText('16:30').click();
  await expect(page.locator('.time_div')).toHaveValue('16:30');
});

test('a day is kept and saved that was chosen before its time zone was known', async ({
  page,
  server,
}) => {
  const elements = [
    element('DateInput', 'day', {
      ...size,
      ...zone_of_city,
      date_format: 'us_long',
      mandatory: true,
    }),
    element('Button', 'Book', { ...size, text: 'Book', order: 1 }),
    element('Group', 'booked', { ...size, group_type: 'date', order: 2 }),
    element('Text', 'told', {
      ...size,
      order: 3,
      text: words('<', told_by('booked', 'get_group_data'), '>'),
    }),
  ];
  const workflows = [
    on_tap('Book', [
      'DisplayGroupData',
      { element_id: 'booked', data_source: told_by('day', 'get_data') },
    ]),
  ];
  const answer = await with_slow_city(page, server);
  const pages = [web_page('index', {}, { elements, workflows })];
  await open_page(page, server, { pages, ...with_cities });
  const field = page.locator('.date_div');
  await field.click();
  await page.locator('.picker--opened .picker__day--today').click();
  // Pressed while the zone is still unknown, so the booking has to wait for it or be made up
  // later.
  await page.getByText('Book', { exact: true }).click();
  answer();
  // Any date will do, as the day depends on when the test runs; empty brackets would mean that the
  // choice was lost.
  await expect(page.locator('.told')).toHaveText(/<\w+/);
  await expect(field).not.toHaveValue('');
  // An open calendar would mean that the user is asked for a day he has already chosen.
  await expect(page.locator('.picker--opened')).toHaveCount(0);
});

test('an hour is kept that was chosen before its day, and before its time zone was known', async ({
  page,
  server,
}) => {
  const start = element('DateInput', 'start', {
    ...size,
    ...zone_of_city,
    input_type: 'date_time',
  });
  const answer = await with_slow_city(page, server);
  const pages = [web_page('index', {}, { elements: [start, echo('start', 1)] })];
  await open_page(page, server, { pages, ...with_cities });
  // The hour comes first, when there is neither a day nor a zone to put it into.
  await page.locator('.time_div').click();
  await page.locator('.picker--opened').getByText('16:30').click();
  const told = page.waitForResponse('**/elasticsearch/**');
  answer();
  await told;
  await page.locator('.date_div').click();
  await page.locator('.picker--opened .picker__day--today').click();
  await expect(page.getByText(/start is <\w/)).toBeVisible();
  // When the zone arrives and a day is chosen, the field could be set afresh; the hour must
  // outlast both.
  await expect(page.locator('.time_div')).toHaveValue('16:30');
});

test('fields that came while there was no network work once it is back', async ({
  page,
  server,
}) => {
  let is_away = true;
  const parts = /assets\/(picker|legacy|nouislider|inputmask|autosize)/;
  // The flag is read at each request, so changing it later changes what happens to the next one.
  // Aborted requests look like a broken network to the page.
  await page.route(parts, (route) => (is_away ? route.abort() : route.continue()));
  const elements = [
    element('DateInput', 'day', size),
    element('SliderInput', 'cups', size),
    input('phone', 'us_phone', { content: '5551234567' }),
  ];
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  const [day, phone] = [page.locator('.date_div'), page.getByPlaceholder('phone')];
  // Without its mask the field still works and shows the digits as they are.
  await expect(phone).toHaveValue('5551234567');
  is_away = false;
  // The page is not loaded anew, so the mask can only come from a second attempt at fetching the
  // scripts that failed.
  await expect(phone).toHaveValue('(555) 123-4567');
  await expect(page.locator('.noUi-handle')).toBeVisible();
  await expect(day).toHaveClass(/picker__input/);
  await day.click();
  await expect(page.locator('.picker--opened .picker__box')).toBeVisible();
});

test('a visitor of the reading list adds a book by the keys alone', async ({ page, server }) => {
  // He is in the field for the day before its calendar has loaded.
  await page.route(/\/picker[^/]*\.js$/, async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 500));
    await route.continue();
  });
  await page.goto(web_address(server));
  await page.getByText('Add a book').first().click();
  const title = page.getByPlaceholder('What is it called?');
  await title.focus();
  const form = ['Persuasion', 'Jane Austen', 'Poe', '249'];
  // Tab leaves each field, so the focus has to be in the right place for the next word with no
  // click between.
  for (const words of form) {
    await page.keyboard.type(words);
    await page.keyboard.press('Tab');
  }
  await page.keyboard.press('Space');
  const day = page.getByPlaceholder(/\d{4}/);
  await expect(day).toBeVisible();
  await page.keyboard.press('Tab');
  await page.keyboard.press('ArrowDown');
  // Today is marked in it, which Enter takes.
  await expect(page.locator('.picker--opened .picker__holder')).toBeFocused();
  await page.keyboard.press('Enter');
  // The exact day is left open, since it is the one on which the test runs.
  await expect(day).not.toHaveValue('');
  await page.getByText('Add to the list').click();
  const book = `db.find('custom.book', []).all().find((one) => one.child('pages_number').get() === 249)`;
  const fields = ['title_text', 'author_text', 'page_number'];
  await expect
    .poll(() => read(page, `${JSON.stringify(fields)}.map((name) => ${book}?.child(name).get())`))
    .toEqual(['Persuasion', 'Jane Austen', 249]);
});

test('a screen reader names each kind of input', async ({ page, server }) => {
  // The name stands beside the properties and not among them, and is what the role is searched by.
  const named = (type: string, properties = {}) => ({
    ...element(type, type, { ...size, ...properties }),
    name: `The ${type}`,
  });
  // The role that each type must have, as assistive programs see it.
  const types = {
    textbox: ['Input', 'MultiLineInput', 'DateInput'],
    combobox: ['Dropdown', 'AutocompleteDropdown'],
    button: ['FileInput', 'PictureInput'],
    radiogroup: ['RadioButtons'],
    slider: ['SliderInput'],
  } as const;
  const elements = Object.values(types).flatMap((names) => names.map((name) => named(name)));
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  for (const [role, names] of Object.entries(types)) {
    for (const name of names) {
      // Names match in part here. "The " keeps "Dropdown" from being found in
      // "AutocompleteDropdown", so the count of one is meaningful.
      const field = page.getByRole(role as keyof typeof types, { name: `The ${name}` });
      await expect.soft(field, name).toHaveCount(1);
    }
  }
});

test('in a low window the list of hours begins where its user can reach it', async ({
  page,
  server,
}) => {
  // The group above takes 220 of the 400 pixels, which leaves little room below the field for a
  // long list.
  await page.setViewportSize({ width: 390, height: 400 });
  const elements = [
    group('above', 220, { order: 0 }),
    element('DateInput', 'at', { input_type: 'date_time', order: 1, ...size }),
  ];
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  // A click before the picker is attached would open nothing.
  await expect(page.locator('.time_div')).toHaveClass(/picker__input/);
  await page.locator('.time_div').click();
  const hours = page.locator('.picker--opened .picker__holder');
  await expect(hours).toBeVisible();
  // A list placed above the top edge would have a negative y, and its first hours could not be
  // scrolled to.
  expect((await hours.boundingBox())?.y).toBeGreaterThanOrEqual(0);
});

test('an hour is seen to its end, also in large letters', async ({ page, server }) => {
  const hour = { input_type: 'date_time', content: Date.UTC(2026, 0, 15, 22, 30), font_size: 24 };
  const formats = ['ampm', 'full'];
  // The same hour, 22:30, once with AM or PM and once in full, as the two need different widths.
  const elements = formats.map((time_format, order) =>
    element('DateInput', time_format, { ...size, ...hour, time_format, order }),
  );
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  const fields = page.locator('.time_div');
  // Waits for the formatted text, since an empty field would seem to fit as well.
  await expect(fields.first()).toHaveValue(/\d [AP]M$/);
  // How many pixels of the text do not fit into the field; 0 means that it is seen to its end.
  const hidden = await fields.evaluateAll((all) =>
    all.map((field) => field.scrollWidth - field.clientWidth),
  );
  expect(hidden).toEqual([0, 0]);
});
