import { get_element_object } from '@/core/core_elements/core_elements_utilities/element_registry';
import {
  add_basic_element_messages,
  add_get_data_messages,
} from '@/core/core_elements/core_elements_utilities/state_messages';
import { has_event } from '@/core/core_events/event_element_mapping';
import { documented } from '@/core/core_ktypes/utilities/documented';
import type { KtypePlugin, KtypeProvider } from '@/lang/contracts/ktype';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';

/** What the conditions of a style read of whichever element of the type wears it. */
function create_style(element_type: string): KtypePlugin {
  const definition = get_element_object(element_type);
  const messages: Record<string, MessageSpec> = {};
  if (definition) {
    const offers_click = has_event('ButtonClicked', element_type);
    add_basic_element_messages(definition.get_states?.() ?? [], messages, offers_click);
    if (definition.plugin_name === 'Checkbox') {
      // Of every checkbox it is the same, so no element is asked.
      const read_type: AuthorValue = definition.get_state_value;
      add_get_data_messages(messages, () => ktypes.get(read_type?.(null, 'value')), true);
    }
  }
  const operators = new Map(Object.entries(messages));
  return {
    display: () => 'style',
    get_message_names: () => [...operators.keys()],
    get_message: (name) => documented(name, operators.get(name)),
    cast: (value) => value,
    storable: false,
    bindable: false,
  };
}

/** The states that all elements of a type have, by the type's name. */
const style: KtypeProvider = { get: create_style, list: () => [], display: () => 'style' };
export default style;
