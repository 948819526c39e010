/*
 * Has the server send a confirmation email, or only make its token.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { take_server_outcome } from '../utilities/server_work';

export const SendConfirmationEmail: ActionDefinition = {
  field_names: { page: { optional: true }, just_make_token: {} },
  server_method: 'send_confirmation_email',
  check_use_visible: true,
  do_not_send_result_to_client: true,
  run: take_server_outcome,
  // Read as a static property, because the type must be known without running the action.
  return_ktype: (action) => (action.get_static_property('just_make_token') ? 'text' : null),
  data_to_refresh: null,
};
