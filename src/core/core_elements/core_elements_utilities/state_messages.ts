/*
 * Builds the operators by which conditions and workflows ask an element for its states, size,
 * clickability and value. Small readers are wrapped by `operator`, `is` and `is_not` into message
 * specs, which sit in tables made once when the module loads. `add_basic_element_messages` copies
 * the fitting tables into an object that the caller owns, in an order that decides which of two
 * equal names stays. `add_get_data_messages` makes its specs anew on each call, because they
 * depend on the type of the value.
 */
import type { ElementInstance } from '@/core/element_instance';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { MessageSpec } from '@/lang/contracts/message';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { isnt_clickable } from './clickability';

type Messages = Record<string, MessageSpec>;
type Read = (instance: ElementInstance) => unknown;
type Offered = Pick<MessageSpec, 'filter_context'>;

const in_conditions: Offered = { filter_context: ({ owner_type }) => owner_type === 'State' };

const events_that_poll = ['ConditionTrue', 'DoInterval', 'interactions-PageScrolled'];
/**
 * Offered in a state's condition, and in a workflow only within the condition of one of the events
 * listed above. With no `owner_node` the lookup is for undefined, which is not in the list, so the
 * answer is false.
 */
const in_polled_conditions: Offered = {
  filter_context: ({ owner_type, in_event_condition, owner_node }) =>
    owner_type === 'State' ||
    (owner_type === 'Workflow' &&
      !!in_event_condition &&
      events_that_poll.includes(owner_node?.type())),
};
/**
 * Wider than the polled kind: the condition of any event will do, in a `BackendWorkflow` too, but
 * not the rest of a workflow.
 */
export const in_conditions_and_events: Offered = {
  filter_context: ({ owner_type, in_event_condition }) =>
    owner_type === 'State' ||
    (!!in_event_condition && (owner_type === 'Workflow' || owner_type === 'BackendWorkflow')),
};

const common = { section: 'States', is_client_state: true };

const state =
  (name: string): Read =>
  (instance) =>
    instance.state(name);
const disabled: Read = (instance) => evaluate_property(instance, 'disabled');

/**
 * `offered` adds at most a filter. Without one the spec has no `filter_context` at all.
 */
const operator = (
  description: string,
  ret_ktype: string,
  read: Read,
  offered: Offered = {},
): MessageSpec => ({
  ...common,
  ...offered,
  description,
  ret_ktype,
  fn: (instance?: ElementInstance) => (instance ? read(instance) : undefined),
});

/**
 * The read value is passed on without being made a boolean, so a state that was never set answers
 * undefined and not false.
 */
const is = (description: string, read: Read, offered?: Offered) =>
  operator(description, 'sys.bool', read, offered);
/** True also when there is no element. */
const is_not = (description: string, read: Read, offered?: Offered): MessageSpec => ({
  ...is(description, read, offered),
  // Replaces the `fn` that `is` made. An unset state gives true here, so an operator and its
  // negation are not strict opposites: for undefined they answer undefined and true.
  fn: (instance?: ElementInstance) => !(instance && read(instance)),
});

const click_messages: Messages = {
  isnt_clickable: {
    ...common,
    ...in_conditions_and_events,
    description: " isn't clickable",
    ret_ktype: 'boolean',
    // Written as a method because it needs the message as `this`; an arrow function would not get
    // it.
    fn(instance?: ElementInstance) {
      return instance ? isnt_clickable(instance) : this.ret_ktype_null();
    },
  },
};

const size_messages: Messages = {
  get_width: operator("'s width", 'number', state('current_width')),
  get_height: operator("'s height", 'number', state('current_height')),
};

/**
 * What an element with a state offers, and every element where none is named. Of two operators of
 * one name the later counts.
 */
const messages_by_state: [state: string | null, Messages][] = [
  [
    'is_link_disabled',
    {
      is_clickable: is_not(' is clickable', state('link_disabled')),
      isnt_clickable: is(" isn't clickable", state('link_disabled')),
    },
  ],
  [
    'is_input_disabled',
    {
      is_clickable: is_not(' is clickable', disabled),
      isnt_clickable: is(" isn't clickable", disabled),
    },
  ],
  [
    'display_invalid',
    {
      is_valid: is_not(' is valid', state('display_invalid')),
      isnt_valid: is(" isn't valid", state('display_invalid')),
    },
  ],
  [null, size_messages],
  [
    'is_hovered',
    {
      is_hovered: is(' is hovered', state('is_hovered'), in_polled_conditions),
      isnt_hovered: is_not(" isn't hovered", state('is_hovered'), in_polled_conditions),
      is_pressed: is(' is pressed', state('is_pressed'), in_conditions),
      isnt_pressed: is_not(" isn't pressed", state('is_pressed'), in_conditions),
    },
  ],
  [
    'is_focused',
    {
      is_focused: is(' is focused', state('is_focused'), in_conditions),
      isnt_focused: is_not(" isn't focused", state('is_focused'), in_conditions),
    },
  ],
];

/** Adds what an element offers by its states, and by whether workflows run when it is clicked. */
export function add_basic_element_messages(
  states: readonly string[],
  messages: Messages,
  offers_click = false,
): void {
  // Goes first so that the tables below can replace it. For an element with `is_input_disabled`,
  // `isnt_clickable` ends up as the one that reads `disabled`, and since the whole spec is
  // replaced, the filter of the click version goes with it.
  if (offers_click) Object.assign(messages, click_messages);
  for (const [name, offered] of messages_by_state) {
    // With both `is_link_disabled` and `is_input_disabled`, the input's pair stays, as it comes
    // later in the list.
    if (name === null || states.includes(name)) Object.assign(messages, offered);
  }
}

/** Adds the value of an input. */
export function add_get_data_messages(
  messages: Messages,
  get_ktype: () => KtypeObject,
  is_checkbox = false,
): void {
  // Asked for once, when the messages are added. Both specs below keep this type, and `get_data`
  // casts with it.
  const ktype = get_ktype();
  messages.get_data = {
    ...common,
    description: is_checkbox ? ' is checked' : "'s value",
    ret_ktype: ktype,
    fn(instance: ElementInstance | undefined, _arg, _properties, _raw, context) {
      if (!instance) return undefined;
      // A workflow's frozen state learns by this that it relies on the value being valid.
      if (context?.inputs_must_be_valid && instance.is_visible()) {
        // The result is dropped on purpose, since the read itself is what counts. An input that is
        // not visible is passed over, so its validity is not relied on.
        instance.state('value_that_is_valid');
      }
      return ktype.cast(instance.state('value'));
    },
  };
  if (!is_checkbox) return;
  messages.get_not_data = {
    ...common,
    description: " isn't checked",
    ret_ktype: ktype,
    // Negates the raw state without a cast. With no element it answers true, where `get_data`
    // answers undefined.
    fn: (instance?: ElementInstance) => !instance?.state('value'),
  };
}
