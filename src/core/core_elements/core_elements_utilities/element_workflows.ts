import type { ElementInstance } from '@/core/element_instance';
import type { FieldRecord } from '@/lang/contracts/fields';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { PromiseClass } from '@/u/shared/async/k_async';

/** Of every type whose elements start workflows when they are pressed. */
export const start_workflow_field_names: Record<string, FieldRecord> = {
  start_workflow: { no_states: true },
  button_disabled: {},
};

/** Runs the workflows of an event of the element: those given, or all of that type. */
export function run_element_workflow(
  instance: ElementInstance,
  event_type: string,
  _ui_event?: unknown,
  workflows: AuthorValue = instance.element.get_related_workflows(event_type),
): PromiseClass<AuthorValue[]> {
  return or_throw().workflow.run_workflows({ element: instance }, workflows);
}

/** The same for the user's own taps, which somebody who debugs the app may want for other things. */
export function run_element_workflow_if_debugger_allow(
  ...call: Parameters<typeof run_element_workflow>
): PromiseClass<AuthorValue[]> {
  const is_taken = or_throw().workflow.debugger?.elementClicked?.(call[0]);
  return is_taken ? new PromiseClass<AuthorValue[]>([]) : run_element_workflow(...call);
}
