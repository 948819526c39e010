/*
 * Has the server turn two-factor login off for the current user.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { or_throw } from '@/lib';
import { refresh_field } from '../utilities/account';
import { take_server_outcome } from '../utilities/server_work';

export const Disable2FA: ActionDefinition = {
  field_names: { token: {}, password: {} },
  server_method: 'disable_2fa',
  run: take_server_outcome,
  // Shows uses_2fa as false, the counterpart of what Validate2FAToken sets.
  data_to_refresh: () => refresh_field(or_throw().current_user(), 'uses_2fa', false),
};
