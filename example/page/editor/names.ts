/*
 * Names a workflow by its event, putting the element's name in front for element events only.
 */
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';

/** "Save is clicked", "Page is loaded". */
export function name_of_workflow(event: GenericEvent): string {
  const label = event.E.display?.(event) ?? event.type();
  if (event.E.eventType !== 'Element Event') return label;
  return `${event.my_element()?.get_name() ?? 'Nothing'}${label}`;
}
