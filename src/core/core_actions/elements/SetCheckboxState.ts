/*
 * Works out the wished state of a checkbox and sends it to the element as 'user_submit'. The run
 * and the data to refresh share wished, so both go by the same value.
 */
import type { ElementInstance } from '@/core/element_instance';
import type { ActionDefinition } from '@/lang/contracts/action';
import type { AuthorValue } from '@/lang/contracts/values';
import { Message } from '@/lang/evaluation/state_keys';
import { send_to_target } from '../utilities/send_to_target';

/**
 * With 'dynamic_state' the dynamic value decides, and an empty one means unchecked. Any other
 * unknown state gives undefined.
 */
function wished({ state, dynamic }: AuthorValue): boolean | undefined {
  if (state === 'dynamic_state') return !!dynamic;
  return state === 'checked' || state === 'unchecked' ? state === 'checked' : undefined;
}

/** Checks or unchecks a checkbox as if the user had done it. */
export const SetCheckboxState: ActionDefinition = {
  field_names: { element_id: {}, state: {}, dynamic: { optional: true } },
  condition: (root) => root.is_mobile(),
  run: send_to_target('user_submit', wished),
  data_to_refresh(_action, properties, element) {
    const target: ElementInstance | null | undefined = element?.find_instance_by_id(
      properties.element_id,
    );
    // Without an element or a state there is nothing to foretell.
    if (!target || !properties.state) return {};
    const key_of = (message: string) =>
      Message({ prev: target, message, prior_ktype_id: target.element.get_ktype_id() });
    // The two keys get opposite values: 'checked' gives true for 'get_data' and false for
    // 'get_not_data'.
    const value = wished(properties);
    return { [key_of('get_data')]: value, [key_of('get_not_data')]: !value };
  },
};
