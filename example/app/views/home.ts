import { colour } from '../look.ts';
import {
  button,
  column,
  cover,
  dot,
  field,
  genre_choices,
  height,
  its,
  list_view,
  of_cell,
  one_or_more,
  only_when,
  option,
  order_choices,
  row,
  same_book,
  sides,
  title_in_row,
  view,
  width,
  words,
} from '../parts.ts';
import { by_id, on_tap, open_view, type Stored, text, value } from '../stored_forms.ts';

const books = (properties: Stored, ...messages: Stored[]) =>
  value('Search', { type_to_find: 'custom.book', ...properties }, ...messages);

const wanted_title = value('GetElement', { element_id: 'home_find' }, { name: 'get_data' });

const chosen = (list_id: string, ...more: string[]) =>
  value(
    'GetElement',
    { element_id: list_id },
    ...['selected_choices', ...more].map((name) => ({ name })),
  );

/** In the order, of the genre and with the words of the title that were asked for. */
const found = {
  sort_field: '_dynamic_sort_field',
  dynamic_sort_field: chosen('home_order', 'field_text'),
  descending: chosen('home_order', 'descending_boolean'),
  ignore_empty_constraints: true,
  constraints: {
    0: { key: 'title_text', constraint_type: 'text contains', value: wanted_title },
    1: { key: 'genre_option_genre', constraint_type: 'equals', value: chosen('home_genre') },
  },
};

const counted = text(
  books(found, { name: 'count' }),
  books(found, { name: 'count' }, ...one_or_more(' book', ' books')),
);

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
    home_search: row(8, {
      home_find: field('Input', 'Find a title'),
      home_choose: button('quiet', 'Order', {
        icon: 'phosphor sliders-horizontal',
        border_roundness: 14,
        ...width(112),
      }),
    }),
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
        row_title: title_in_row,
        row_author: words('second', its('author_text')),
        row_about: row(
          8,
          {
            row_dot: dot(its('genre_option_genre', { name: 'cloth_text' })),
            row_genre: words('second', from_whom),
          },
          same_book,
        ),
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

const sheet = {
  type: 'Sheet',
  properties: {
    container_layout: 'column',
    default_snap_layout: 'fit_content',
    backdrop_color: 'rgba(51,25,43,0.4)',
    background_style: 'bgcolor',
    bgcolor: colour('surface'),
    four_border_style: true,
    border_roundness_top: 28,
    border_roundness_right: 28,
    use_gap: true,
    row_gap: 12,
    padding_top: 8,
    padding_bottom: 20,
    ...sides,
  },
  elements: {
    sheet_order: words('heading', 'Order'),
    home_order: order_choices('order'),
    sheet_genre: words('heading', 'Genre'),
    home_genre: genre_choices('genre'),
    sheet_show: button('main', text('Show ', counted)),
  },
};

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
            home_newest_heading: words('heading', chosen('home_order', 'display')),
            home_count: words('second', counted, {
              font_alignment: 'right',
            }),
          },
          sides,
        ),
        home_book: book_row,
        home_nothing: only_when(
          books(found, { name: 'count' }, { name: 'equals', args: 0 }),
          words('plain', 'No book is like that. Try a whole word of its title.', {
            font_alignment: 'center',
            font_color: colour('soft'),
            margin_top: 40,
            margin_left: 40,
            margin_right: 40,
          }),
        ),
      },
    },
    home_sheet: sheet,
  },
  workflows: by_id(
    on_tap('home_choose', ['ShowElement', { element_id: 'home_sheet' }]),
    on_tap('sheet_show', ['HideElement', { element_id: 'home_sheet' }]),
    opens('home_book', 'VerticalListItem'),
    opens('cover_item', 'HorizontalListItem'),
  ),
});
