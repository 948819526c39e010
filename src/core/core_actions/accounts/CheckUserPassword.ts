/*
 * Leaves the password check wholly to the server and passes its outcome on.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { take_server_outcome } from '../utilities/server_work';

export const CheckUserPassword: ActionDefinition = {
  field_names: { password: {} },
  server_method: 'check_user_password',
  run: take_server_outcome,
};
