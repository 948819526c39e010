import type { EventDefinition } from '@/lang/contracts/event';
import { get_plugin_and_type } from '@/lang/plugin_names';
import { getCommonFieldNames } from '@/lang/workflow/workflow_utils';
import { get_plugin } from '@/services/shared/plugin_getter';
import { on_plugin_registration } from '@/services/shared/plugin_registry';
import { map_values, own } from '@/u/shared/k_object';
import { on_demand } from '@/u/shared/on_demand';
import { backend_events, custom_event, element_events, page_events } from './definitions';
import { register_page_announcement } from './page_announcements';

export { build_wf_error_object, handle_uncaught_error } from './uncaught_errors';

type Make = (type: string, definition: EventDefinition) => EventDefinition;

const built = (events: Record<string, () => EventDefinition>, make: Make) =>
  map_values(events, (define, type) => () => make(type, define()));

/** Nothing on a phone waits for these: actions start the first, the server the others. */
const make_started_event: Make = (type, definition) =>
  make_gen_event(type, { ...definition, register: () => undefined });

/** The workflow events by type name. Plugins add those of theirs that pages wait for. */
const core_events = on_demand<EventDefinition>({
  ...built(page_events, make_gen_event),
  ...built(element_events, make_element_event),
  ...built({ CustomEvent: custom_event, ...backend_events }, make_started_event),
});
export default core_events;

/** The general events of the plugins that the platform builds in. */
export const plugin_general_events: Record<string, EventDefinition> = {};
on_plugin_registration((_, { general_events }) => {
  Object.assign(plugin_general_events, general_events);
});

/** An event of a page or view, which waits for the announcement of its name unless it has a way of its own. */
export function make_gen_event(type: string, definition: EventDefinition): EventDefinition {
  core_events[type] = definition;
  definition.field_names = { ...definition.field_names, ...getCommonFieldNames() };
  definition.register ??= register_page_announcement;
  return definition;
}

/** An event of an element: the element's own component or type has its workflows run. */
export function make_element_event(
  type: string,
  definition: EventDefinition,
  not_stored = false,
): EventDefinition {
  if (!not_stored) core_events[type] = definition;
  definition.field_names = {
    element_id: {},
    ...getCommonFieldNames(),
    ...definition.field_names,
  };
  return Object.assign(definition, {
    isUserAction: true,
    deferrable: true,
    register: () => undefined,
  });
}

export function get_event_object(type: string): EventDefinition | undefined {
  const built_in = own(core_events, type);
  if (built_in) return built_in;
  const [plugin_id] = get_plugin_and_type(type);
  return plugin_id ? get_plugin(plugin_id)?.get_event(type) : undefined;
}
