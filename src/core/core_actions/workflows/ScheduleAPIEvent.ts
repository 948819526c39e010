import { DETECT_FIELD_NAMES } from '@/constants/lang';
import type { ActionDefinition } from '@/lang/contracts/action';
import { take_server_outcome } from '../utilities/server_work';

/** Lets the server run a backend workflow at some time. The result is the id of that appointment. */
export const ScheduleAPIEvent: ActionDefinition = {
  field_names: DETECT_FIELD_NAMES,
  server_method: 'schedule_api_event',
  fall_back_to_server: true,
  return_ktype: () => 'text',
  run: take_server_outcome,
};
