import { colour } from '../look.ts';
import {
  column,
  cover,
  field,
  height,
  its,
  list_view,
  of_cell,
  option,
  row,
  same_book,
  sides,
  view,
  width,
  words,
} from '../parts.ts';
import { by_id, on_tap, open_view, type Stored, text, value } from '../stored_forms.ts';

const books = (properties: Stored, ...messages: Stored[]) =>
  value('Search', { type_to_find: 'custom.book', ...properties }, ...messages);

const wanted_title = value('GetElement', { element_id: 'home_find' }, { name: 'get_data' });

const newest = {
  sort_field: 'Created Date',
  descending: true,
  ignore_empty_constraints: true,
  constraints: {
    0: { key: 'title_text', constraint_type: 'text contains', value: wanted_title },
  },
};

const being_read = {
  sort_field: 'Created Date',
  descending: true,
  constraints: {
    0: { key: 'state_option_state', constraint_type: 'equals', value: option('state', 'reading') },
  },
};

const top = column(
  16,
  {
    home_names: column(4, {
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
    home_find: field('Input', 'Find a title'),
    home_reading: words('heading', 'Being read'),
  },
  { ...sides, padding_bottom: 12 },
);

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

const genre_dot = {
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
};

const from_whom = text(
  its('genre_option_genre', { name: 'display' }),
  ', from ',
  its('Created By', { name: 'name_text' }),
);

const book_row = {
  type: 'VerticalListItem',
  properties: {
    container_layout: 'row',
    group_type: 'custom.book',
    fit_height: true,
    use_gap: true,
    column_gap: 16,
    padding_top: 8,
    padding_bottom: 8,
    ...sides,
  },
  elements: {
    row_cover: cover('row_cover', 56),
    row_words: column(
      4,
      {
        row_title: words('row', its('title_text')),
        row_author: words('second', its('author_text')),
        row_about: row(8, { row_dot: genre_dot, row_genre: words('second', from_whom) }, same_book),
      },
      { ...same_book, vert_alignment: 'center' },
    ),
  },
};

const opens = (id: string, cell: Parameters<typeof of_cell>[0]) =>
  on_tap(
    id,
    open_view('book', { param_values: { 0: { param_id: 'book', param_value: of_cell(cell) } } }),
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
        data_source: books(newest),
        padding_top: 16,
        padding_bottom: 20,
      },
      elements: {
        home_top: top,
        home_covers: covers,
        home_newest: row(
          0,
          {
            home_newest_heading: words('heading', 'Newest'),
            home_count: words('second', text(books(newest, { name: 'count' }), ' books'), {
              font_alignment: 'right',
            }),
          },
          sides,
        ),
        home_book: book_row,
      },
    },
  },
  workflows: by_id(
    opens('home_book', 'VerticalListItem'),
    opens('cover_item', 'HorizontalListItem'),
  ),
});
