/*
 * Shows a single password field and a button that saves it. The tap first resets the password with
 * what was typed and then changes to the tab 'my_list'.
 */
import { button, column, field, labelled, words } from '../parts/basics.ts';
import { view } from '../parts/frames.ts';
import { by_id, on_tap, told_by } from '../stored_forms.ts';

/**
 * Serves as the new password and as its repetition, since the view asks only once; the two
 * therefore agree.
 */
const typed = told_by('new_password_word', 'get_data');

/** Where the link leads that is mailed to whoever forgot a password. */
export const new_password = view({
  id: 'new_password',
  name: 'New password',
  elements: {
    new_password_top: column(4, {
      new_password_title: words('view', 'A new password'),
      new_password_next: words('plain', 'Then sign in with it, and your list is back.'),
    }),
    new_password_place: labelled(
      'new_password_word',
      'New password',
      field('Input', 'Your new password', { content_format: 'password', mandatory: true }),
      'A password is missing.',
    ),
    new_password_save: button('main', 'Save'),
  },
  workflows: by_id(
    on_tap(
      'new_password_save',
      ['ResetPassword', { new_password: typed, new_password_again: typed }],
      ['MobileNavigateToTab', { element_id: 'my_list' }],
    ),
  ),
});
