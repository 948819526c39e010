/*
 * Shows the dropdown with its two kinds of choices: books found by a search, and a fixed list that
 * also accepts an entry of one's own.
 */
import { value } from '../app/stored_forms.ts';
import { page } from './view.ts';

const size = { single_height: true, min_height_css: '48px', padding_left: 12, padding_right: 12 };

/**
 * The fixed choices are one text with a line break between entries, whereas the books come from a
 * data source searched by title.
 */
export const AutocompleteDropdown_page = page('AutocompleteDropdown', {
  book: {
    type: 'AutocompleteDropdown',
    properties: {
      ...size,
      placeholder: 'A book',
      field_to_search: 'title_text',
      data_source: value('Search', { type_to_find: 'custom.book', sort_field: 'title_text' }),
    },
  },
  drink: {
    type: 'AutocompleteDropdown',
    properties: {
      ...size,
      placeholder: 'A drink, or something else',
      allow_not_in_list: true,
      choices_style: 'static',
      choices: 'black tea\ngreen tea\ncoffee',
    },
  },
});
