/*
 * Types into fields that are bound to things in the database, and checks where the words end up:
 * in the field, with the right thing, and on the server. The first tests use the example app with
 * a signed-in reader; the later ones open small views and data types of their own. Timing is
 * steered by holding, aborting or refusing requests, so the order of typing, leaving a field and
 * letting a request go matters. Results are polled, since saving runs on behind the typing.
 */
import type { Page, Route } from '@playwright/test';
import { height, same_thing } from '../../example/app/parts/basics.ts';
import {
  followed_by,
  in_order,
  on_tap,
  set_states,
  text,
  told_by,
  value,
} from '../../example/app/stored_forms.ts';
import type { RunningServer } from '../../example/server/server.ts';
import { expect, see_view, sign_in, test } from '../fixtures.ts';
import { read } from '../page_data.ts';
import { element, group, open_app, open_page, view, web_page } from '../views.ts';

const treasure_island = '1700000000020x000000000000000004';

const go_back = (page: Page) =>
  page.evaluate(`Lib().native_bridge.currentView.message('go_back', { callback() {} })`);

test('a reader changes her name in place, and others see it', async ({ page, context, server }) => {
  await sign_in(context, server);
  await page.goto('/');
  // Both pages belong to one context and share its session, so the second shows the same reader
  // and hears of the change through the server.
  const other = await context.newPage();
  await other.goto('/');
  await page.getByText('You', { exact: true }).click();
  const name = page.getByPlaceholder('Your name');
  await expect(name).toHaveValue('Ida');
  await name.fill('Ida Pfeiffer');
  await name.blur();
  await expect(other.getByText('Welcome back, Ida Pfeiffer')).toBeVisible();
  await expect(name).toHaveValue('Ida Pfeiffer');
});

test('what is typed when a view closes is saved', async ({ page, context, server }) => {
  await sign_in(context, server);
  await page.goto('/');
  await page.getByAltText('Cover of Treasure Island').first().click();
  await see_view(page, 'Book');
  await page.getByPlaceholder('What stays with you?').fill('The black spot!');
  // The field still has the focus here. Nothing has blurred it, so closing the view must itself
  // save the words.
  await go_back(page);
  await see_view(page, 'Home');
  const other = await context.newPage();
  await other.goto('/');
  // The other page is asked, because the first could answer from its own memory before anything
  // was saved.
  await expect
    .poll(() => read(other, `db.get('${treasure_island}').child('notes_text').get()`))
    .toBe('The black spot!');
});

test('what is changed without a connection is saved when there is one', async ({
  page,
  context,
  server,
}) => {
  await sign_in(context, server);
  await page.goto('/');
  const other = await context.newPage();
  await other.goto('/');
  await page.getByText('You', { exact: true }).click();
  const name = page.getByPlaceholder('Your name');
  await expect(name).toHaveValue('Ida');
  // The route holds for this page alone; the other one stays connected and can show when the name
  // arrives.
  await page.route('**/elasticsearch/*', (route) => route.abort());
  await name.fill('Ida Pfeiffer');
  await name.blur();
  // Leaves time for saving to fail while the requests are still aborted. The name must outlast
  // that, and once the route is gone the app has to try again unprompted.
  await page.waitForTimeout(1000);
  await expect(name).toHaveValue('Ida Pfeiffer');
  await page.unroute('**/elasticsearch/*');
  await expect(other.getByText('Welcome back, Ida Pfeiffer')).toBeVisible();
});

test('what the server refuses is taken back, and the reader hears of it', async ({
  page,
  context,
  server,
}) => {
  await sign_in(context, server);
  await page.goto('/');
  await page.getByText('You', { exact: true }).click();
  const name = page.getByPlaceholder('Your name');
  await expect(name).toHaveValue('Ida');
  server.misbehave({ path: '/elasticsearch/modify', status: 401 });
  // The wait begins before the name is typed, or the dialog could open unheard. It has to be
  // accepted too, since an open dialog blocks the page.
  const told = page.waitForEvent('dialog').then((dialog) => dialog.accept());
  await name.fill('Nobody');
  await name.blur();
  await told;
  await expect(name).toHaveValue('Ida');
});

