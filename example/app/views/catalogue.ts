/*
 * Looks up a book by its number in an outside catalogue and lets the reader recommend it. Tapping
 * the button copies the typed number into the view's state, and the calls read that state rather
 * than the field, so typing alone asks nothing. The same tap clears the wish for a summary and the
 * receipt, which belonged to the book before. The answer to find then decides between the book and
 * the line that there is none.
 */
import { from_catalogue } from '../apis.ts';
import { colour } from '../look.ts';
import { button, column, field, labelled, only_when, words } from '../parts/basics.ts';
import { bar, view } from '../parts/frames.ts';
import {
  by_id,
  type Message,
  on_tap,
  type Stored,
  set_states,
  text,
  told_by,
  value,
} from '../stored_forms.ts';

/**
 * Binds a name first and takes messages later, so one reader serves as a value and, with a message
 * added, as a condition.
 */
const state =
  (name: string) =>
  (...more: Message[]) =>
    told_by('catalogue', `custom.${name}`, ...more);
/** The book that was looked up, by its number. */
const number = state('number_');
/**
 * Filled from the first step of catalogue_recommend, and set to null by the next lookup, so that
 * the thanks don't stand under another book.
 */
const receipt = state('receipt_');
/**
 * Only the name of a message. It becomes a condition when it is handed to a reader, as in
 * number(is_there).
 */
const is_there = 'is_not_empty';

/**
 * Title, author, pages and the refusal all come from the same call with the same number, so they
 * speak of one book.
 */
const book = (field: string, ...more: Message[]) =>
  from_catalogue('find', { url_params_number: number() }, field, ...more);
/**
 * Used together with number(is_there), as its opposite is: before the first lookup there is
 * neither a book nor the line that says there is none.
 */
const is_found = book('is_refused', 'is_false');

/** Its words are there only while the condition holds: before that, nobody is asked for them. */
const once = (condition: Stored, style: Parameters<typeof words>[0], told: unknown) => ({
  ...words(style, ''),
  states: { 0: { name: 'asked', condition, properties: { text: told } } },
});

/** Asks a catalogue that stands outside of the app. */
export const catalogue = view({
  id: 'catalogue',
  name: 'Catalogue',
  custom_states: {
    number_: { display: 'number', value: 'text' },
    asks_more_: { display: 'asks more', value: 'boolean', default_val: false },
    receipt_: { display: 'receipt', value: 'text' },
  },
  elements: {
    catalogue_bar: bar('catalogue_close', 'Close', 'Catalogue'),
    catalogue_sign_in: only_when(
      value('CurrentUser', {}, 'not_logged_in'),
      button('quiet', 'Sign in with a catalogue account'),
    ),
    catalogue_ask: labelled(
      'catalogue_number',
      'Number of the book',
      field('Input', 'Such as 978-08'),
    ),
    catalogue_find: button('main', 'Look it up'),
    catalogue_none: only_when(
      number(is_there, { name: 'and_', args: book('is_refused') }),
      words('second', 'The catalogue has no such book.', { font_color: colour('destructive') }),
    ),
    catalogue_book: only_when(
      number(is_there, { name: 'and_', args: is_found }),
      column(12, {
        catalogue_title: once(number(is_there), 'view', book('title')),
        catalogue_pages: once(
          number(is_there),
          'plain',
          text('By ', book('author'), ', ', book('pages'), ' pages'),
        ),
        catalogue_more: button('quiet', 'What is it about?'),
        catalogue_summary: once(
          state('asks_more_')(),
          'plain',
          from_catalogue('summarize', { url_params_number: number() }, 'text_so_far'),
        ),
        catalogue_praise: labelled(
          'catalogue_line',
          'Would you recommend it?',
          field('Input', 'A line for other readers'),
        ),
        catalogue_recommend: button('quiet', 'Recommend'),
        catalogue_receipt: only_when(
          receipt(is_there),
          words('second', text('Thank you! Your receipt is ', receipt(), '.')),
        ),
      }),
    ),
  },
  workflows: by_id(
    on_tap('catalogue_sign_in', [
      'OAuthLogin',
      {
        oauth_provider: 'apiconnector2-readers',
        home: text(value('PageData', { name: 'Website Home' })),
      },
    ]),
    on_tap('catalogue_close', ['GoPrevious']),
    on_tap(
      'catalogue_find',
      set_states('catalogue', {
        number_: told_by('catalogue_number', 'get_data'),
        asks_more_: false,
        receipt_: null,
      }),
    ),
    on_tap('catalogue_more', set_states('catalogue', { asks_more_: true })),
    on_tap(
      'catalogue_recommend',
      [
        'apiconnector2-catalogue.recommend',
        { params_number: number(), params_line: told_by('catalogue_line', 'get_data') },
      ],
      set_states('catalogue', {
        receipt_: value('PreviousStep', { action_id: 'catalogue_recommend_action_1' }, 'receipt'),
      }),
    ),
  ),
});
