/*
 * Describes the current user and offers what suits his state. The heading and the line below it
 * have a default text and states that replace it when the name or favourite is empty or nobody is
 * signed in. The form for the name and the buttons depend on three conditions: visitor, signed in
 * with a code still owed, and signed in without one.
 */
import {
  button,
  column,
  field,
  loading_until,
  one_or_more,
  only_when,
  saved_in,
  words,
} from '../parts/basics.ts';
import { view } from '../parts/frames.ts';
import { owes_code, owes_no_code } from '../parts/second_factor.ts';
import {
  by_id,
  followed_by,
  type Message,
  on_tap,
  open_view,
  text,
  value,
} from '../stored_forms.ts';

/**
 * Without fields it is the user himself; with several it follows them in turn, as from the
 * favourite genre to its display text.
 */
const me = (...fields: string[]) => value('CurrentUser', {}, ...fields);

/**
 * Is not the opposite of is_reader: whoever is signed in but still owes a code is neither. He sees
 * the button for entering the code and the one for signing out, but not the form.
 */
const is_visitor = me('not_logged_in');

/**
 * Signed in alone is not enough here; the form for the name and the entry to the two-factor login
 * wait until no code is owed.
 */
const is_reader = followed_by(me('logged_in'), { name: 'and_', args: owes_no_code });

/**
 * Ends in a count, to which further messages apply. The text about the list uses it twice, once
 * for the number and once to choose the noun, which gives "1 book" or "3 books".
 */
const my_books = (...more: Message[]) =>
  value(
    'Search',
    {
      type_to_find: 'custom.book',
      constraints: { 0: { key: 'Created By', constraint_type: 'equals', value: me() } },
    },
    'count',
    ...more,
  );

/** About the reader who holds the phone. */
export const you = view({
  id: 'you',
  name: 'You',
  elements: {
    you_top: column(4, {
      you_name: {
        ...words('view', me('name_text')),
        states: {
          0: {
            name: 'nobody knows the name',
            condition: me('name_text', 'is_empty'),
            properties: { text: 'You' },
          },
        },
      },
      you_about: {
        ...words('plain', text('You like ', me('favourite_option_genre', 'display'), ' best.')),
        states: {
          0: {
            name: 'without a favourite',
            condition: me('favourite_option_genre', 'is_empty'),
            properties: {
              text: text(
                'You keep ',
                my_books(),
                my_books(...one_or_more(' book', ' books')),
                ' on your list.',
              ),
            },
          },
          1: {
            name: 'nobody is signed in',
            condition: is_visitor,
            properties: { text: 'You are here as a visitor.' },
          },
        },
      },
    }),
    you_loading: loading_until(me()),
    you_form: only_when(
      is_reader,
      column(
        4,
        {
          you_call: words('second', 'What shall others call you?'),
          you_new_name: field('Input', 'Your name', saved_in('name_text')),
        },
        { group_type: 'user', data_source: value('CurrentUser') },
      ),
    ),
    you_sign_in: only_when(is_visitor, button('main', 'Sign in')),
    you_code: only_when(owes_code, button('main', 'Enter your code')),
    you_factor: only_when(is_reader, button('quiet', 'Two-factor login')),
    you_catalogue: button('quiet', 'Ask the catalogue'),
    you_sign_out: only_when(me('logged_in'), button('quiet', 'Sign out')),
  },
  workflows: by_id(
    on_tap('you_catalogue', open_view('catalogue', { navigation_type: 'modal' })),
    on_tap('you_sign_in', open_view('sign_in', { navigation_type: 'modal' })),
    on_tap('you_sign_out', ['LogOut']),
    on_tap('you_code', open_view('sign_in', { navigation_type: 'modal' })),
    on_tap('you_factor', open_view('second_factor')),
  ),
});