/** Shows the first note, with a field for its text. */
const first_note = value(
  'Search',
  { type_to_find: 'custom.note', sort_field: 'place_number' },
  { name: 'first_element' },
);
const known = text('Known: ', told_by('note', 'get_group_data', 'text_text'));
/**
 * The placeholder is also the id of the element, and the tests find the field by it. What is typed
 * goes to text_text of the thing that the surrounding group holds.
 */
const field_for = (placeholder: string) =>
  element('Input', placeholder, {
    auto_binding: true,
    bind_field: 'text_text',
    placeholder,
    single_height: true,
    min_height_css: '48px',
  });
const field = field_for('Note');
const next_field = field_for('Next');
/**
 * The group holds whichever note comes first by place_number, so a new note with a lower number
 * takes the place of the one shown.
 */
const note = {
  elements: [
    group(
      'note',
      200,
      { group_type: 'custom.note', data_source: first_note },
      { elements: [element('Text', 'known', { text: known }), field] },
    ),
  ],
};

const binding = { auto_binding: true, binding_fields: { 0: 'text_text' } };
/**
 * Everybody may see and find notes, but the binding covers text_text alone. The place and the
 * links are written by the tests through the server.
 */
const everyone = { permissions: { view_all: true, search_for: true, ...binding } };
const notes = {
  note: {
    display: 'Note',
    fields: {
      text_text: { display: 'text', value: 'text' },
      place_number: { display: 'place', value: 'number' },
      ann_custom_note: { display: 'Ann', value: 'custom.note' },
      ben_custom_note: { display: 'Ben', value: 'custom.note' },
    },
    privacy_role: { everyone },
  },
};

/**
 * Shows nothing until somebody chooses one of two notes that only the server has. Of a second form the note
 * is known when that has come.
 */
const chosen_note = {
  elements: [
    element('Text', 'first', { text: text('First: ', followed_by(first_note, 'text_text')) }),
    ...['ann', 'ben'].map((id) => element('Button', id, { text: `About ${id}`, ...height(48) })),
    group('note', 200, { group_type: 'custom.note' }, { elements: [field] }),
    group(
      'next',
      100,
      {
        group_type: 'custom.note',
        data_source: told_by('note', 'get_group_data', 'ann_custom_note'),
      },
      { elements: [group('labelled', 60, same_thing('custom.note'), { elements: [next_field] })] },
    ),
  ],
  workflows: ['ann', 'ben'].map((id) => {
    // The note is reached through a link of the first one, so a tap names a thing of which the app
    // may have nothing but the id.
    const data_source = followed_by(first_note, `${id}_custom_note`);
    return on_tap(id, ['DisplayGroupData', { element_id: 'note', data_source }]);
  }),
};

