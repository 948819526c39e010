/*
 * Builds the index page as one nested object of elements, states and workflows. The number place_
 * on home_page ties the parts together: it starts at 1 and picks which book of a newest-first
 * search the first card shows. The Newer and Older buttons move it by one, and a tap on a shelf
 * cover sets it to the index of that cell. Popups and the reader's own popup come from two sibling
 * modules, each with elements and workflows that must be merged in together, because the workflows
 * find their elements by id.
 */
import { colour } from '../look.ts';
import {
  button,
  column,
  height,
  its,
  one_or_more,
  only_when,
  row,
  words,
} from '../parts/basics.ts';
import { cover, in_state, same_book } from '../parts/books.ts';
import { option } from '../parts/choices.ts';
import { floating, page } from '../parts/frames.ts';
import { shown_rating } from '../plugins/stars.ts';
import {
  by_id,
  type Elements,
  type Message,
  on_tap,
  type Stored,
  set_states,
  text,
  told_by,
  value,
} from '../stored_forms.ts';
import { opens_book, popup_workflows, popups } from './popups.ts';
import { you_popup, you_states, you_workflows } from './you.ts';

/**
 * The messages follow the search, so the same search can give the list itself, its 'count' or one
 * 'specific_item'. Without a state, spreading undefined adds no constraints and the search covers
 * all books. The shelf and the first card must keep the same sort and constraints: the cell index
 * taken from the one is used as a position in the other.
 */
const books = (state: 'reading' | 'was_read' | undefined, ...messages: Message[]) =>
  value(
    'Search',
    {
      type_to_find: 'custom.book',
      sort_field: 'Created Date',
      descending: true,
      ...(state && {
        constraints: {
          0: in_state(option('state', state)),
        },
      }),
    },
    ...messages,
  );

/** Which of the books is shown: 1 is the newest. */
const place = (...messages: Message[]) => told_by('home_page', 'custom.place_', ...messages);
/**
 * Reads the present place and stores it one higher or lower, without checking a limit itself. The
 * limits lie in shown_book, where each button shows only while there is a book on its side. With 5
 * books and place 5, 5 < 5 fails and hides Older, while Newer leads to 4; at place 1 Newer is
 * hidden.
 */
const turn_to = (button_id: string, direction: 'plus' | 'minus') =>
  on_tap(button_id, set_states('home_page', { place_: place({ name: direction, args: 1 }) }));
/**
 * The icon's side is passed in so that each caret points outwards, left of 'Newer' and right of
 * 'Older'.
 */
const leaf = (label: string, icon: string, icon_placement: 'left' | 'right') =>
  button('quiet', label, {
    icon,
    icon_placement,
    ...height(44),
    fit_width: true,
    min_width_css: '0px',
    padding_left: 14,
    padding_right: 14,
  });

/** One book after the other, from the newest on. */
const shown_book = row(
  16,
  {
    page_cover: cover('page_cover', 110, true),
    page_book: column(
      4,
      {
        page_newest_title: words('book', its('title_text')),
        page_newest_author: words('second', its('author_text')),
        page_newest_stars: shown_rating(its('rating_number')),
        page_leaf: row(
          8,
          {
            page_newer: only_when(
              place({ name: 'greater_than', args: 1 }),
              leaf('Newer', 'phosphor caret-left', 'left'),
            ),
            page_older: only_when(
              place({ name: 'less_than', args: books(undefined, 'count') }),
              leaf('Older', 'phosphor caret-right', 'right'),
            ),
          },
          { margin_top: 16 },
        ),
      },
      { ...same_book, min_width_css: '176px', vert_alignment: 'center' },
    ),
  },
  {
    group_type: 'custom.book',
    data_source: books(undefined, { name: 'specific_item', args: place() }),
  },
);

/** All of them. Somebody who presses one leafs to it. */
const shelf = {
  type: 'RepeatingGroup',
  properties: {
    group_type: 'custom.book',
    data_source: books(undefined),
    container_layout: 'column',
    fit_height: true,
    min_height_css: '0px',
    fixed_rows: false,
    fixed_columns: false,
    scroll_direction: 'flex_row',
    // Around each cover there is room for its shadow.
    cell_min_width_css: '126px',
    cell_min_height_css: '181px',
    row_cell_gap: 8,
    column_cell_gap: 4,
    container_vert_alignment: 'center',
    background_style: 'none',
    margin_left: -8,
    margin_right: -8,
  },
  elements: {
    page_shelf_cover: cover('page_shelf_cover', 110, true, { horiz_alignment: 'center' }),
  },
};

