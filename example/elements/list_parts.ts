/*
 * Holds the search for books, sorted by title, and the texts and row layout that the views of
 * books build on.
 */
import { its } from '../app/parts/basics.ts';
import { text, value } from '../app/stored_forms.ts';

/** What the lists of books have in common. */
export const books = {
  group_type: 'custom.book',
  data_source: value('Search', {
    type_to_find: 'custom.book',
    sort_field: 'title_text',
  }),
};

/**
 * Without a size a text gets 16; the author's line below passes 13.
 */
export const line = (text: unknown, font_size = 16) => ({
  type: 'Text',
  properties: { text, font_size, fit_height: true, min_height_css: '0px' },
});

/**
 * Its `group_type` has to agree with that of `books`, as a row stands for one of the books found.
 */
export const row = {
  container_layout: 'column',
  group_type: 'custom.book',
  fit_height: true,
  padding_top: 12,
  padding_bottom: 12,
  padding_left: 16,
  padding_right: 16,
};

/** `list` begins their ids. */
export const title_and_author = (list: string) => ({
  [`${list}_title`]: line(its('title_text')),
  [`${list}_author`]: line(
    text(its('author_text'), ', ', its('state_option_state', 'display')),
    13,
  ),
});
