/*
 * Has the server make one-time codes, ten unless the author says otherwise, and returns them as a
 * list of texts that is not logged.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { list_type } from '@/lang/ktype_ids';
import { or_throw } from '@/lib';
import { refresh_field } from '../utilities/account';
import { take_server_outcome } from '../utilities/server_work';

export const GenerateOneTimeCodes: ActionDefinition = {
  field_names: { token: {}, password: {}, number_of_codes: { default: 10 } },
  server_method: 'generate_one_time_codes',
  do_not_log_result: true,
  return_ktype: () => list_type('text'),
  run: take_server_outcome,
  // Only the fact that codes exist is refreshed, not the codes.
  data_to_refresh: () => refresh_field(or_throw().current_user(), 'has_codes', true),
};
