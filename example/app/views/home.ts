/*
 * Shows the books of all readers as a list that can be searched, with a row of covers of those
 * being read above it. The list, its count and the text for an empty result all use the one search
 * in found, so they agree. That search reads the title field on this view and the order and genre
 * held by home_sheet; changing any of these changes all three. The sheet is placed here too and is
 * given the same count for its own use.
 */
import { colour } from '../look.ts';
import {
  button,
  column,
  field,
  height,
  icon,
  is_known,
  its,
  one_or_more,
  only_when,
  row,
  sides,
  width,
  words,
  yes_or_no,
} from '../parts/basics.ts';
import { book_row, cover, in_state, opens_book } from '../parts/books.ts';
import { option } from '../parts/choices.ts';
import { list_view, placed, view } from '../parts/frames.ts';
import { by_id, type Message, on_tap, type Stored, text, told_by, value } from '../stored_forms.ts';
import { field_frame } from '../styles.ts';

/**
 * Every search for books on this view goes through here. Without messages it gives the list
 * itself; with them, something about the list, such as its count.
 */
const books = (properties: Stored, ...messages: Message[]) =>
  value('Search', { type_to_find: 'custom.book', ...properties }, ...messages);

/**
 * What stands in the search field at the moment. While it is empty, ignore_empty_constraints drops
 * the test of the title, so all titles are found.
 */
const wanted_title = (...more: Message[]) => told_by('home_find', 'get_data', ...more);
/**
 * With nothing typed, the title can't be the reason for an empty list, so the text doesn't speak
 * of it. Otherwise it hints at whole words.
 */
const why_nothing = wanted_title(
  'is_empty',
  yes_or_no('Nobody has such a book yet.', 'No book is like that. Try a whole word of its title.'),
);

/** In the sheet. */
const chosen = (state: 'order_' | 'genre_', ...fields: Message[]) =>
  told_by('home_sheet', `custom.${state}`, ...fields);

/** In the order, of the genre and with the words of the title that were asked for. */
const found = {
  sort_field: '_dynamic_sort_field',
  dynamic_sort_field: chosen('order_', 'field_text'),
  descending: chosen('order_', 'descending_boolean'),
  ignore_empty_constraints: true,
  constraints: {
    0: { key: 'title_text', constraint_type: 'text contains', value: wanted_title() },
    1: { key: 'genre_option_genre', constraint_type: 'equals', value: chosen('genre_') },
  },
};

/**
 * The number, then the word that goes with it, as in '12 books'. The space is part of the word, as
 * text puts none between its parts. home_count shows it only once the first book of the search is
 * known, and 'Loading…' until then.
 */
const counted = text(
  books(found, 'count'),
  books(found, 'count', ...one_or_more(' book', ' books')),
);

/** The order, and the genre if only one is shown. */
const shown_books = text(
  chosen('order_', 'display'),
  chosen('genre_', 'is_not_empty', yes_or_no(text(' · ', chosen('genre_', 'display')), '')),
);

/**
 * The newest come first. Neither the search field nor the sheet takes part, so the covers stay the
 * same while somebody searches the list below.
 */
const being_read = {
  sort_field: 'Created Date',
  descending: true,
  constraints: { 0: in_state(option('state', 'reading')) },
};

/** Around a field without an edge of its own, so that an icon stands in it, too. */
const like_a_field = { ...field_frame, padding_left: 12 };

/**
 * Without messages this is the name itself; with 'is_not_empty' it tests whether there is one.
 */
const name = (...more: Message[]) => value('CurrentUser', {}, 'name_text', ...more);
/**
 * For a reader called Ada this is 'Welcome back, Ada'. Without a name the comma goes as well. For
 * those who aren't signed in, home_greeting replaces the whole text.
 */
const greeting = text('Welcome back', name('is_not_empty', yes_or_no(text(', ', name()), '')));

/**
 * Stands inside home_list as its first element. The search field gives up its own border and
 * background, because the row around it draws the frame for icon and field together.
 */
const top = column(
  16,
  {
    home_names: column(4, {
      home_title: words('view', 'Everybody’s books'),
      home_greeting: {
        ...words('plain', greeting, { font_color: colour('soft') }),
        states: {
          0: {
            name: 'nobody is signed in',
            condition: value('CurrentUser', {}, 'not_logged_in'),
            properties: { text: 'Welcome! See what others read.' },
          },
        },
      },
    }),
    home_search: row(8, {
      home_find_place: row(
        0,
        {
          home_glass: icon('phosphor magnifying-glass', colour('soft')),
          home_find: field('Input', 'Find a title', {
            border_style: 'none',
            background_style: 'none',
            padding_left: 8,
          }),
        },
        like_a_field,
      ),
      home_choose: button('quiet', 'Order', {
        icon: 'phosphor sliders-horizontal',
        border_roundness: 14,
        ...width(124),
      }),
    }),
    home_reading: words('heading', 'Being read'),
  },
  { ...sides, padding_bottom: 12 },
);

/**
 * Each item is as wide as the cover in it, 100, so both numbers change together. The workflow that
 * opens a book names cover_item, so that key has to stay the same in both places.
 */
const covers = {
  type: 'HorizontalList',
  properties: {
    group_type: 'custom.book',
    data_source: books(being_read),
    background_style: 'none',
    ...height(170),
    ...sides,
    use_item_gap: true,
    item_row_gap: 14,
  },
  elements: {
    cover_item: {
      type: 'HorizontalListItem',
      properties: { container_layout: 'column', group_type: 'custom.book', ...width(100) },
      elements: { reading_cover: cover('reading_cover', 100, true) },
    },
  },
};

/** A reader may not have said yet how others shall call him. */
const from_whom = text(
  its('genre_option_genre', 'display'),
  its(
    'Created By',
    'name_text',
    'is_not_empty',
    yes_or_no(text(', from ', its('Created By', 'name_text')), ''),
  ),
);

/** What everybody reads, for whoever comes by. */
export const home = view({
  id: 'home',
  name: 'Home',
  properties: list_view('vertical_list'),
  elements: {
    home_list: {
      type: 'VerticalList',
      properties: {
        group_type: 'custom.book',
        data_source: books(found),
        padding_top: 16,
        padding_bottom: 20,
      },
      elements: {
        home_top: top,
        home_covers: covers,
        home_newest: row(
          0,
          {
            home_newest_heading: words('heading', shown_books),
            home_count: {
              ...words('second', 'Loading…', { font_alignment: 'right' }),
              states: {
                0: {
                  name: 'it is known',
                  condition: is_known(books(found, 'first_element')),
                  properties: { text: counted },
                },
              },
            },
          },
          sides,
        ),
        home_book: book_row('home_card', {
          note: from_whom,
          icon: 'phosphor fill circle',
          icon_colour: its('genre_option_genre', 'cloth_text'),
        }),
        home_nothing: only_when(
          books(found, 'count', { name: 'equals', args: 0 }),
          words('plain', why_nothing, {
            font_alignment: 'center',
            font_color: colour('soft'),
            margin_top: 40,
            margin_left: 40,
            margin_right: 40,
          }),
        ),
      },
    },
    home_sheet: placed('order_sheet', { found: counted }),
  },
  workflows: by_id(
    on_tap('home_choose', ['ShowElement', { element_id: 'home_sheet' }]),
    opens_book('home_book', 'VerticalListItem'),
    opens_book('cover_item', 'HorizontalListItem'),
  ),
});
