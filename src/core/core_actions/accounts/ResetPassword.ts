import type { ActionDefinition } from '@/lang/contracts/action';
import { spend_link } from '../utilities/password_link';
import { after_server } from '../utilities/server_work';

/** Needs the token of the link that opened the app, which each batch carries. */
export const ResetPassword: ActionDefinition = {
  field_names: { new_password: {}, new_password_again: {} },
  server_method: 'reset_password',
  run: after_server((error) => {
    if (error == null) spend_link();
  }),
};
