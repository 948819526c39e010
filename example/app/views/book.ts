/*
 * Shows one book and lets its reader record progress, a rating and notes. The book comes in as a
 * parameter; shown reads it anywhere in the view, and book_shown takes it as its data source for
 * the parts inside. Conditions then pick the parts: the reader's own cards, or a notice for
 * others, and within the card either the way to finish or the day and the stars. A changed page
 * can set the state back to reading, and five stars make the book's genre the user's favourite.
 */
import { colour } from '../look.ts';
import {
  button,
  column,
  field,
  height,
  hidden_when,
  icon,
  is_narrow,
  its,
  loading_until,
  one_or_more,
  only_when,
  row,
  saved_in,
  width,
  words,
} from '../parts/basics.ts';
import { cover, finish, finished_on, in_address, is_mine, same_book } from '../parts/books.ts';
import { option } from '../parts/choices.ts';
import { bar, offered_in_bar, view } from '../parts/frames.ts';
import { book_talk_action, books_by } from '../plugins/book_talk.ts';
import { on_rated, rating } from '../plugins/stars.ts';
import { remind_in_two_weeks } from '../reminders.ts';
import {
  by_id,
  type Message,
  on_change,
  on_tap,
  open_view,
  set_states,
  text,
  told_by,
  value,
} from '../stored_forms.ts';

/** What the app's server has worked out. */
const reading_time = (field: string) =>
  value('PreviousStep', { action_id: 'talk_ask_time_action_1' }, { name: field });

/** The book that the view was opened with. */
const shown = (...fields: Message[]) => told_by('book', 'param_book', ...fields);

/** Somebody may remove the book while others look at it. */
const is_gone = 'is_empty';

/** Falls from the cloth of its genre. */
const light = shown('genre_option_genre', 'tint_text', {
  name: 'defaulting_to',
  args: colour('glow'),
});

/**
 * For a book of 320 pages with its reader on 120 this is 200, shown as '200 left'. The page field
 * allows nothing above pages_number, so what is typed there can't take it below 0.
 */
const pages_left = its('pages_number', { name: 'minus', args: its('page_number') });

/**
 * Whoever uses the app now, to be compared with the one who made the book.
 */
const me = value('CurrentUser');
/**
 * The second test matters for a book without a creator: it differs from the current user as well,
 * and the notice would say 'From the list of' with no name after it.
 */
const is_others = its(
  'Created By',
  { name: 'not_equals', args: me },
  { name: 'and_', args: its('Created By', 'is_not_empty') },
);

/** Whoever is on some page of a book reads it. */
const on_page = (...more: Message[]) => told_by('book_page', 'get_data', ...more);
/**
 * Both ends are left out: in a book of 320 pages, 1 to 319 count, 0 and 320 don't. When the reader
 * changes his page to one of these, the book's state becomes 'reading', even if it was finished
 * before, so typing 150 there brings the finish button back and hides the stars. Typing the last
 * page doesn't finish the book; that takes the button.
 */
const is_in_the_middle = on_page(
  { name: 'greater_than', args: 0 },
  { name: 'and_', args: on_page({ name: 'less_than', args: shown('pages_number') }) },
);

/**
 * The one option that both tests below compare with, so that they can't come to mean different
 * states.
 */
const was_read = option('state', 'was_read');
/**
 * Shows the day on which the book was finished, and the stars: a book is rated only once it is
 * read.
 */
const is_finished = its('state_option_state', { name: 'equals', args: was_read });
/**
 * The same comparison turned round. It shows the pages that are left, the finish button and the
 * question of how long the book will take.
 */
const is_unfinished = its('state_option_state', { name: 'not_equals', args: was_read });

/**
 * The look shared by the reader's card, the talk and the notice. The properties of same_book come
 * first, so whatever is written after them here wins where both set the same key.
 */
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
        book_of: words('plain', text('of ', its('pages_number')), {
          fit_width: true,
          vert_alignment: 'center',
        }),
        book_left: only_when(
          is_unfinished,
          words('left', text(pages_left, ' left'), {
            font_alignment: 'right',
            vert_alignment: 'center',
            // On a narrow phone it takes the next line, whole.
            min_width_css: '76px',
          }),
        ),
      },
      same_book,
    ),
    book_finish: only_when(
      is_unfinished,
      button('quiet', 'I’ve finished it', { icon: 'phosphor check' }),
    ),
    book_finished: only_when(
      is_finished,
      row(
        8,
        {
          book_finished_icon: icon('phosphor fill check-circle', colour('success')),
          book_finished_day: words('label', text('Finished ', finished_on), {
            font_color: colour('success'),
            vert_alignment: 'center',
          }),
        },
        same_book,
      ),
    ),
    book_stars: only_when(
      is_finished,
      column(
        4,
        {
          book_how_was_it: words('label', 'How was it?'),
          book_rating: rating({ colour: colour('ribbon'), ...saved_in('rating_number') }),
        },
        same_book,
      ),
    ),
  },
  card,
);

/**
 * Empty until the reader asks how long the book will take. The first step of talk_ask_time gets
 * the answer, and the second puts its hours and its day into the view's states. That step finds
 * the answer as talk_ask_time_action_1, so the question has to stay the first step. The answer
 * belongs to the view and isn't written to the book.
 */
