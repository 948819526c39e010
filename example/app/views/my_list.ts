/*
 * Builds one view as nested data: the reader's books in a sectioned list, with other parts shown
 * only under their conditions. The helpers at the top compose searches and conditions, and larger
 * ones are made from smaller ones, so the constants have to stand in this order. A visitor gets
 * the welcome, a signed-in reader without books gets the prompt to add one, and a reader with
 * books gets the floating button while online. The workflows at the end refer to elements by their
 * keys, so a renamed key has to be changed there too.
 */
import { colour } from '../look.ts';
import {
  button,
  column,
  icon,
  is_offline,
  is_online,
  its,
  loading_until,
  of_cell,
  one_or_more,
  only_when,
  picture,
  sides,
  width,
  words,
  yes_or_no,
} from '../parts/basics.ts';
import { book_row, finish, finished_on, in_state, is_mine, opens_book } from '../parts/books.ts';
import { option } from '../parts/choices.ts';
import { floating, floats, list_view, view } from '../parts/frames.ts';
import {
  by_id,
  type Message,
  on_tap,
  open_view,
  type Stored,
  text,
  value,
} from '../stored_forms.ts';

const me = value('CurrentUser');

/**
 * Spreading the array into an object turns positions into keys: the creator is "0" and the
 * caller's constraints follow from "1" on. Every search made here is therefore limited to the
 * current user's books. Messages are appended to the search, as 'count' or 'sum' are below.
 */
const mine = (constraints: Stored[], ...messages: Message[]) =>
  value(
    'Search',
    {
      type_to_find: 'custom.book',
      sort_field: 'Created Date',
      descending: true,
      constraints: {
        ...[{ key: 'Created By', constraint_type: 'equals', value: me }, ...constraints],
      },
    },
    ...messages,
  );

/**
 * Compares the state of the book at hand with one option; further messages such as yes_or_no turn
 * the answer into a text or a colour.
 */
const state_is = (name: string, ...more: Message[]) =>
  its('state_option_state', { name: 'equals', args: option('state', name) }, ...more);

const being_read = in_state(option('state', 'reading'));
/**
 * Names the field first and sums it afterwards, over books in the state 'reading' only.
 */
const sum_of = (field: string, ...more: Message[]) =>
  mine([being_read], { name: field }, 'sum', ...more);
/**
 * Subtracts one sum from the other instead of going book by book: with 300 and 200 pages, read up
 * to 120 and 50, it is 500 - 170 = 330.
 */
const pages_left = sum_of('pages_number', { name: 'minus', args: sum_of('page_number') });
const count = (...constraints: Stored[]) => mine(constraints, 'count');

const is_visitor = value('CurrentUser', {}, 'not_logged_in');
/**
 * Puts the login check before the condition, so that what is built with it doesn't hold for a
 * visitor.
 */
const is_reader_and = (condition: Stored) =>
  value('CurrentUser', {}, 'logged_in', { name: 'and_', args: condition });

const is_reading = is_reader_and(mine([being_read], 'count', { name: 'greater_than', args: 0 }));
/**
 * Has the login check as well, so the prompt for a first book and the visitor's welcome don't
 * appear together.
 */
const has_no_book = is_reader_and(mine([], 'count', { name: 'equals', args: 0 }));
/**
 * Wants at least one book because the prompt for an empty list brings its own button for adding.
 */
const can_add = is_reader_and(
  mine([], 'count', { name: 'greater_than', args: 0 }, { name: 'and_', args: is_online }),
);

const pages = text(its('pages_number'), ' pages');
/**
 * The first argument of yes_or_no is for yes: a book without a finishing date shows its pages, one
 * with a date shows finished_on.
 */
const day_or_pages = its('finished_on_date', 'is_empty', yes_or_no(pages, finished_on));

/** How far the reader is. */
const progress = {
  is_large: state_is('reading'),
  note: state_is(
    'reading',
    yes_or_no(
      text(its('pages_number', { name: 'minus', args: its('page_number') }), ' pages left'),
      state_is('was_read', yes_or_no(day_or_pages, pages)),
    ),
  ),
  colour: state_is(
    'reading',
    yes_or_no(colour('alert'), state_is('was_read', yes_or_no(colour('success'), ''))),
  ),
  icon: state_is('was_read', yes_or_no('phosphor fill check-circle', '')),
  icon_colour: colour('success'),
};

/**
 * Handed over as a function to finish and is_mine, which can append messages of their own; called
 * without any, it stands for the book to delete.
 */
const swiped_book = (...more: Message[]) => of_cell('VerticalListItem', ...more);

/**
 * Both swipe actions share this look and differ in text, side and colour.
 */
const swiped = (text: string, side: 'leading' | 'trailing', bgcolor: string) => ({
  type: 'SwipeAction',
  properties: {
    button_type: 'label',
    text,
    swipe_action_side: side,
    background_style: 'bgcolor',
    bgcolor,
    font_color: colour('primary_contrast'),
    font_family: 'var(--font_default)',
    font_weight: '600',
    font_size: 13,
    fit_width: true,
    min_width_css: '0px',
    padding_left: 20,
    padding_right: 20,
  },
});

