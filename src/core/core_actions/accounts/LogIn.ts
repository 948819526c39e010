/*
 * Logs the user in on the server and then refreshes the current user.
 */
import { refresh_current_user } from '@/client/login_utilities';
import type { ActionDefinition } from '@/lang/contracts/action';
import { remember_email } from '../utilities/account';
import { after_server } from '../utilities/server_work';

export const LogIn: ActionDefinition = {
  field_names: {
    email: {},
    password: {},
    stay_logged_in: { default: true },
    remember_email: { optional: true },
  },
  server_method: 'log_in',
  requires_cookies: true,
  requires_account: true,
  run: after_server((_error, properties) => {
    // Runs whatever the outcome, so the address is also kept after a wrong password. Any truthy
    // setting counts, unlike in SignUp.
    if (properties.remember_email) remember_email(properties.email);
  }),
  data_to_refresh: refresh_current_user,
};
