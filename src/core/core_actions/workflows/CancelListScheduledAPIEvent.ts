/*
 * Declares the ids and the server method; it has no run.
 */
import type { ActionDefinition } from '@/lang/contracts/action';

export const CancelListScheduledAPIEvent: ActionDefinition = {
  field_names: { scheduled_ids: {} },
  server_method: 'cancel_list_scheduled_api_events',
};
