import { colour } from '../look.ts';
import {
  button,
  column,
  field,
  labelled,
  only_when,
  picture,
  row,
  words,
} from '../parts/basics.ts';
import { bar, view } from '../parts/frames.ts';
import { by_id, on_tap, told_by } from '../stored_forms.ts';

const typed = (element_id: string) => told_by(element_id, 'get_data');
const account = { email: typed('sign_in_email'), password: typed('sign_in_password') };

const centred = { font_alignment: 'center' };
const as_wide_as_its_words = {
  ...{ fit_width: true, min_width_css: '0px', padding_left: 4, padding_right: 4 },
};

/** The way to a list of one's own. */
export const sign_in = view({
  id: 'sign_in',
  name: 'Sign in',
  custom_states: { mailed_: { display: 'mailed', value: 'boolean', default_val: false } },
  elements: {
    sign_in_bar: bar('sign_in_not_now', 'Not now'),
    sign_in_picture: picture('books', 70),
    sign_in_words: column(4, {
      sign_in_title: words('view', 'Keep your own list', centred),
      sign_in_why: words('plain', 'What you read, and how far you are.', {
        ...centred,
        font_color: colour('soft'),
      }),
    }),
    sign_in_email_place: labelled(
      'sign_in_email',
      'E-mail',
      field('Input', 'you@example.com', { content_format: 'email', mandatory: true }),
      'This is no e-mail address.',
    ),
    sign_in_password_place: labelled(
      'sign_in_password',
      'Password',
      field('Input', 'Your password', { content_format: 'password', mandatory: true }),
      'A password is missing.',
    ),
    sign_in_go: button('main', 'Sign in'),
    sign_in_others: row(
      8,
      {
        sign_in_new: button('plain', 'New here? Sign up', as_wide_as_its_words),
        sign_in_forgot: button('plain', 'Forgot password', as_wide_as_its_words),
      },
      { container_horiz_alignment: 'space-between' },
    ),
    sign_in_mailed: only_when(
      told_by('sign_in', 'custom.mailed_'),
      words('plain', 'If we know this address, a link for a new password is on its way to it.', {
        ...centred,
      }),
    ),
  },
  workflows: by_id(
    on_tap('sign_in_not_now', ['GoPrevious']),
    on_tap('sign_in_go', ['LogIn', account], ['GoPrevious']),
    on_tap('sign_in_new', ['SignUp', account], ['GoPrevious']),
    on_tap(
      'sign_in_forgot',
      ['SendPasswordResetEmail', { to: typed('sign_in_email') }],
      ['SetCustomState', { element_id: 'sign_in', custom_state: 'custom.mailed_', value: true }],
    ),
  ),
});
