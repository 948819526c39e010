import type { ActionDefinition } from '@/lang/contracts/action';
import { take_server_outcome } from './utilities/server_work';

/** Needs the token of the link that opened the app, which each batch carries. */
export const ResetPassword: ActionDefinition = {
  field_names: { new_password: {}, new_password_again: {} },
  server_method: 'reset_password',
  run: take_server_outcome,
};
