/*
 * Defines the form that adds a book or edits the one passed as its parameter. Fields start from
 * that book, and one workflow, save_book, writes both cases, with conditions choosing its steps. A
 * picture arrives on its own time, so three view states link it to saving: tapping save runs
 * save_book at once when no picture is on its way, and otherwise picture_arrived runs it later.
 * Steps name earlier results by position, as in add_picture_action_2, so adding or moving a step
 * means adapting these ids.
 */
import {
  button,
  column,
  field,
  height,
  labelled,
  only_when,
  row,
  width,
  words,
  yes_or_no,
} from '../parts/basics.ts';
import { cover_frame, drawn_cover, in_address, is_mine } from '../parts/books.ts';
import { genre_choices, option } from '../parts/choices.ts';
import { bar, parameter, view } from '../parts/frames.ts';
import {
  by_id,
  custom_workflow,
  type Message,
  on_error,
  on_tap,
  set_states,
  told_by,
  value,
} from '../stored_forms.ts';

/**
 * What an element of the form holds now, not what is stored. Further messages work on that value,
 * such as a default for an empty title.
 */
const typed = (element_id: string, ...more: Message[]) => told_by(element_id, 'get_data', ...more);
/**
 * Without fields this is the choice itself, as it is stored; with 'display' it is the text that
 * the drawn cover needs.
 */
const genre = (...fields: string[]) => told_by('book_genre', 'selected_choices', ...fields);
/**
 * Stands in for an empty value: with no title typed, the cover is drawn with 'Your book', and a
 * missing author becomes a single space.
 */
const or = (words: unknown) => ({ name: 'defaulting_to', args: words });

/** The book that is to be changed; a new one is made when there is none. */
const known = (...more: Message[]) => told_by('add_book', 'param_book', ...more);
/**
 * True when the view was opened without a book. It decides whether save_book makes a new one, and
 * whether the form asks if the book was finished.
 */
const is_new = known('is_empty');
/**
 * Picks a text by the same test as is_new, so the bar says 'Add a book' over 'Add to my list', or
 * 'Edit' over 'Save'.
 */
const when_new = (words: string, else_words: string) =>
  known('is_empty', yes_or_no(words, else_words));

/**
 * The number that the pages field starts with. Without a book, is_empty is true and gives 100; for
 * a book of 320 pages it is false and gives 320.
 */
const pages = known('is_empty', {
  name: 'format_boolean_number',
  properties: { formatting_for_true: 100, formatting_for_false: known('pages_number') },
});

/**
 * The checkbox stands only in the form for a new book. It shows the field for the day, and lets
 * the second step of save_book mark the book that the first step has just made.
 */
const was_read = typed('book_was_read');
/** Its reader has finished it, or is further than the last page that it now has. */
const is_at_its_end = known(
  'state_option_state',
  { name: 'equals', args: option('state', 'was_read') },
  {
    name: 'or_',
    args: known('page_number', { name: 'greater_than', args: typed('book_pages') }),
  },
);

/**
 * The first call fixes the name, the second adds messages to the value. The name has to match a
 * key of custom_states below, with its underscore.
 */
const state =
  (name: string) =>
  (...more: Message[]) =>
    told_by('add_book', `custom.${name}`, ...more);
/** The reader's own picture of the book. */
const picture = state('picture_');
/**
 * Set before the image library opens and cleared when the picture is there. An error clears it
 * too, along with the wish to save; otherwise the button would go on waiting and a tap on it would
 * save nothing.
 */
const is_on_its_way = state('awaits_picture_');
/** Whoever saves while the picture is on its way gets the book with it. */
const is_to_be_saved = state('is_to_be_saved_');
/**
 * True only if the reader has tapped save and the picture is still on its way. The save button
 * then says that it waits.
 */
const waits = is_to_be_saved({ name: 'and_', args: is_on_its_way() });

/**
 * Shared by making and changing a book. A new book adds its cover under key 4, since 0 to 3 are
 * taken here. The page that the reader is on isn't among them: save_book moves it in a step of its
 * own. If he is on page 300 and the book now has 280 pages, 300 is greater than 280 and he is put
 * on 280; a finished book that grows from 320 to 350 pages puts him on 350.
 */
const typed_values = {
  0: { key: 'title_text', value: typed('book_title') },
  1: { key: 'author_text', value: typed('book_author') },
  2: { key: 'pages_number', value: typed('book_pages') },
  3: { key: 'genre_option_genre', value: genre() },
};

