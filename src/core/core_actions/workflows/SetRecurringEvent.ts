import type { ActionDefinition } from '@/lang/contracts/action';

/** Lets the server run a backend workflow for a thing again and again. */
export const SetRecurringEvent: ActionDefinition = {
  field_names: { recurring_event: {}, workflow_thing: {}, frequency: {}, start_date: {} },
  server_method: 'set_recurring_event',
};
