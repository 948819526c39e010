import { button, column, field, option, view, words } from '../parts.ts';
import { by_id, on_tap, text, value } from '../stored_forms.ts';

const read = (element_id: string, ...messages: string[]) =>
  value('GetElement', { element_id }, ...messages.map((name) => ({ name })));

const title = read('book_title', 'get_data');
const no_title = read('book_title', 'get_data', 'is_empty');
const was_read = read('book_was_read', 'get_data');
const genre = read('add_book', 'param_genre');

/** Takes the title of a new book of the genre that the view is opened with. */
export const add_book = view({
  id: 'add_book',
  name: 'Add a book',
  properties: {
    parameters: {
      0: {
        param_id: 'genre',
        param_name: 'Genre',
        editor_type: 'DynamicValue',
        ktype_id: 'option.genre',
        optional: true,
      },
    },
  },
  elements: {
    add_bar: {
      type: 'AppBar',
      properties: { title: 'Add a book', background_style: 'none', show_bottom_border: false },
    },
    book_form: column(8, {
      book_title: field('Input', 'Title', { mandatory: true }),
      book_summary: {
        ...words('second', text(title, ' (', genre, ')')),
        states: { 0: { name: 'no title yet', condition: no_title, properties: { text: '' } } },
      },
      book_was_read: {
        type: 'Checkbox',
        style: 'Checkbox_box_',
        properties: { label: 'I’ve finished it', fit_height: true, min_height_css: '44px' },
      },
      book_finished_on: {
        ...field('DateInput', 'On which day?', { date_format: 'us_short', is_visible: false }),
        states: {
          0: { name: 'it was read', condition: was_read, properties: { is_visible: true } },
        },
      },
    }),
    book_save: button('main', 'Save'),
  },
  workflows: by_id(
    on_tap(
      'book_save',
      [
        'NewThing',
        {
          thing_type: 'custom.book',
          initial_values: {
            0: { key: 'title_text', value: title },
            1: { key: 'genre_option_genre', value: genre },
            2: { key: 'finished_on_date', value: read('book_finished_on', 'get_data') },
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
