/*
 * Defines a card that shows one book with a cover, its words and a note. The `book` parameter is
 * the data source of the outer row, and the title and author are read from there. The state
 * `whole_` starts as false; a tap on `card_more` sets it to true, which ends the condition for
 * long titles, so the full title appears and the button goes.
 */
import { button, column, icon, its, only_when, row, words } from '../parts/basics.ts';
import { cover, same_book } from '../parts/books.ts';
import { parameter, reusable } from '../parts/frames.ts';
import { by_id, type Message, on_tap, text, told_by } from '../stored_forms.ts';

/**
 * Reads from the card itself: parameters as `param_` and their name, states as `custom.` and their
 * key. The id has to match the one given to `reusable`.
 */
const card = (name: string, ...more: Message[]) => told_by('book_card', name, ...more);

/**
 * The small cover asks the opposite of the same parameter. Change both conditions together, or a
 * card may show two covers or none.
 */
const is_large = card('param_is_large');

/**
 * Both the test and the cut use this number: a title of 60 characters stays whole, one of 61 is
 * cut to 60 and gets an ellipsis.
 */
const LONGEST_TITLE = 60;
/**
 * The operators apply in turn: length, comparison, then the state. The title and its button share
 * this condition, so a cut title comes with the means to see the rest.
 */
const has_long_title = its(
  'title_text',
  'length',
  { name: 'greater_than', args: LONGEST_TITLE },
  { name: 'and_', args: card('custom.whole_', 'is_false') },
);

/**
 * The full title is the default, and the state replaces only its text. The ellipsis is a separate
 * part, added after the cut.
 */
const title = {
  ...words('row', its('title_text')),
  states: {
    0: {
      name: 'it is long',
      condition: has_long_title,
      properties: {
        text: text(its('title_text', { name: 'truncated', args: LONGEST_TITLE }), '…'),
      },
    },
  },
};

/**
 * A colour also makes the note bold; without one it keeps the look of `second`. The icon has a
 * colour parameter of its own and doesn't follow this one.
 */
const note = {
  ...words('second', card('param_note')),
  states: {
    0: {
      name: 'it matters',
      condition: card('param_colour', 'is_not_empty'),
      properties: { font_color: card('param_colour'), font_weight: '600' },
    },
  },
};

/** A book in a list. A long title is cut until somebody asks for all of it. */
export const book_card = reusable({
  id: 'book_card',
  name: 'Book card',
  parameters: [
    parameter('book', 'custom.book'),
    parameter('note', 'text'),
    parameter('colour', 'text'),
    parameter('icon', 'text'),
    parameter('icon_colour', 'text'),
    parameter('is_large', 'boolean'),
  ],
  custom_states: { whole_: { display: 'whole', value: 'boolean', default_val: false } },
  elements: {
    card_book: row(
      16,
      {
        card_large_cover: only_when(is_large, cover('card_large_cover', 72, true)),
        card_cover: only_when(card('param_is_large', 'is_false'), cover('card_cover', 56)),
        card_words: column(
          4,
          {
            card_title: title,
            card_author: words('second', its('author_text')),
            card_about: row(8, {
              card_icon: only_when(
                card('param_icon', 'is_not_empty'),
                icon(card('param_icon'), card('param_icon_colour'), 16),
              ),
              card_note: note,
            }),
            card_more: only_when(
              has_long_title,
              button('plain', 'Whole title', { fit_width: true, font_size: 15, padding_left: 0 }),
            ),
          },
          { ...same_book, vert_alignment: 'center' },
        ),
      },
      { group_type: 'custom.book', data_source: card('param_book') },
    ),
  },
  workflows: by_id(
    on_tap('card_more', [
      'SetCustomState',
      { element_id: 'book_card', custom_state: 'custom.whole_', value: true },
    ]),
  ),
});
