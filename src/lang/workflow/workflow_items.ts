/*
 * Chooses the class of a stored workflow item by the name of the record above it, and finds
 * backend events by the name of their workflow. Loading the module offers the classes by name and
 * registers three makers, which pass the chosen name on to `create`.
 */
import type { JSONNode } from '@/lang/contracts/values';
import { add_generic, create, offer } from '@/lang/nodes';
import { or_throw } from '@/lib';
import { own } from '@/u/shared/k_object';
import { Action } from './Action';
import { APIEventObject, Event, GenericEvent, WorkflowObject } from './WorkflowObject';

export { event_find_expressions } from './workflow_utils';

offer({
  WorkflowObject: () => WorkflowObject,
  GenericEvent: () => GenericEvent,
  Event: () => Event,
  APIEventObject: () => APIEventObject,
  Action: () => Action,
});

type ItemKind = 'Event' | 'APIEventObject' | 'Action' | null;

/** The record that holds an item tells what the item is. */
function by_holder(kinds: Record<string, ItemKind>, otherwise: ItemKind = null) {
  return (json: JSONNode | null | undefined): WorkflowObject | null => {
    if (!json) return null;
    // A node without a parent gets the empty holder, which none of the tables below lists, and so
    // falls to `otherwise`.
    const holder = json.parent()?.name() ?? '';
    const kind = Object.hasOwn(kinds, holder) ? kinds[holder] : otherwise;
    return kind ? create(kind, json) : null;
  };
}

add_generic(
  'workflow_item',
  by_holder({ workflows: 'Event', api: 'APIEventObject', actions: 'Action' }),
);
add_generic('event', by_holder({ workflows: 'Event', api: 'APIEventObject' }));
// A listed null wins over the default: what lies under `workflows` or `api` is refused, and any
// other holder gives an action.
add_generic('action', by_holder({ workflows: null, api: null }, 'Action'));

/** The backend event whose workflow has the name, or null. */
export function get_api_event(name: string): APIEventObject | null {
  // The index made with `true` is asked first, so it wins where both have the name.
  const event = or_throw()
    .app()
    .event(id_by_name(name, true) ?? id_by_name(name));
  return event instanceof APIEventObject ? event : null;
}

function id_by_name(name: string, ...args: unknown[]): string | undefined {
  return own(
    or_throw()
      .derived('APIWFByName', ...args)
      .content(),
    name,
  );
}
