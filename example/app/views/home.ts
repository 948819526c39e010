import { colour } from '../look.ts';
import {
  button,
  column,
  cover,
  height,
  its,
  option,
  row,
  same_book,
  view,
  width,
  words,
} from '../parts.ts';
import { by_id, on_tap, open_view, type Stored, text, value } from '../stored_forms.ts';

const books = (properties: Stored, ...messages: Stored[]) =>
  value('Search', { type_to_find: 'custom.book', ...properties }, ...messages);

const newest = { sort_field: 'Created Date', descending: true };
const being_read = {
  ...newest,
  constraints: {
    0: {
      key: 'state_option_state',
      constraint_type: 'equals',
      value: option('state', 'reading'),
    },
  },
};

const shows = (which: Stored, item: number) => ({
  group_type: 'custom.book',
  data_source: books(which, { name: 'specific_item', args: item }),
});

const genre_dot = (id: string) => ({
  [id]: {
    type: 'Group',
    properties: {
      container_layout: 'column',
      background_style: 'bgcolor',
      bgcolor: its('genre_option_genre', { name: 'cloth_text' }),
      border_roundness: 6,
      ...width(12),
      ...height(12),
      vert_alignment: 'center',
    },
  },
});

const book_row = (item: number) => {
  const id = `newest_${item}`;
  return row(
    16,
    {
      [`${id}_cover`]: cover(`${id}_cover`, 56),
      [`${id}_words`]: column(
        4,
        {
          [`${id}_title`]: words('row', its('title_text')),
          [`${id}_author`]: words('second', its('author_text')),
          [`${id}_about`]: row(
            8,
            {
              ...genre_dot(`${id}_dot`),
              [`${id}_genre`]: words(
                'second',
                text(
                  its('genre_option_genre', { name: 'display' }),
                  ', from ',
                  its('Created By', { name: 'name_text' }),
                ),
              ),
            },
            same_book,
          ),
        },
        { ...same_book, vert_alignment: 'center' },
      ),
    },
    shows(newest, item),
  );
};

const shown_by = (group_id: string) =>
  value('GetElement', { element_id: group_id }, { name: 'get_group_data' });

const opens_book = (group_id: string) =>
  on_tap(
    group_id,
    open_view('book', {
      param_values: { 0: { param_id: 'book', param_value: shown_by(group_id) } },
    }),
  );

const items = (count: number) => Array.from({ length: count }, (_, index) => index + 1);

/** What everybody reads, for whoever comes by. */
export const home = view({
  id: 'home',
  name: 'Home',
  elements: {
    home_top: column(4, {
      home_title: words('view', 'Everybody’s books'),
      home_greeting: {
        ...words('plain', text('Welcome back, ', value('CurrentUser', {}, { name: 'name_text' })), {
          font_color: colour('soft'),
        }),
        states: {
          0: {
            name: 'nobody is signed in',
            condition: value('CurrentUser', {}, { name: 'not_logged_in' }),
            properties: { text: 'Welcome! See what others read.' },
          },
        },
      },
    }),
    home_reading: words('heading', 'Being read'),
    home_covers: row(
      14,
      Object.fromEntries(
        items(3).map((item) => [
          `reading_${item}`,
          column(
            0,
            { [`reading_${item}_cover`]: cover(`reading_${item}_cover`, 100, true) },
            {
              ...shows(being_read, item),
              ...width(100),
            },
          ),
        ]),
      ),
    ),
    home_newest: row(0, {
      home_newest_heading: words('heading', 'Newest'),
      home_count: words('second', text(books({}, { name: 'count' }), ' books'), {
        font_alignment: 'right',
      }),
    }),
    ...Object.fromEntries(items(3).map((item) => [`newest_${item}`, book_row(item)])),
    home_add: button('main', 'Add a book', { icon: 'phosphor plus' }),
  },
  workflows: by_id(
    on_tap('home_add', open_view('add_book')),
    ...items(3).flatMap((item) => [`reading_${item}`, `newest_${item}`].map(opens_book)),
  ),
});
