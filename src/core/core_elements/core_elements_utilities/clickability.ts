import type { ElementInstance } from '@/core/element_instance';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { element_hooks } from './element_hooks';

/** Those whose answer is being worked out. */
const asked = new WeakSet<ElementInstance>();

/** Whether a click would do nothing: the element is disabled, or its workflows rely on a wrong input. */
export function isnt_clickable(instance: ElementInstance): boolean {
  const answer = !!evaluate_property(instance, 'button_disabled') || has_invalid_input(instance);
  element_hooks.save_client_state(instance, 'client_eval_isnt_clickable', answer);
  return answer;
}

function has_invalid_input(instance: ElementInstance): boolean {
  const workflows = instance.element.get_related_workflows('ButtonClicked');
  if (!workflows.to_array().length) return false;
  // The condition of such a workflow may ask whether the element is clickable.
  const is_asked_again = asked.has(instance);
  asked.add(instance);
  try {
    return element_hooks
      .find_inputs_to_check(instance, workflows, instance.prop_eval_context(), is_asked_again)
      .input_instances.some(is_invalid);
  } finally {
    if (!is_asked_again) asked.delete(instance);
  }
}

const is_invalid = (input: ElementInstance) =>
  input.element.get_states().includes('is_invalid') && !!input.state('is_invalid');
