import type { ActionDefinition } from '@/lang/contracts/action';
import { or_throw } from '@/lib';
import { after_server } from '../utilities/server_work';

export const Check2FAToken: ActionDefinition = {
  field_names: { token: {}, valid_30_days: {} },
  server_method: 'check_2fa_token',
  run: after_server((error) => {
    // Until now the server may have told him no more than a visitor.
    if (!error) or_throw().db_instance().see_anew();
  }),
};
