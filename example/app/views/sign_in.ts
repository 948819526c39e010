/*
 * Lets a reader sign in, sign up or ask for a new password, all from one pair of fields. Each tap
 * writes to two states of the view: answer_, shown above the buttons, and leave_, the label of the
 * way out in the bar. Errors of the three actions end up in the same answer. While owes_code
 * holds, a form for the code takes the place of fields and buttons. Leaving after success goes
 * through the custom event 'sign_in_done', which goes back one view.
 */
import { colour } from '../look.ts';
import {
  button,
  column,
  field,
  hidden_when,
  is_offline,
  is_online,
  labelled,
  only_when,
  picture,
  row,
  words,
} from '../parts/basics.ts';
import { bar, view } from '../parts/frames.ts';
import { code_form, owes_code, owes_no_code } from '../parts/second_factor.ts';
import {
  type Action,
  by_id,
  custom_workflow,
  type Message,
  on_error,
  on_tap,
  only_if,
  type Stored,
  set_states,
  told_by,
  value,
} from '../stored_forms.ts';

/**
 * Finds a field by its element id, so the ids used here have to match the keys given to labelled
 * further down.
 */
const typed = (element_id: string) => told_by(element_id, 'get_data');
/**
 * The same pair goes to LogIn and to SignUp, so one set of fields serves both.
 */
const account = { email: typed('sign_in_email'), password: typed('sign_in_password') };

/**
 * Is the initial label of the way out and also what says falls back to. An error after 'Signing
 * in…' thus turns 'Close' into 'Not now' again, because nobody has been signed in.
 */
const not_now = 'Not now';

/** What the view answers to a tap: at once that it does something, later what has come of it. */
const says = (answer: unknown, leave = not_now) =>
  set_states('sign_in', { answer_: answer, leave_: leave });
/** Who leaves now is signed in all the same, so the way out doesn't promise otherwise. */
const is_under_way = (answer: string) => says(answer, 'Close');
/**
 * Reads back what says has stored. Without messages it is the text to show; with them it becomes a
 * condition, as for the answer line, which appears when there is an answer or no connection.
 */
const answer = (...more: Message[]) => told_by('sign_in', 'custom.answer_', ...more);

const centred = { font_alignment: 'center' };
/**
 * Lets the two plain buttons shrink to their labels, so that both find a place in one row.
 */
const as_wide_as_its_words = {
  fit_width: true,
  min_width_css: '0px',
  padding_left: 4,
  padding_right: 4,
  font_size: 15,
};

/** A reader who has gone back meanwhile stays where he is: with the view goes what it would do later. */
const leave = (condition?: Stored): Action => [
  'ScheduleCustom',
  { custom_event: 'sign_in_done', delay: 0, ...(condition && { condition }) },
];

/**
 * The message of the error that started the workflow. It replaces the text set at the tap, which
 * would otherwise go on saying that something is under way.
 */
const said_by_error = value('CurrentWorkflowItem', {}, 'message');

/**
 * Leaves without a condition, whereas the tap on 'Sign in' leaves only if no code is owed and
 * otherwise stays for this form. Since leave is called while the module loads, this line has to
 * come after its definition. The elements go into a column of the view and the workflows into its
 * list.
 */
const code = code_form('sign_in_code', 'sign_in', leave());

/** The way to a list of one's own. */
export const sign_in = view({
  id: 'sign_in',
  name: 'Sign in',
  custom_states: {
    answer_: { display: 'answer', value: 'text' },
    leave_: { display: 'way out', value: 'text', default_val: not_now },
  },
  elements: {
    sign_in_bar: bar('sign_in_not_now', told_by('sign_in', 'custom.leave_')),
    sign_in_picture: picture('books', 70),
    sign_in_words: column(4, {
      sign_in_title: words('view', 'Keep your own list', centred),
      sign_in_why: words('plain', 'What you read, and how far you are.', {
        ...centred,
        font_color: colour('soft'),
      }),
    }),
    sign_in_code_form: only_when(owes_code, column(16, code.elements)),
    sign_in_email_place: hidden_when(
      owes_code,
      labelled(
        'sign_in_email',
        'E-mail',
        field('Input', 'you@example.com', { content_format: 'email', mandatory: true }),
        'This is no e-mail address.',
      ),
    ),
    sign_in_password_place: hidden_when(
      owes_code,
      labelled(
        'sign_in_password',
        'Password',
        field('Input', 'Your password', { content_format: 'password', mandatory: true }),
        'A password is missing.',
      ),
    ),
    // Above the buttons, so that it is in sight on a small phone, too.
    sign_in_answer: only_when(answer('is_not_empty', { name: 'or_', args: is_offline }), {
      ...words('plain', answer(), centred),
      states: {
        0: {
          name: 'there is no connection',
          condition: is_offline,
          properties: { text: 'No connection. Signing in needs one.' },
        },
      },
    }),
    sign_in_go: hidden_when(owes_code, button('main', 'Sign in')),
    sign_in_others: hidden_when(
      owes_code,
      row(
        8,
        {
          sign_in_new: button('plain', 'New here? Sign up', as_wide_as_its_words),
          sign_in_forgot: button('plain', 'Forgot password', as_wide_as_its_words),
        },
        { container_horiz_alignment: 'space-between' },
      ),
    ),
  },
  workflows: by_id(
    on_tap('sign_in_not_now', ['GoPrevious']),
    only_if(
      is_online,
      on_tap(
        'sign_in_go',
        is_under_way('Signing in…'),
        ['LogIn', account],
        says('', 'Close'),
        leave(owes_no_code),
      ),
    ),
    only_if(
      is_online,
      on_tap('sign_in_new', is_under_way('Signing up…'), ['SignUp', account], leave()),
    ),
    only_if(
      is_online,
      on_tap(
        'sign_in_forgot',
        says('One moment…'),
        ['SendPasswordResetEmail', { to: typed('sign_in_email') }],
        says('If we know this address, a link for a new password is on its way to it.'),
      ),
    ),
    on_error('sign_in_go', says(said_by_error)),
    on_error('sign_in_new', says(said_by_error)),
    on_error('sign_in_forgot', says(said_by_error)),
    custom_workflow('sign_in_done', ['GoPrevious']),
    ...Object.values(code.workflows),
  ),
});
