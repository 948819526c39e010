/*
 * Records the cookie consent on the server, then refreshes the current user, whose data may depend
 * on it.
 */
import { refresh_current_user } from '@/client/login_utilities';
import type { ActionDefinition } from '@/lang/contracts/action';
import { take_server_outcome } from '../utilities/server_work';

export const CookieOptIn: ActionDefinition = {
  field_names: {},
  server_method: 'cookie_opt_in',
  requires_cookies: true,
  run: take_server_outcome,
  data_to_refresh: refresh_current_user,
};
