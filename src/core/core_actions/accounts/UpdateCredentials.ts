/*
 * Changes the current user's email or password on the server, and confirms a success with an alert
 * unless the author turned that off.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { or_throw } from '@/lib';
import { alert } from '@/platform/alert';
import { refresh_field, reload_current_user } from '../utilities/account';

export const UpdateCredentials: ActionDefinition = {
  field_names: {
    old_password: {},
    change_email: {},
    email: {},
    change_password: {},
    password: {},
    require_confirm: {},
    password2: {},
    do_not_show_success_alert: {},
    send_confirm_email: {},
    page: { default: 'index' },
  },
  server_method: 'update_credentials',
  run(action, { do_not_show_success_alert }, context, callback) {
    context.get_server_outcome(action, (error) => {
      // Reloads after a failure as well, so the client shows what the server holds and not an
      // assumed change.
      reload_current_user();
      if (!error && !do_not_show_success_alert) {
        alert(or_throw().get_text('CORE', 'UPDATE_CREDENTIAL_SUCCESS'));
      }
      callback(error);
    });
  },
  // An email that is filled in counts only when change_email is set.
  data_to_refresh: (_action, { change_email, email }) =>
    change_email ? refresh_field(or_throw().current_user(), 'email', email) : {},
};
