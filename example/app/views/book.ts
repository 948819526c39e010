import { colour } from '../look.ts';
import {
  bar,
  button,
  column,
  cover,
  field,
  finish,
  height,
  its,
  only_when,
  row,
  same_book,
  saved_in,
  view,
  width,
  words,
} from '../parts.ts';
import { by_id, on_tap, text, value } from '../stored_forms.ts';

/** The book that the view was opened with. */
const shown = (...fields: string[]) =>
  value(
    'GetElement',
    { element_id: 'book' },
    ...['param_book', ...fields].map((name) => ({ name })),
  );

const pages_left = its('pages_number', { name: 'minus', args: its('page_number') });

const me = value('CurrentUser');
const is_mine = its('Created By', { name: 'equals', args: me });
const is_others = its('Created By', { name: 'not_equals', args: me });

const card = {
  ...same_book,
  background_style: 'bgcolor',
  bgcolor: colour('surface'),
  border_roundness: 20,
  padding_top: 16,
  padding_right: 16,
  padding_bottom: 16,
  padding_left: 16,
};

/** Its reader says how far he is, and what he thinks. All of it saves itself. */
const my_card = column(
  16,
  {
    book_progress: row(
      8,
      {
        book_on: words('plain', 'On page', { fit_width: true, vert_alignment: 'center' }),
        book_page: field('Input', '0', {
          content_format: 'int_number',
          have_a_numerical_range: true,
          min_range_value: 0,
          max_range_value: its('pages_number'),
          ...saved_in('page_number'),
          ...width(88),
        }),
        book_left: words('left', text(pages_left, ' left'), {
          font_alignment: 'right',
          vert_alignment: 'center',
        }),
      },
      same_book,
    ),
    book_notes: field('MultiLineInput', 'Notes', { ...saved_in('notes_text'), ...height(112) }),
    book_finish: button('quiet', 'I’ve finished it', { icon: 'phosphor check' }),
  },
  card,
);

/** Others are told whose book it is. */
const notice = column(
  4,
  {
    notice_whose: words(
      'plain',
      text('From the list of ', its('Created By', { name: 'name_text' })),
      { font_alignment: 'center' },
    ),
    notice_pages: words('second', text(its('pages_number'), ' pages'), {
      font_alignment: 'center',
    }),
  },
  card,
);

/** One book, and how far its reader is. */
export const book = view({
  id: 'book',
  name: 'Book',
  properties: {
    backdrop_background_gradient_from: shown('genre_option_genre', 'tint_text'),
    parameters: {
      0: {
        param_id: 'book',
        param_name: 'Book',
        editor_type: 'DynamicValue',
        ktype_id: 'custom.book',
      },
    },
  },
  elements: {
    book_bar: bar('book_leave', 'Back', '', 'phosphor caret-left'),
    book_shown: column(
      16,
      {
        book_cover: cover('book_cover', 168, true, { horiz_alignment: 'center' }),
        book_names: column(
          4,
          {
            book_name: words('book', its('title_text'), { font_alignment: 'center' }),
            book_author: words('plain', its('author_text'), {
              font_alignment: 'center',
              font_color: colour('soft'),
            }),
          },
          same_book,
        ),
        book_card: only_when(is_mine, my_card),
        book_notice: only_when(is_others, notice),
      },
      { group_type: 'custom.book', data_source: shown() },
    ),
  },
  workflows: by_id(
    on_tap('book_leave', ['GoPrevious']),
    on_tap('book_finish', finish(shown(), shown('pages_number'))),
  ),
});
