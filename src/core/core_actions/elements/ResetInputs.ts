import { has_newer_text } from '@/core/core_elements/shared/inputs/states';
import type { ElementInstance } from '@/core/element_instance';
import type { ActionDefinition } from '@/lang/contracts/action';
import type { Action } from '@/lang/workflow/Action';
import { run_once } from '@/u/shared/async/autorun';

/** Seconds until the inputs have to be there. */
const TIMEOUT = 30;

/**
 * Gives the inputs that the workflow names, wherever it does, their first content back. What somebody has
 * typed since the workflow began is for the next one: on a slow line he may write another name by then.
 */
export const ResetInputs: ActionDefinition = {
  field_names: {},
  not_api: true,
  run(action, _properties, { element, _current_date_time }, callback) {
    run_once(TIMEOUT, () => find_inputs(action, element)).callback((error, inputs = []) => {
      for (const input of inputs) {
        if (!has_newer_text(input, _current_date_time)) input.message('reset_input');
      }
      callback(error);
    });
  },
};

function find_inputs(action: Action, element: ElementInstance): ElementInstance[] {
  const event = action.event();
  const named = event
    .find_expressions('GetElement')
    .map((expression) => expression.get_static_property('element_id'));
  const own = event.find_expressions('ThisElement').length ? [element.element_id()] : [];
  return [...new Set<string>([...named, ...own])].flatMap((id) => {
    const input = element.find_instance_by_id(id);
    return input?.get_messages().includes('reset_input') ? input : [];
  });
}
