import type { ActionDefinition } from '@/lang/contracts/action';
import { take_server_outcome } from '../utilities/server_work';

export const Check2FAToken: ActionDefinition = {
  field_names: { token: {}, valid_30_days: {} },
  server_method: 'check_2fa_token',
  run: take_server_outcome,
};
