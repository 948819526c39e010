/*
 * Has the server mail a link for a new password, or only make its token, with default texts the
 * author can replace.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { take_server_outcome } from '../utilities/server_work';

const body = `Hello,

Someone (hopefully you!) submitted a request to reset your password. If it wasn't you, please ignore this message. If it was you, you can reset your password at the below link.

The Team

`;

export const SendPasswordResetEmail: ActionDefinition = {
  field_names: {
    to: {},
    subject: { default: 'Your password reset request' },
    body: { default: body },
    just_make_token: {},
  },
  server_method: 'send_password_reset_email',
  check_use_visible: true,
  do_not_send_result_to_client: true,
  run: take_server_outcome,
  // With just_make_token the step yields a text that later steps can use; otherwise it has no
  // result type.
  return_ktype: (action) => (action.get_static_property('just_make_token') ? 'text' : null),
  data_to_refresh: null,
};