/** Takes what the reader knows of a book on his list. */
export const add_book = view({
  id: 'add_book',
  name: 'Add a book',
  properties: { parameters: { 0: parameter('book', 'custom.book') } },
  custom_states: {
    picture_: { display: 'picture', value: 'image' },
    awaits_picture_: { display: 'awaits picture', value: 'boolean', default_val: false },
    is_to_be_saved_: { display: 'is to be saved', value: 'boolean', default_val: false },
  },
  elements: {
    add_bar: bar('add_cancel', 'Cancel', when_new('Add a book', 'Edit')),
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
          ...cover_frame(88),
        },
        states: {
          0: {
            name: 'it had a picture',
            condition: known('cover_image', 'is_not_empty'),
            properties: { src: known('cover_image') },
          },
          1: {
            name: 'it has a picture',
            condition: picture('is_not_empty'),
            properties: { src: picture() },
          },
        },
      },
      add_cover_from: column(
        12,
        {
          add_hint: {
            ...words('second', 'The cover is drawn from title, author and genre.'),
            states: {
              0: {
                name: 'a picture is on its way',
                condition: is_on_its_way(),
                properties: { text: 'Your picture is on its way.' },
              },
            },
          },
          add_picture: button('quiet', 'Use a picture', { icon: 'phosphor camera', ...height(44) }),
        },
        { vert_alignment: 'center' },
      ),
    }),
    add_title: labelled(
      'book_title',
      'Title',
      field('Input', 'What is it called?', {
        mandatory: true,
        content: known('title_text'),
      }),
      'A book needs a title.',
    ),
    add_author: labelled(
      'book_author',
      'Author',
      field('Input', 'Who wrote it?', { content: known('author_text') }),
    ),
    add_pages: labelled(
      'book_pages',
      'Pages',
      field('Input', '', {
        content_format: 'int_number',
        content: pages,
        mandatory: true,
        have_a_numerical_range: true,
        min_range_value: 1,
        ...width(120),
      }),
      'A book has at least one page.',
    ),
    add_genre: labelled(
      'book_genre',
      'Genre',
      genre_choices('book_genre', {
        default: known('genre_option_genre', or(option('genre', 'novel'))),
      }),
    ),
    add_reading: only_when(
      is_new,
      column(8, {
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
    ),
    book_save: {
      ...button('main', when_new('Add to my list', 'Save')),
      states: {
        0: {
          name: 'the picture is on its way',
          condition: waits,
          properties: { text: 'Waiting for the picture…' },
        },
      },
    },
  },
  workflows: by_id(
    on_tap('add_cancel', ['GoPrevious']),
    on_tap(
      'add_picture',
      set_states('add_book', { awaits_picture_: true }),
      ['LaunchImageLibrary'],
      set_states('add_book', {
        awaits_picture_: false,
        picture_: value('PreviousStep', { action_id: 'add_picture_action_2' }),
      }),
      // A run sees the states with which it began. This one begins now.
      ['ScheduleCustom', { custom_event: 'picture_arrived', delay: 0 }],
    ),
    on_error(
      'add_picture',
      set_states('add_book', { awaits_picture_: false, is_to_be_saved_: false }),
    ),
    custom_workflow('picture_arrived', [
      'TriggerCustomEvent',
      { custom_event: 'save_book', condition: is_to_be_saved() },
    ]),
    on_tap('book_save', set_states('add_book', { is_to_be_saved_: true }), [
      'TriggerCustomEvent',
      { custom_event: 'save_book', condition: is_on_its_way('is_false') },
    ]),
    custom_workflow(
      'save_book',
      [
        'NewThing',
        {
          condition: is_new,
          thing_type: 'custom.book',
          initial_values: {
            ...typed_values,
            4: { key: 'cover_image', value: picture() },
          },
        },
      ],
      [
        'ChangeThing',
        {
          condition: was_read,
          to_change: value('PreviousStep', { action_id: 'save_book_action_1' }),
          changes: {
            0: { key: 'state_option_state', value: option('state', 'was_read') },
            1: { key: 'page_number', value: typed('book_pages') },
            2: { key: 'finished_on_date', value: typed('book_finished_on') },
          },
        },
      ],
      [
        'ChangeThing',
        {
          condition: is_mine(known),
          to_change: known(),
          changes: typed_values,
        },
      ],
      [
        'ChangeThing',
        {
          condition: is_mine(known, { name: 'and_', args: is_at_its_end }),
          to_change: known(),
          changes: { 0: { key: 'page_number', value: typed('book_pages') } },
        },
      ],
      [
        'ChangeThing',
        {
          condition: is_mine(known, { name: 'and_', args: picture('is_not_empty') }),
          to_change: known(),
          changes: { 0: { key: 'cover_image', value: picture() } },
        },
      ],
      ['GoPrevious'],
    ),
  ),
});
