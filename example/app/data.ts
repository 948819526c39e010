import { value } from './stored_forms.ts';

const everyone = { view_all: true, search_for: true, view_attachments: true };

/** Of a thing that somebody made. */
export const is_creator = value(
  'InjectedValue',
  {},
  { name: 'Created By' },
  { name: 'equals', args: value('CurrentUser') },
);
/** Of a user. */
export const is_oneself = value(
  'InjectedValue',
  {},
  { name: 'equals', args: value('CurrentUser') },
);

export const user_types = {
  user: {
    display: 'User',
    fields: {
      name_text: { display: 'name', value: 'text' },
      favourite_option_genre: { display: 'favourite genre', value: 'option.genre' },
    },
    privacy_role: {
      everyone: { permissions: { ...everyone, view_all: false, view_fields: { 0: 'name_text' } } },
      oneself: { display: 'Oneself', condition: is_oneself, permissions: everyone },
    },
  },
  book: {
    display: 'Book',
    fields: {
      title_text: { display: 'title', value: 'text' },
      pages_number: { display: 'pages', value: 'number', default_val: 100 },
      finished_boolean: { display: 'finished', value: 'boolean', default_val: false },
      finished_on_date: { display: 'finished on', value: 'date' },
      cover_image: { display: 'cover', value: 'image' },
      genre_option_genre: { display: 'genre', value: 'option.genre', default_val: 'novel' },
      tags_list_text: { display: 'tags', value: 'list.text' },
      sequel_custom_book: { display: 'sequel', value: 'custom.book' },
      shelf_text: { display: 'shelf', value: 'text', deleted: true },
    },
    privacy_role: {
      everyone: { permissions: everyone },
      owner: {
        display: 'Owner',
        condition: is_creator,
        permissions: { ...everyone, auto_binding: true, binding_fields: { 0: 'finished_boolean' } },
      },
    },
  },
};

export const option_sets = {
  genre: {
    display: 'Genre',
    attributes: {
      colour_text: { display: 'colour', value: 'text' },
      examples_list_text: { display: 'examples', value: 'list.text' },
    },
    values: {
      novel: {
        display: 'Novel',
        sort_factor: 1,
        db_value: 'novel',
        colour_text: '#3B6E8F',
        examples_list_text: { 0: 'Emma', 1: 'Middlemarch' },
      },
      poetry: { display: 'Poetry', sort_factor: 3, db_value: 'poetry', colour_text: '#8F3B6E' },
      essay: { display: 'Essay', sort_factor: 2, db_value: 'essay', colour_text: '#6E8F3B' },
      map: { display: 'Map', sort_factor: 4, db_value: 'map', deleted: true },
    },
  },
};
