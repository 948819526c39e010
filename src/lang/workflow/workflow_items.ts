import type { JSONNode } from '@/lang/contracts/values';
import { add, add_generic } from '@/lang/nodes';
import { or_throw } from '@/lib';
import { own } from '@/u/shared/k_object';
import { Action } from './Action';
import { APIEventObject, Event, GenericEvent, WorkflowObject } from './WorkflowObject';

export { event_find_expressions } from './workflow_utils';

add('WorkflowObject', WorkflowObject);
add('GenericEvent', GenericEvent);
add('Event', Event);
add('APIEventObject', APIEventObject);
add('Action', Action);

type ItemClass = (new (json: JSONNode) => WorkflowObject) | null;

/** The record that holds an item tells what the item is. */
function by_holder(classes: Record<string, ItemClass>, otherwise: ItemClass = null) {
  return (json: JSONNode | null | undefined): WorkflowObject | null => {
    if (!json) return null;
    const holder = json.parent()?.name() ?? '';
    const item_class = Object.hasOwn(classes, holder) ? classes[holder] : otherwise;
    return item_class ? new item_class(json) : null;
  };
}

add_generic('workflow_item', by_holder({ workflows: Event, api: APIEventObject, actions: Action }));
add_generic('event', by_holder({ workflows: Event, api: APIEventObject }));
add_generic('action', by_holder({ workflows: null, api: null }, Action));

/** The backend event whose workflow has the name, or null. */
export function get_api_event(name: string): APIEventObject | null {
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
