/*
 * Builds the popup in which a reader signs in, enters a code, sets up a second factor or signs
 * out. Conditions on the current user and on an owed code decide which parts are visible, so the
 * workflows switch no part by hand. Messages to the reader go through one state, answer_, on the
 * home page.
 */
import { button, column, field, labelled, only_when, words } from '../parts/basics.ts';
import {
  code_form,
  factor_form,
  factor_states,
  owes_code,
  owes_no_code,
  said,
} from '../parts/second_factor.ts';
import {
  by_id,
  followed_by,
  on_error,
  on_tap,
  set_states,
  told_by,
  value,
} from '../stored_forms.ts';
import { closing, popup } from './popups.ts';

const page = 'home_page';
const user_is = (name: 'logged_in' | 'not_logged_in') => value('CurrentUser', {}, { name });
const typed = (element_id: string) => told_by(element_id, 'get_data');
/**
 * Gives an action, not a text. Opening the popup runs it with an empty answer, so a message from
 * an earlier attempt does not linger.
 */
const says = (answer: unknown) => set_states(page, { answer_: answer });

/**
 * Comes in two halves that belong together: the elements go into the popup and the workflows into
 * you_workflows. The same holds for `factor`.
 */
const code = code_form('page_code', page);
const factor = factor_form('page_factor', page);

/** About the reader who sits before the web page. */
export const you_popup = popup(440, {
  page_you_heading: words('book', 'You'),
  page_you_visitor: only_when(
    user_is('not_logged_in'),
    column(16, {
      page_email_place: labelled(
        'page_email',
        'E-mail',
        field('Input', 'you@example.com', { content_format: 'email', mandatory: true }),
        'This is no e-mail address.',
      ),
      page_password_place: labelled(
        'page_password',
        'Password',
        field('Input', 'Your password', { content_format: 'password', mandatory: true }),
        'A password is missing.',
      ),
      page_visitor_answer: said(page),
      page_log_in: button('main', 'Sign in'),
    }),
  ),
  page_you_code: only_when(
    owes_code,
    column(16, { ...code.elements, page_code_answer: said(page) }),
  ),
  page_you_factor: only_when(
    followed_by(user_is('logged_in'), { name: 'and_', args: owes_no_code }),
    column(16, factor.elements),
  ),
  page_log_out: only_when(user_is('logged_in'), button('quiet', 'Sign out')),
  ...closing('page_you_close'),
});

export const you_states = factor_states;

/**
 * Signing in writes 'Signing in…' first and clears it after LogIn; if that fails, the error
 * workflow writes the error's message into the same state. Signing out does not close the popup.
 */
export const you_workflows = {
  ...code.workflows,
  ...factor.workflows,
  ...by_id(
    on_tap('page_you', says(''), ['ShowElement', { element_id: 'page_you_popup' }]),
    on_tap('page_you_close', ['HideElement', { element_id: 'page_you_popup' }]),
    on_tap(
      'page_log_in',
      says('Signing in…'),
      ['LogIn', { email: typed('page_email'), password: typed('page_password') }],
      says(''),
    ),
    on_error('page_log_in', says(value('CurrentWorkflowItem', {}, 'message'))),
    on_tap('page_log_out', ['LogOut']),
  ),
};
