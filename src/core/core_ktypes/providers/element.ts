/*
 * Gives expressions the operators of a single element, found by its id. On first use the element
 * is looked up and its operators are gathered into one map: those of its own kind, the basic ones,
 * visibility, then custom states. Listing the names and fetching one operator both read that map.
 * The operator functions run later, against the element's instance in the view, which may be
 * absent.
 */
import { GROUP_ITEM_IDENTIFIER } from '@/constants/elements';
import {
  add_basic_element_messages,
  in_conditions_and_events,
} from '@/core/core_elements/core_elements_utilities/state_messages';
import { has_event } from '@/core/core_events/event_element_mapping';
import { delete_whole } from '@/core/core_ktypes/utilities/deletion';
import { documented } from '@/core/core_ktypes/utilities/documented';
import type { ElementInstance } from '@/core/element_instance';
import type { KtypePlugin, KtypeProvider } from '@/lang/contracts/ktype';
import type { MessageSpec } from '@/lang/contracts/message';
import type { CustomState } from '@/lang/elements/CustomState';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { kestro_null } from '@/lang/ktype_ids';
import { or_throw } from '@/lib';

type Operators = Map<string, MessageSpec>;

/** What expressions read of one element: its value, whether it is pressed, its custom states. */
function create_element(id: string): KtypePlugin {
  // Filled on first use and kept as long as this plugin object, so states added to the element
  // afterwards don't appear in it.
  let operators: Operators | undefined;
  const of_element = () => {
    operators ??= operators_of(find_element(id));
    return operators;
  };
  return {
    display: () => 'element',
    get_message_names: () => [...of_element().keys()],
    get_message: (name) => documented(name, of_element().get(name)),
    cast: (value) => value,
    get_kestro_null: () => null,
    storable: false,
    bindable: false,
  };
}

/** The cell of a selectable list answers as the element that it repeats. */
function find_element(id: string): GenericElement | null {
  const app = or_throw().app();
  // In an id made of "abc", the marker and a rest, the cut is at 3 and "abc" is tried first.
  // Unless that is a SelectableListItem, the whole id is looked up as it stands.
  const cut = id.indexOf(GROUP_ITEM_IDENTIFIER);
  const repeated = cut < 0 ? null : app.element(id.slice(0, cut));
  return repeated?.type() === 'SelectableListItem' ? repeated : app.element(id);
}

function operators_of(element: GenericElement | null): Operators {
  // An element that is gone offers no operators, so asking for names gives an empty list and not
  // an error.
  if (!element?.exists()) return new Map();
  const messages: Record<string, MessageSpec> = {};
  element.add_specific_messages(messages);
  const offers_click = has_event('ButtonClicked', element.type());
  add_basic_element_messages(element.get_states(), messages, offers_click);
  // Later entries win: visibility replaces an earlier message of the same name, and a custom state
  // replaces either.
  const operators = new Map(Object.entries(Object.assign(messages, visibility)));
  for (const state of element.element_custom_states()) {
    operators.set(state.name(), read_state(state));
  }
  return operators;
}

const visible: MessageSpec = {
  ...in_conditions_and_events,
  description: ' is visible',
  section: 'States',
  ret_ktype: 'sys.bool',
  is_client_state: true,
  fn: (instance?: ElementInstance) => instance?.is_visible(),
};
const visibility: Record<string, MessageSpec> = {
  is_visible: visible,
  isnt_visible: {
    ...visible,
    description: " isn't visible",
    // Without an instance this is true, while "is visible" gives undefined, so the two are not
    // strict opposites there.
    fn: (instance?: ElementInstance) => !instance?.is_visible(),
  },
};

const read_state = (state: CustomState): MessageSpec => ({
  description: `'s ${state.display()}`,
  section: 'Custom States',
  ret_ktype: state.ktype() ?? kestro_null,
  is_client_state: true,
  // A method and not an arrow function, because "this" has to be the message that knows the result
  // type.
  fn(instance?: ElementInstance) {
    if (!instance) return this.ret_ktype_null();
    // Only null and undefined fall back to the default; a state set to false, 0 or an empty text
    // keeps its value.
    return this.ret_ktype().cast(instance.state(state.name()) ?? state.default_val());
  },
  delete_cb: () => delete_whole('custom state', state),
});

/** The states of the app's elements, by the element's id. */
const element: KtypeProvider = {
  get: create_element,
  list: () => [],
  display: () => 'element',
};
export default element;
