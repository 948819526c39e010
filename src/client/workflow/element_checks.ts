import { set_element_hooks } from '@/core/core_elements/core_elements_utilities/element_hooks';
import { find_inputs_to_check } from '@/core/core_elements/core_elements_utilities/input_checks';
import { FrozenState } from '@/lang/workflow/FrozenState';

/** Elements ask by these whether a click on them would do anything. */
export function initialize(): void {
  set_element_hooks({
    find_inputs_to_check: (...question) => find_inputs_to_check(...question),
    save_client_state: (instance, name, value) =>
      FrozenState.dehydrate_context?.save_to_state?.(instance, name, value),
  });
}
