import type { DataSource } from '@/lang/expressions/DataSource';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';

/** The event of the workflow that an expression belongs to; none for one of an element. */
export const event_of = ({ owner }: DataSource): GenericEvent | undefined =>
  (owner as { event?(): GenericEvent }).event?.();

/** Such an event hands an error to its workflow. */
export const is_error_event = (event: GenericEvent): boolean =>
  ['OnError', 'OnPageError'].includes(event.type());

export function api_parameter_type(event: GenericEvent | null | undefined, id: string): string {
  const declared = event?.get_custom_parameters().find(({ param_id }) => param_id === id);
  return declared?.ktype_id ?? 'null';
}

/** The type of what the event hands to its workflow under the id. */
export function parameter_type(event: GenericEvent | null | undefined, id: string): string {
  if (!event) return 'null';
  if (is_error_event(event)) return 'sys.error';
  const declared = api_parameter_type(event, id);
  if (declared !== 'null') return declared;
  // Events of old have a single parameter, without an id of its own.
  return event.get_static_property('custom_event_data_type') ?? 'null';
}
