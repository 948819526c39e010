/*
 * Writes one or more custom states of an element. Both the run and data_to_refresh take their
 * pairs of state and value from values_of, so what is foretold matches what is set.
 */
import { NULL_VALUE_TO_REGISTER } from '@/constants/hydration';
import type { ElementInstance } from '@/core/element_instance';
import type { ActionDefinition } from '@/lang/contracts/action';
import type { AuthorValue } from '@/lang/contracts/values';
import { Message } from '@/lang/evaluation/state_keys';
import { find_target } from '../utilities/find_target';

interface StateValue {
  custom_state: string;
  value?: AuthorValue;
}

/** Sets states that the author has added to an element. */
export const SetCustomState: ActionDefinition = {
  field_names: {
    element_id: {},
    custom_state: {},
    value: { optional: true },
    custom_states_values: { optional: true },
  },
  run(_action, properties, { element }, callback) {
    const read = (target: ElementInstance) => values_of(properties, target);
    // The values are read against the found element, since its states decide how lists are
    // treated.
    find_target(element, properties.element_id, read).callback((error, found) => {
      if (found)
        for (const { custom_state, value } of found.read)
          found.target.state(custom_state, value ?? null);
      callback(error);
    });
  },
  data_to_refresh(_action, properties, element) {
    const target: ElementInstance | null = element?.find_instance_by_id(properties.element_id);
    if (!target) return {};
    const prior_ktype_id = target.element.get_ktype_id();
    const refreshed: Record<string, AuthorValue> = {};
    for (const { custom_state, value } of values_of(properties, target)) {
      const key = Message({ prev: target, message: custom_state, prior_ktype_id });
      // An empty value gets a marker here, where the run stores null.
      refreshed[key] = value ?? NULL_VALUE_TO_REGISTER;
    }
    return refreshed;
  },
};

/** Of two values for one state the later counts. */
function values_of(properties: AuthorValue, { element }: ElementInstance): StateValue[] {
  const values: StateValue[] = [];
  const add = ({ custom_state, value }: StateValue) => {
    // Skips a pair without a state, so the first pair may stay blank while custom_states_values
    // holds the rest.
    if (!custom_state) return;
    const is_list = typeof value?.make_static === 'function';
    // A list is made static only if the state's own make_static() says so; other values pass as
    // they are.
    const is_copied = is_list && element.element_custom_state(custom_state).make_static();
    values.push({ custom_state, value: is_copied ? value.make_static() : value });
  };
  // The single pair goes first, so an entry for the same state in custom_states_values overwrites
  // it: 'a' here and 'b' there leave 'b'.
  add(properties);
  for (const one of Object.values<StateValue>(properties.custom_states_values ?? {})) add(one);
  return values;
}
