/*
 * Sets out the app's data: the types of things with their fields and privacy roles, and the sets
 * of options that fields choose from. The parts refer to each other by name, so a field of
 * "option.genre" needs the set `genre`, and its default "novel" must be a key among the values
 * there. The conditions of roles are stored expressions that are built once here and evaluated
 * elsewhere. Which fields of a book are open to everyone stands in a list of its own, so a new
 * field stays out of that role until it is added there.
 */
import { value } from './stored_forms.ts';

/**
 * The start of each role's permissions. It is spread first, so that a role can take something
 * back: `everyone` sets `view_all` to false and names single fields, while `oneself` and `owner`
 * keep it true.
 */
const everyone = { view_all: true, search_for: true, view_attachments: true };

/** Of a thing that somebody made. */
export const is_creator = value('InjectedValue', {}, 'Created By', {
  name: 'equals',
  args: value('CurrentUser'),
});
/** Of a user. */
export const is_oneself = value(
  'InjectedValue',
  {},
  { name: 'equals', args: value('CurrentUser') },
);

/** What a reader notes of a book is his own business. */
const open_fields = Object.fromEntries(
  [
    'title_text',
    'author_text',
    'pages_number',
    'page_number',
    'state_option_state',
    'finished_on_date',
    'genre_option_genre',
    'cover_image',
    'tags_list_text',
    'sequel_custom_book',
    'rating_number',
  ].entries(),
);

/**
 * The lists in permissions are objects with numbers as keys: `open_fields` becomes { 0:
 * 'title_text', 1: 'author_text' } and so on up to 10, 'rating_number'. `notes_text` isn't among
 * them, so only the role `owner`, which has `view_all`, shows it. What may be saved by binding is
 * narrower still: the owner may do so with the page, the notes and the rating. The defaults
 * "to_read" and "novel" are keys of options and not their displayed names.
 */
export const user_types = {
  user: {
    display: 'User',
    fields: {
      name_text: { display: 'name', value: 'text' },
      favourite_option_genre: { display: 'favourite genre', value: 'option.genre' },
      keeps_list_boolean: { display: 'keeps a list', value: 'boolean', default_val: true },
    },
    privacy_role: {
      everyone: { permissions: { ...everyone, view_all: false, view_fields: { 0: 'name_text' } } },
      oneself: {
        display: 'Oneself',
        condition: is_oneself,
        permissions: { ...everyone, auto_binding: true, binding_fields: { 0: 'name_text' } },
      },
    },
  },
  book: {
    display: 'Book',
    fields: {
      title_text: { display: 'title', value: 'text' },
      author_text: { display: 'author', value: 'text' },
      pages_number: { display: 'pages', value: 'number', default_val: 100 },
      page_number: { display: 'on page', value: 'number', default_val: 0 },
      state_option_state: { display: 'state', value: 'option.state', default_val: 'to_read' },
      finished_on_date: { display: 'finished on', value: 'date' },
      genre_option_genre: { display: 'genre', value: 'option.genre', default_val: 'novel' },
      cover_image: { display: 'cover', value: 'image' },
      notes_text: { display: 'notes', value: 'text' },
      rating_number: { display: 'rating', value: 'number' },
      tags_list_text: { display: 'tags', value: 'list.text' },
      sequel_custom_book: { display: 'sequel', value: 'custom.book' },
      shelf_text: { display: 'shelf', value: 'text', deleted: true },
    },
    privacy_role: {
      everyone: { permissions: { ...everyone, view_all: false, view_fields: open_fields } },
      owner: {
        display: 'Owner',
        condition: is_creator,
        permissions: {
          ...everyone,
          auto_binding: true,
          binding_fields: { 0: 'page_number', 1: 'notes_text', 2: 'rating_number' },
        },
      },
    },
  },
};

/** Bound in cloth, printed in a second colour; the tint lights the view of the book. */
const genre = (
  display: string,
  [cloth_text, print_text, tint_text]: [cloth: string, print: string, tint: string],
  ...examples: string[]
) => ({ display, cloth_text, print_text, tint_text, examples_list_text: { ...examples } });

/**
 * The three colours go by position: cloth, print, tint. The examples turn into an object with
 * numbers as keys, so those of `novel` become { 0: 'Emma', 1: 'Middlemarch' }. The keys are what
 * `options` writes into `db_value`, and their order here decides the order of the genres.
 */
const genres = {
  novel: genre('Novel', ['#6A2C55', '#F7C59F', '#F2D3D0'], 'Emma', 'Middlemarch'),
  adventure: genre('Adventure', ['#1F5C57', '#F4D58D', '#D3E7DF'], 'Treasure Island'),
  mystery: genre('Mystery', ['#2B3360', '#F5C36B', '#D9DCF0'], 'The Moonstone'),
  poetry: genre('Poetry', ['#E3A08B', '#4A1F38', '#F9DDD2'], 'Leaves of Grass'),
  tales: genre('Tales', ['#E8B04A', '#3B2A52', '#FAE6BE'], 'The Wind in the Willows'),
  essay: genre('Essay', ['#8FA98B', '#26372B', '#DEE8D8'], 'Walden'),
};

/** The options know their places and their names in the data. */
const options = <Name extends string, Option>(set: Record<Name, Option>) =>
  Object.fromEntries(
    Object.entries<Option>(set).map(([db_value, option], index) => [
      db_value,
      { sort_factor: index + 1, db_value, ...option },
    ]),
  ) as Record<Name, Option & { sort_factor: number; db_value: string }>;

/**
 * `options` counts places from 1, so `reading` gets the `sort_factor` 1, `to_read` 2 and
 * `was_read` 3. An option put in between moves up those behind it. Deleted ones count as well:
 * `lent` has 4. In `order`, `field_text` holds the displayed name of a book's field, such as
 * "title", and not its key `title_text`.
 */
export const option_sets = {
  genre: {
    display: 'Genre',
    attributes: {
      cloth_text: { display: 'cloth', value: 'text' },
      print_text: { display: 'print', value: 'text' },
      tint_text: { display: 'tint', value: 'text' },
      examples_list_text: { display: 'examples', value: 'list.text' },
    },
    values: options(genres),
  },
  state: {
    display: 'State',
    values: options({
      reading: { display: 'Reading' },
      to_read: { display: 'To read' },
      was_read: { display: 'Finished' },
      lent: { display: 'Lent', deleted: true },
    }),
  },
  order: {
    display: 'Order',
    attributes: {
      field_text: { display: 'field', value: 'text' },
      descending_boolean: { display: 'descending', value: 'boolean' },
    },
    values: options({
      newest: { display: 'Newest first', field_text: 'Created Date', descending_boolean: true },
      title: { display: 'Title, A to Z', field_text: 'title', descending_boolean: false },
      author: { display: 'Author, A to Z', field_text: 'author', descending_boolean: false },
      shortest: { display: 'Shortest first', field_text: 'pages', descending_boolean: false },
    }),
  },
};
