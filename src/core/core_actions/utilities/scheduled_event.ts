/*
 * Searches an action's static properties for the id of an API workflow that exists in the app.
 */
import type { Action } from '@/lang/workflow/Action';
import type { APIEventObject } from '@/lang/workflow/WorkflowObject';
import { or_throw } from '@/lib';

/** The API workflow that one of the action's properties names. */
export function scheduled_event(action: Action): APIEventObject | undefined {
  for (const property of action.properties()) {
    // What isn't a string can't be an id and is passed over; the first match ends the search.
    const id: unknown = property.get_static();
    const event = typeof id === 'string' ? or_throw().app().event(id) : null;
    if (event?.is_api_event() && event.exists()) return event as APIEventObject;
  }
  return undefined;
}
