import type { ElementInstance } from '@/core/element_instance';
import type { Action } from './Action';

/** Where the custom workflow that the action triggers runs: in the reusable element that has it. */
export function find_custom_event_element(
  trigger: Action,
  element: ElementInstance | null | undefined,
): ElementInstance | null | undefined {
  const is_elsewhere = trigger.type() === 'TriggerCustomEventFromReusable';
  return element?.find_instance_by_id(is_elsewhere ? trigger.element_id() : trigger.root()?.id());
}
