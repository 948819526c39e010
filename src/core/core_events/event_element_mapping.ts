import { get_or_make } from '@/u/shared/get_or_make';

/** The element types that offer an event, by the type of the event; both in the order they came. */
const types_by_event = new Map<string, Set<string>>();

export function add_event(event_type: string, element_type?: string): void {
  const types = get_or_make(types_by_event, event_type, () => new Set<string>());
  if (element_type) types.add(element_type);
}

export function has_event(event_type: string, element_type: string): boolean {
  return !!types_by_event.get(event_type)?.has(element_type);
}

export const all_events = (): string[] => [...types_by_event.keys()];

export const relevant_elements = (event_type: string): string[] => [
  ...(types_by_event.get(event_type) ?? []),
];

export const relevant_events = (element_type: string): string[] =>
  all_events().filter((event_type) => has_event(event_type, element_type));

/** The event stays known. */
export function clear_event(event_type: string): void {
  types_by_event.get(event_type)?.clear();
}
