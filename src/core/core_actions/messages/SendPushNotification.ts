/*
 * Declares a push notification that the server sends, with a run step shared with SendEmail.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { pushNotificationsEnabled } from '@/shared/query_feature_flags';
import { take_server_outcome } from '../utilities/server_work';

export const SendPushNotification: ActionDefinition = {
  field_names: { title: { optional: true }, subtitle: {}, body: {}, devices: {} },
  server_method: 'send_push_notification',
  data_to_refresh: null,
  // A function, so the flag is read when asked, not at import.
  condition: () => pushNotificationsEnabled(),
  run: take_server_outcome,
};
