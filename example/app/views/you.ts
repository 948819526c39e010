import { column, field, saved_in, view, words } from '../parts.ts';
import { text, value } from '../stored_forms.ts';

const me = (...fields: string[]) => value('CurrentUser', {}, ...fields.map((name) => ({ name })));

const is_visitor = me('not_logged_in');

/** About the reader who holds the phone. */
export const you = view({
  id: 'you',
  name: 'You',
  elements: {
    you_top: column(4, {
      you_name: {
        ...words('view', me('name_text')),
        states: {
          0: { name: 'nobody is signed in', condition: is_visitor, properties: { text: 'You' } },
        },
      },
      you_about: {
        ...words('plain', text('You like ', me('favourite_option_genre', 'display'), ' best.')),
        states: {
          0: {
            name: 'nobody is signed in',
            condition: is_visitor,
            properties: { text: 'You are here as a visitor.' },
          },
        },
      },
    }),
    you_form: {
      ...column(
        4,
        {
          you_call: words('second', 'What shall others call you?'),
          you_new_name: field('Input', 'Your name', saved_in('name_text')),
        },
        { group_type: 'user', data_source: value('CurrentUser') },
      ),
      states: {
        0: {
          name: 'nobody is signed in',
          condition: is_visitor,
          properties: { is_visible: false },
        },
      },
    },
  },
});
