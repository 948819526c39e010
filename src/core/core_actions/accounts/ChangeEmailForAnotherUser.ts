/*
 * Has the server change another user's email address, and names the field to refresh on the
 * client.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { refresh_field } from '../utilities/account';
import { take_server_outcome } from '../utilities/server_work';

export const ChangeEmailForAnotherUser: ActionDefinition = {
  field_names: { user: {}, new_email: {} },
  server_method: 'change_email_for_another_user',
  run: take_server_outcome,
  // Without a user there is nothing to refresh, hence the empty object.
  data_to_refresh: (_action, { user, new_email }) =>
    user ? refresh_field(user, 'email', new_email) : {},
};
