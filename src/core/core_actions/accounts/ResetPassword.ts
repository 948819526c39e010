import type { ActionDefinition } from '@/lang/contracts/action';
import { spend_link } from '../utilities/password_link';

/** Needs the token of the link that opened the app, which each batch carries. */
export const ResetPassword: ActionDefinition = {
  field_names: { new_password: {}, new_password_again: {} },
  server_method: 'reset_password',
  run: (action, _properties, context, callback) =>
    context.get_server_outcome(action, (error, outcome) => {
      if (error == null) spend_link();
      callback(error, outcome);
    }),
};