/**
 * Climbs from an element inside a header to that header and reads the value its section is grouped
 * by.
 */
const state_of_section = (...more: Message[]) =>
  value(
    'ElementAncestor',
    { ancestor_type: 'SectionHeader', fetch_data: true },
    'grouping0',
    ...more,
  );

/**
 * Groups by the state of the books. The name shows the state of the section, and the count uses
 * the same state as a constraint on the reader's own books, so both follow the header they stand
 * in.
 */
const section = {
  type: 'SectionHeader',
  properties: {
    container_layout: 'row',
    group_type: 'custom.book',
    message: 'state_option_state',
    fit_height: true,
    padding_top: 16,
    padding_bottom: 4,
    ...sides,
  },
  elements: {
    section_name: words('heading', state_of_section('display')),
    section_count: words('second', text(count(in_state(state_of_section()))), {
      font_alignment: 'right',
    }),
  },
};

const centred = { font_alignment: 'center' };

/**
 * Shared by the two screens that stand in for an empty list, so that their pictures begin at the
 * same height.
 */
const page = { ...sides, padding_top: 40 };

/** For whoever has no list yet, since nobody is signed in. */
const welcome = column(
  16,
  {
    welcome_picture: picture('books', 70),
    welcome_words: column(4, {
      welcome_title: words('book', 'Keep your own list', centred),
      welcome_why: words('plain', 'What you read, and how far you are.', {
        ...centred,
        font_color: colour('soft'),
      }),
    }),
    welcome_sign_in: button('main', 'Sign in'),
  },
  page,
);

const room = column(
  16,
  {
    room_picture: picture('shelf', 45),
    room_words: column(4, {
      room_title: words('book', 'Room for a first book', centred),
      room_question: words('plain', 'What are you reading now?', {
        ...centred,
        font_color: colour('soft'),
      }),
    }),
    room_add: button('main', 'Add a book', { icon: 'phosphor plus' }),
    room_others: button('plain', 'See what others read'),
  },
  page,
);

/**
 * The spread of floats comes last, so its values win wherever it sets a property named above it.
 */
const offline = floating(
  'center',
  {
    offline_icon: icon('phosphor cloud-slash', colour('primary_contrast')),
    offline_words: words('second', 'No connection. Your list as last seen.', {
      font_color: colour('primary_contrast'),
      fit_width: true,
    }),
  },
  {
    background_style: 'bgcolor',
    bgcolor: colour('text'),
    border_roundness: 26,
    use_gap: true,
    column_gap: 12,
    padding_top: 14,
    padding_right: 20,
    padding_bottom: 14,
    padding_left: 20,
    ...floats,
  },
);

/**
 * One action for two buttons, the floating one and the one in the prompt for a first book.
 */
const add = open_view('add_book', { navigation_type: 'modal' });

/** What the reader keeps for himself: what he reads, will read and has read. */
export const my_list = view({
  id: 'my_list',
  name: 'My list',
  properties: list_view('section_list'),
  elements: {
    mine_list: {
      type: 'SectionList',
      properties: {
        group_type: 'custom.book',
        data_source: mine([]),
        padding_top: 16,
        padding_bottom: 88,
      },
      elements: {
        mine_top: column(
          4,
          {
            mine_heading: words('view', 'My list'),
            mine_sum: only_when(
              is_reading,
              words(
                'plain',
                text(
                  '[b]',
                  pages_left,
                  '[/b] pages left in ',
                  count(being_read),
                  mine([being_read], 'count', ...one_or_more(' book', ' books')),
                ),
                { font_color: colour('soft'), no_bbcode: false },
              ),
            ),
            mine_loading: loading_until(mine([], 'first_element')),
          },
          sides,
        ),
        mine_welcome: only_when(is_visitor, welcome),
        mine_room: only_when(has_no_book, room),
        mine_section: section,
        mine_book: book_row('mine_card', progress, {
          mine_finish: swiped('Finished', 'leading', colour('success')),
          mine_remove: swiped('Remove', 'trailing', colour('destructive')),
        }),
      },
    },
    mine_add_place: only_when(
      can_add,
      floating('right', {
        mine_add: button('main', 'Add', { icon: 'phosphor plus', ...width(112), ...floats }),
      }),
    ),
    mine_offline: only_when(is_offline, offline),
  },
  workflows: by_id(
    on_tap('mine_add', add),
    on_tap('mine_finish', finish(swiped_book)),
    on_tap('mine_remove', [
      'DeleteThing',
      { condition: is_mine(swiped_book), to_delete: swiped_book() },
    ]),
    on_tap('room_add', add),
    on_tap('room_others', ['MobileNavigateToTab', { element_id: 'home' }]),
    on_tap('welcome_sign_in', open_view('sign_in', { navigation_type: 'modal' })),
    opens_book('mine_book', 'VerticalListItem'),
  ),
});
