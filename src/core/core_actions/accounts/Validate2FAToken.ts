/*
 * Has the server check the token that completes the two-factor setup.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { or_throw } from '@/lib';
import { refresh_field } from '../utilities/account';
import { take_server_outcome } from '../utilities/server_work';

export const Validate2FAToken: ActionDefinition = {
  field_names: { token: {} },
  server_method: 'validate_2fa_token',
  run: take_server_outcome,
  // Shows uses_2fa as true for the current user.
  data_to_refresh: () => refresh_field(or_throw().current_user(), 'uses_2fa', true),
};
