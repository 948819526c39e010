import { by_id, text, value } from '../stored_forms.ts';

const read = (element_id: string, ...messages: string[]) =>
  value('GetElement', { element_id }, ...messages.map((name) => ({ name })));

const title = read('book_title', 'get_data');
const no_title = read('book_title', 'get_data', 'is_empty');
const genre = read('add_book', 'param_genre');

/** Takes the title of a new book of the genre that the view is opened with. */
export const add_book = {
  id: 'add_book',
  name: 'Add a book',
  type: 'Page',
  is_mobile_view: true,
  properties: {
    title: 'Add a book',
    container_layout: 'column',
    element_version: 5,
    responsive_version: 1,
    use_gap: true,
    row_gap: 16,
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
  elements: by_id(
    {
      id: 'book_form',
      type: 'Group',
      default_name: 'Group A',
      properties: { container_layout: 'column', order: 1, use_gap: true, row_gap: 8 },
      elements: by_id(
        {
          id: 'book_title',
          type: 'Input',
          default_name: 'Input A',
          properties: { placeholder: 'Title', mandatory: true, order: 1 },
        },
        {
          id: 'book_summary',
          type: 'Text',
          default_name: 'Text A',
          properties: { text: text(title, ' (', genre, ')'), order: 2, fit_height: true },
          states: { 0: { name: 'no title yet', condition: no_title, properties: { text: '' } } },
        },
      ),
    },
    {
      id: 'book_save',
      type: 'Button',
      default_name: 'Button A',
      style: 'Button_main_',
      properties: { text: 'Save', order: 2, min_height_css: '48px' },
    },
  ),
  workflows: by_id({
    id: 'book_save_pressed',
    type: 'ButtonClicked',
    properties: { element_id: 'book_save' },
    actions: {
      0: {
        id: 'book_create',
        type: 'NewThing',
        properties: {
          thing_type: 'custom.book',
          initial_values: {
            0: { key: 'title_text', value: title },
            1: { key: 'genre_option_genre', value: genre },
          },
        },
      },
      1: { id: 'book_back', type: 'GoPrevious', properties: {} },
    },
  }),
};