const told_hours = told_by('book', 'custom.hours_');
/**
 * Swaps the question for its answer. Testing the hours is enough for the whole sentence, since the
 * same step sets the day; if no hours come back, the button stays and can be tapped again.
 */
const has_hours = told_by('book', 'custom.hours_', 'is_not_empty');

/** What others can do with the book, too. */
const talk = column(
  12,
  {
    talk_author: words(
      'second',
      text(
        'The catalogue has ',
        books_by(its('author_text', in_address)),
        books_by(its('author_text', in_address), ...one_or_more(' book', ' books')),
        ' by ',
        its('author_text'),
        '.',
      ),
    ),
    talk_time: only_when(
      has_hours,
      words(
        'plain',
        text(
          'About ',
          told_hours,
          ' hours. Half an hour a day, and you’re done on ',
          told_by('book', 'custom.done_', {
            name: 'format_date',
            properties: { formatting_type: 'd mmmm' },
          }),
          '.',
        ),
      ),
    ),
    talk_ask_time: hidden_when(
      has_hours,
      only_when(is_unfinished, button('quiet', 'How long will it take?')),
    ),
    talk_share: button('quiet', 'Tell a friend', { icon: 'phosphor share-network' }),
  },
  card,
);

/**
 * Stands beside the reader's card and under the same condition, is_mine, so others don't get the
 * field. It is tied to notes_text by saved_in, and the view has no workflow for saving it.
 */
const my_notes = column(
  8,
  {
    book_notes_heading: words('heading', 'Notes'),
    book_notes: field('MultiLineInput', 'What stays with you?', {
      ...saved_in('notes_text'),
      ...height(112),
    }),
  },
  same_book,
);

/** Others are told whose book it is. */
const notice = column(
  4,
  {
    notice_whose: words('plain', text('From the list of ', its('Created By', 'name_text')), {
      font_alignment: 'center',
    }),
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
    backdrop_background_gradient_from: light,
    parameters: {
      0: {
        param_id: 'book',
        param_name: 'Book',
        editor_type: 'DynamicValue',
        ktype_id: 'custom.book',
      },
    },
  },
  custom_states: {
    hours_: { display: 'hours', value: 'number' },
    done_: { display: 'done on', value: 'date' },
  },
  elements: {
    book_bar: bar(
      'book_leave',
      'Back',
      '',
      'phosphor caret-left',
      {
        book_edit: only_when(is_mine(shown), offered_in_bar('Edit')),
      },
      light,
    ),
    book_shown: only_when(
      shown('is_not_empty'),
      column(
        16,
        {
          book_cover: hidden_when(
            is_narrow,
            cover('book_cover', 168, true, { horiz_alignment: 'center' }),
          ),
          book_small_cover: only_when(
            is_narrow,
            cover('book_small_cover', 112, true, { horiz_alignment: 'center' }),
          ),
          book_names: column(
            4,
            {
              book_name: {
                ...words('book', its('title_text'), { font_alignment: 'center' }),
                states: {
                  0: { name: 'narrow', condition: is_narrow, properties: { font_size: 22 } },
                },
              },
              book_by: words('plain', its('author_text'), {
                font_alignment: 'center',
                font_color: colour('soft'),
              }),
            },
            same_book,
          ),
          book_card_of_mine: only_when(is_mine(shown), my_card),
          book_my_notes: only_when(is_mine(shown), my_notes),
          book_notice: only_when(is_others, notice),
          book_talk: talk,
        },
        { group_type: 'custom.book', data_source: shown() },
      ),
    ),
    book_loading: loading_until(shown(), { font_alignment: 'center' }),
    book_gone: only_when(
      shown(is_gone),
      column(4, {
        gone_title: words('book', 'This book is gone', { font_alignment: 'center' }),
        gone_why: words('plain', 'Its reader has taken it off the list.', {
          font_alignment: 'center',
          font_color: colour('soft'),
        }),
      }),
    ),
  },
  workflows: by_id(
    on_tap('book_leave', ['GoPrevious']),
    on_tap(
      'book_edit',
      open_view('add_book', {
        navigation_type: 'modal',
        param_values: { 0: { param_id: 'book', param_value: shown() } },
      }),
    ),
    on_change(
      'book_page',
      [
        'ChangeThing',
        {
          condition: is_mine(shown, { name: 'and_', args: is_in_the_middle }),
          to_change: shown(),
          changes: { 0: { key: 'state_option_state', value: option('state', 'reading') } },
        },
      ],
      remind_in_two_weeks(shown),
    ),
    on_tap('book_finish', finish(shown)),
    on_rated('book_rating', [
      'MakeChangeCurrentUser',
      {
        // Who loves a book likes others of its kind.
        condition: told_by('book_rating', 'get_stars', { name: 'equals', args: 5 }),
        changes: { 0: { key: 'favourite_option_genre', value: shown('genre_option_genre') } },
      },
    ]),
    on_tap(
      'talk_ask_time',
      [
        book_talk_action('reading_time'),
        { pages: shown('pages_number'), begins: value('PageData', { name: 'Current Date/Time' }) },
      ],
      set_states('book', { hours_: reading_time('hours'), done_: reading_time('done') }),
    ),
    on_tap('talk_share', [
      book_talk_action('share'),
      { title: shown('title_text'), author: shown('author_text') },
    ]),
  ),
});
