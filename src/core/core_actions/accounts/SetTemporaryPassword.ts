/*
 * Has the server set a temporary password for a user and returns it as text, unlogged.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { take_server_outcome } from '../utilities/server_work';

export const SetTemporaryPassword: ActionDefinition = {
  field_names: { user: {} },
  server_method: 'set_temporary_password',
  do_not_log_result: true,
  return_ktype: () => 'text',
  run: take_server_outcome,
};