for (const [front, open] of Object.entries({ 'a phone': open_app, 'a web page': open_page })) {
  test(`${front} saves words with the thing that was on its way when they were typed`, async ({
    page,
    server,
  }) => {
    // A field that links to a thing stores this longer form, while the thing itself is written and
    // read under the bare id.
    const about = (id: string) => `1348695171700984260__LOOKUP__${id}`;
    const first = { place_number: 1, ann_custom_note: about('ann'), ben_custom_note: about('ben') };
    // Place 1 links to ann and ben, who have places 2 and 3; after_ann and after_ben get 4 and 5.
    // Both ann and ben keep their follower in ann_custom_note, the field that the second form
    // reads, so a tap on ben leads to ben and then to after_ben.
    server.write([
      { id: 'first', type: 'custom.note', changes: { text_text: 'here', ...first } },
      ...['ann', 'ben'].flatMap((id, at) => [
        {
          id,
          type: 'custom.note',
          changes: { place_number: 2 + at, ann_custom_note: about(`after_${id}`) },
        },
        { id: `after_${id}`, type: 'custom.note', changes: { place_number: 4 + at } },
      ]),
    ]);
    // An id counts for the whole app.
    const opened =
      open === open_app
        ? { views: [view('start', {}, chosen_note)] }
        : { pages: [web_page('index', {}, chosen_note)] };
    await open(page, server, { ...opened, user_types: notes });
    await expect(page.getByText('First: here')).toBeVisible();
    const held: Route[] = [];
    // Requests for single things are caught and left unanswered, so all four texts are typed while
    // their notes are still on the way.
    await page.route(/elasticsearch\/m?get$/, (route) => void held.push(route));
    for (const id of ['ann', 'ben']) {
      await page.getByText(`About ${id}`).click();
      for (const place of ['Note', 'Next']) {
        await page.getByPlaceholder(place).fill(`${place} of ${id}`);
      }
    }
    // Makes sure that something was really held back; otherwise the test would pass without
    // meeting the case it is for.
    await expect.poll(() => held.length).toBeGreaterThan(0);
    await page.unroute(/elasticsearch\/m?get$/);
    const ids = `['ann', 'after_ann', 'ben', 'after_ben']`;
    const texts = `${ids}.map((id) => db.get(id).child('text_text').get())`;
    const saved = ['Note of ann', 'Next of ann', 'Note of ben', 'Next of ben'];
    // Filling a field or tapping a button takes the focus from the field before it, which saves
    // three of the texts. The last field still has the focus, so after_ben stays null until the
    // blur below.
    await expect.poll(() => read(page, texts)).toEqual([...saved.slice(0, 3), null]);
    await page.getByPlaceholder('Next').blur();
    await expect.poll(() => read(page, texts)).toEqual(saved);
    // After a new start the page has lost its memory, so the texts must come from what was stored.
    await page.reload();
    await expect.poll(() => read(page, texts)).toEqual(saved);
  });

  for (const end of ['left before', 'left later', 'taken by another thing']) {
    test(`${front} saves words with their thing that were typed before it has come, into a field ${end}`, async ({
      page,
      server,
    }) => {
      // The text of a note is its own id, so what a field or label shows tells which note is
      // meant.
      const write = (id: string, place_number: number) =>
        server.write([{ id, type: 'custom.note', changes: { text_text: id, place_number } }]);
      write('second', 2);
      const held: Route[] = [];
      await page.route('**/elasticsearch/*search', async (route) => {
        // The push gives the new length: 1 for the first search, which is held, and 2 or more for
        // later ones, which go through at once.
        if (held.push(route) > 1) await route.continue();
      });
      await open(page, server, {
        views: [view('start', {}, note)],
        pages: [web_page('index', {}, note)],
        user_types: notes,
      });
      const input = page.getByPlaceholder('Note');
      await input.pressSequentially('typed');
      // Here the field is left while the group has no note yet, so the words have to wait for one.
      if (end === 'left before') await input.blur();
      await held[0]?.continue();
      // The other two cases go on only when the note is known. After an early blur this label may
      // never be seen, as the typed words can already have replaced the text.
      if (end !== 'left before') await expect(page.getByText('Known: second')).toBeVisible();
      await expect(input).toHaveValue('typed');
      if (end === 'left later') await input.blur();
      if (end === 'taken by another thing') {
        // Place 1 comes before place 2, so the group changes to this note. The field then shows
        // the new text, and what was typed must have gone to the second note.
        write('first', 1);
        await expect(input).toHaveValue('first');
      }
      // Reads the text of every note, so words saved with the wrong one would show. Sorting makes
      // the result independent of the order in which the notes are found.
      const texts = `db.find('custom.note', []).all().map((one) => one.child('text_text').get())`;
      const saved = end === 'taken by another thing' ? ['first', 'typed'] : ['typed'];
      await expect.poll(() => read(page, `${texts}.sort()`)).toEqual(saved);
      await page.reload();
      await expect.poll(() => read(page, `${texts}.sort()`)).toEqual(saved);
    });
  }
}

/** All books, each row with a field for its title; gives the titles as the fields show them. */
async function open_titles(page: Page, server: RunningServer): Promise<() => Promise<string[]>> {
  const title = {
    type: 'Input',
    properties: { auto_binding: true, bind_field: 'title_text', ...height(120) },
  };
  const list = {
    type: 'VerticalList',
    properties: {
      group_type: 'custom.book',
      data_source: value('Search', { type_to_find: 'custom.book', sort_field: 'title_text' }),
    },
    elements: {
      row: {
        type: 'VerticalListItem',
        properties: { container_layout: 'column', group_type: 'custom.book', fit_height: true },
        elements: { title },
      },
    },
  };
  const books = view(
    'books',
    { view_type: 'vertical_list' },
    { elements: Object.values(in_order({ list })) },
  );
  const fields = { title_text: { display: 'title', value: 'text' } };
  const binding = { auto_binding: true, binding_fields: { 0: 'title_text' } };
  const everyone = { permissions: { view_all: true, search_for: true, ...binding } };
  await open_app(page, server, {
    views: [books],
    user_types: { book: { display: 'Book', fields, privacy_role: { everyone } } },
  });
  // Reads the inputs that are in the document at this moment, from top to bottom. Rows that are
  // not drawn are missing from the result.
  const titles = () =>
    page
      .locator('input')
      .evaluateAll((inputs) => inputs.map((input) => (input as HTMLInputElement).value));
  // The list fills after the view has opened, and a test that typed sooner could meet no row at
  // all.
  await expect.poll(titles).toContain('Around the World in Eighty Days');
  return titles;
}

