import { events_by_type } from '@/core/core_elements/known_from_start';
import { get_or_make } from '@/u/shared/get_or_make';
import { own } from '@/u/shared/k_object';

const types_by_event = new Map<string, Set<string>>();
/** Not entered yet: only editors need all. */
const added: [event_type: string, element_type?: string][] = [];

/** The element types that offer an event, by the type of the event; both in the order they came. */
function known_events(): typeof types_by_event {
  if (!types_by_event.size) {
    for (const [type, events] of Object.entries(events_by_type)) {
      for (const event of events) enter(event, type);
    }
  }
  for (const [event, type] of added.splice(0)) enter(event, type);
  return types_by_event;
}

function enter(event_type: string, element_type?: string): void {
  const types = get_or_make(types_by_event, event_type, () => new Set<string>());
  if (element_type) types.add(element_type);
}

export function add_event(event_type: string, element_type?: string): void {
  added.push([event_type, element_type]);
}

/** A running app asks for a few types, and needs no table of all. */
export function has_event(event_type: string, element_type: string): boolean {
  if (types_by_event.size) return !!known_events().get(event_type)?.has(element_type);
  const is_asked = ([event, type]: (typeof added)[number]) =>
    event === event_type && type === element_type;
  return !!own(events_by_type, element_type)?.includes(event_type) || added.some(is_asked);
}

export const all_events = (): string[] => [...known_events().keys()];

export const relevant_elements = (event_type: string): string[] => [
  ...(known_events().get(event_type) ?? []),
];

export const relevant_events = (element_type: string): string[] =>
  all_events().filter((event_type) => has_event(event_type, element_type));

/** The event stays known. */
export function clear_event(event_type: string): void {
  known_events().get(event_type)?.clear();
}
