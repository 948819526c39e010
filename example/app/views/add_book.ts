import {
  bar,
  button,
  column,
  drawn_cover,
  field,
  genre_choices,
  height,
  in_address,
  labelled,
  only_when,
  option,
  row,
  view,
  width,
  words,
} from '../parts.ts';
import { by_id, on_tap, type Stored, value } from '../stored_forms.ts';

const typed = (element_id: string, ...more: Stored[]) =>
  value('GetElement', { element_id }, { name: 'get_data' }, ...more);
const genre = (...more: string[]) =>
  value(
    'GetElement',
    { element_id: 'book_genre' },
    ...['selected_choices', ...more].map((name) => ({ name })),
  );
const or = (words: string) => ({ name: 'defaulting_to', args: words });

const was_read = typed('book_was_read');

/** Takes what the reader knows of a new book for his list. */
export const add_book = view({
  id: 'add_book',
  name: 'Add a book',
  elements: {
    add_bar: bar('add_cancel', 'Cancel', 'Add a book'),
    add_top: row(16, {
      add_cover: {
        type: 'Image',
        properties: {
          src: drawn_cover(
            genre('display'),
            typed('book_title', or('Your book'), in_address),
            typed('book_author', or(' '), in_address),
          ),
          alt_tag: 'Cover of the new book',
          stretch_or_rescale: 'zoom',
          ...width(88),
          ...height(132),
          border_roundness: 3,
        },
      },
      add_hint: words('second', 'The cover is drawn from title, author and genre.', {
        vert_alignment: 'center',
      }),
    }),
    add_title: labelled(
      'book_title',
      'Title',
      field('Input', 'What is it called?', { mandatory: true }),
    ),
    add_author: labelled('book_author', 'Author', field('Input', 'Who wrote it?')),
    add_pages: labelled(
      'book_pages',
      'Pages',
      field('Input', '', {
        ...{ content_format: 'int_number', content: 100 },
        ...{ have_a_numerical_range: true, min_range_value: 1 },
        ...width(120),
      }),
    ),
    add_genre: labelled('book_genre', 'Genre', {
      ...genre_choices('book_genre'),
    }),
    add_reading: column(8, {
      book_was_read: {
        type: 'Checkbox',
        style: 'Checkbox_box_',
        properties: { label: 'I’ve finished it', fit_height: true, min_height_css: '44px' },
      },
      book_finished_on: only_when(
        was_read,
        field('DateInput', 'On which day?', { date_format: 'us_short' }),
      ),
    }),
    book_save: button('main', 'Add to my list'),
  },
  workflows: by_id(
    on_tap('add_cancel', ['GoPrevious']),
    on_tap(
      'book_save',
      [
        'NewThing',
        {
          thing_type: 'custom.book',
          initial_values: {
            0: { key: 'title_text', value: typed('book_title') },
            1: { key: 'author_text', value: typed('book_author') },
            2: { key: 'pages_number', value: typed('book_pages') },
            3: { key: 'genre_option_genre', value: genre() },
            4: { key: 'finished_on_date', value: typed('book_finished_on') },
          },
        },
      ],
      [
        'ChangeThing',
        {
          condition: was_read,
          to_change: value('PreviousStep', { action_id: 'book_save_action_1' }),
          changes: { 0: { key: 'state_option_state', value: option('state', 'was_read') } },
        },
      ],
      ['GoPrevious'],
    ),
  ),
});