test('what is typed in a row stays with it, wherever the list is scrolled', async ({
  page,
  server,
}) => {
  const titles = await open_titles(page, server);
  const first = page.locator('input').first();
  await first.focus();
  await page.keyboard.type('!');
  for (let turn = 0; turn < 6; turn++) {
    // The wheel acts on what lies under the mouse, so the mouse is put over the list first. Six
    // turns of 500 pixels make 3000, the height of 25 fields of 120.
    await page.mouse.move(200, 400);
    await page.mouse.wheel(0, 500);
    await page.waitForTimeout(150);
  }
  await expect.poll(titles).toContain('Walden');
  // Just one title may have the mark. If a field were used again for another book and kept its
  // words, a second title would appear here.
  await expect
    .poll(() =>
      read(page, `titles(db.find('custom.book', [])).filter((title) => title.includes('!'))`),
    )
    .toEqual(['A Room with a View!']);
});

test('what is typed in a row goes to its thing, also when the row moves meanwhile', async ({
  page,
  server,
}) => {
  const titles = await open_titles(page, server);
  await page.locator('input').nth(1).focus();
  await page.keyboard.type('!');
  const changes = { title_text: 'A Book of Somebody Else' };
  // This title sorts before the other two, so the row being typed in moves from the second place
  // to the third.
  server.write([{ id: '1700000000020x000000000000000099', type: 'custom.book', changes }]);
  await expect
    .poll(async () => (await titles()).slice(0, 3))
    .toEqual([changes.title_text, 'A Room with a View', 'Around the World in Eighty Days!']);
  // Its reader types on, and saves it with the last letter.
  await page.keyboard.type('!');
  // The field is found by its focus and not by its place, which has changed. Both marks reach one
  // title only if the focus has moved along with the book.
  await page.locator('input:focus').blur();
  await expect
    .poll(() => read(page, `titles(db.find('custom.book', [])).filter((one) => one.includes('!'))`))
    .toEqual(['Around the World in Eighty Days!!']);
});

test('who writes the next name while the last is being saved keeps it', async ({
  page,
  server,
}) => {
  const name = told_by('name', 'get_data');
  const elements = in_order({
    name: { type: 'Input', properties: { placeholder: 'Name', mandatory: true, ...height(48) } },
    add: { type: 'Button', properties: { text: 'Add', ...height(48) } },
    added: {
      type: 'Text',
      properties: { text: text('Last: ', told_by('guests', 'custom.last_')) },
    },
  });
  const states = { last_: { display: 'last', value: 'text' } };
  // The name is copied to a state before the pause, so the label shows it at once, while the
  // inputs are reset only 800 milliseconds later.
  const guests = view(
    'guests',
    {},
    {
      elements: Object.values(elements),
      workflows: [
        on_tap(
          'add',
          set_states('guests', { last_: name }),
          ['PauseWFClient', { length: 800 }],
          ['ResetInputs'],
        ),
      ],
      custom_states: states,
    },
  );
  await open_app(page, server, { views: [guests] });
  const field = page.getByPlaceholder('Name');
  await field.fill('Ida');
  await page.getByText('Add', { exact: true }).click();
  await expect(page.getByText('Last: Ida')).toBeVisible();
  // The label has changed, so the workflow is in its pause, and this name is written before the
  // reset runs.
  await field.fill('Jonas');
  // 1200 milliseconds outlast the pause of 800, so the reset has had its turn when the field is
  // looked at.
  await page.waitForTimeout(1200);
  await expect(field).toHaveValue('Jonas');
  await page.getByText('Add', { exact: true }).click();
  await expect(page.getByText('Last: Jonas')).toBeVisible();
  // Nothing was typed during this second pause, so the reset does empty the field.
  await expect(field).toHaveValue('');
});