/**
 * Gives a condition rather than an answer: the page evaluates it, so the greeting and the sign-in
 * button follow the reader's state.
 */
const user_is = (name: 'logged_in' | 'not_logged_in') => value('CurrentUser', {}, { name });
/**
 * Used only inside the greeting's 'somebody is signed in' state, so a visitor keeps the plain
 * welcome, which needs no name.
 */
const name = value('CurrentUser', {}, 'name_text');

/** As wide as its neighbours; what finds no room beside them stands below. */
const card = (id: string, heading: string, elements: Elements, states: Stored = {}): Elements => ({
  [id]: {
    ...column(
      8,
      { [`${id}_heading`]: words('label', heading), ...elements },
      {
        min_width_css: '240px',
        padding_top: 20,
        padding_right: 20,
        padding_bottom: 20,
        padding_left: 20,
        background_style: 'bgcolor',
        bgcolor: colour('surface'),
        border_roundness: 20,
      },
    ),
    states,
  },
});

/**
 * The labelled tuple makes callers pass exactly one comparison and one number. At a width of
 * exactly 600, neither 'greater_than' 600 nor 'less_than' 600 holds, so the first card keeps its
 * 240px minimum and the phone hint stays hidden.
 */
const page_width = (...comparison: [name: string, args: number]) =>
  value('PageData', { name: 'Current Page Width' }, { name: comparison[0], args: comparison[1] });

/**
 * Given to the first card alone, where it raises the minimum width from 240px to 400px. That card
 * has the most to hold: a cover of 110, a gap of 16 and words of at least 176 make 302, or 342
 * with the padding of 20 on both sides.
 */
const with_room = {
  0: {
    name: 'there is room',
    condition: page_width('greater_than', 600),
    properties: { min_width_css: '400px' },
  },
};

/**
 * Counts twice: the first search gives the number, the second turns the same count into the word
 * after it. So 1 becomes '1 book', while 0 and 3 become '0 books' and '3 books'. The space between
 * them is part of the two words.
 */
const count = (state: 'reading' | 'was_read') =>
  text(books(state, 'count'), books(state, 'count', ...one_or_more(' book', ' books')));

const beside_others = {
  ...height(44),
  fit_width: true,
  min_width_css: '0px',
  padding_left: 20,
  padding_right: 20,
};

/** What the web shows to whoever comes by. */
export const home = page({
  id: 'home_page',
  name: 'index',
  custom_states: {
    place_: { display: 'place', value: 'number', default_val: 1 },
    ...you_states,
  },
  workflows: {
    ...by_id(
      turn_to('page_newer', 'minus'),
      turn_to('page_older', 'plus'),
      on_tap('page_shelf', set_states('home_page', { place_: value('CurrentCellsIndex') })),
      on_tap('page_sign_in', ['OAuthLogin', { oauth_provider: 'apiconnector2-readers' }]),
      opens_book('page_cover', told_by('page_shown', 'get_group_data')),
      opens_book('page_newest_title', told_by('page_shown', 'get_group_data')),
    ),
    ...popup_workflows,
    ...you_workflows,
  },
  elements: {
    page_names: column(4, {
      page_title: words('view', 'Everybody’s books'),
      page_greeting: {
        ...words('plain', 'Welcome! See what others read.', { font_color: colour('soft') }),
        states: {
          0: {
            name: 'somebody is signed in',
            condition: user_is('logged_in'),
            properties: { text: text('Welcome back, ', name) },
          },
        },
      },
    }),
    page_account: row(12, {
      page_you: button('quiet', 'You', beside_others),
      page_sign_in: only_when(
        user_is('not_logged_in'),
        button('quiet', 'Sign in with a catalogue account', beside_others),
      ),
    }),
    page_cards: row(16, {
      ...card('page_newest', 'Newest first', { page_shown: shown_book }, with_room),
      ...card('page_reading', 'Being read', {
        page_reading_count: words('heading', count('reading')),
      }),
      ...card('page_finished', 'Finished', {
        page_finished_count: words('heading', count('was_read')),
      }),
    }),
    page_shelf: shelf,
    page_hint: only_when(
      page_width('less_than', 600),
      words('second', 'On a phone the reading list is an app of its own.'),
    ),
    page_floating: floating('right', {
      page_add: button('main', 'Add a book', { icon: 'phosphor plus', fit_width: true }),
    }),
    ...popups,
    page_you_popup: you_popup,
  },
});
