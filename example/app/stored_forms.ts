/** Anything in the definition: what it means depends on its place. */
export interface Stored {
  [key: string]: unknown;
}

export interface Identified extends Stored {
  id: string;
}

/** The records of a table. What an author has begun and not finished is passed over. */
export const records_in = <T extends object>(table?: Record<string, T>): Array<[string, T]> =>
  Object.entries(table ?? {}).filter(([, one]) => typeof one === 'object' && one !== null);

/** Lists of elements and of workflows are records by id. */
export function by_id(...items: Identified[]): Record<string, Identified> {
  const record = Object.fromEntries(items.map((item) => [item.id, item]));
  const lost = items.find((item) => record[item.id] !== item);
  if (lost) throw new Error(`Two things have the id "${lost.id}": only one of them would stay`);
  return record;
}

/** A text whose parts are fixed texts and expressions. */
export const text = (...parts: unknown[]): Stored => ({
  type: 'TextExpression',
  entries: { ...parts },
});

/** A field, or an operator with what it is given. A name alone is enough for most. */
export type Message = string | Stored;

/** A data source, then the fields and operators that are applied to it in turn. */
export const value = (source: string, properties: Stored = {}, ...messages: Message[]): Stored => ({
  type: source,
  properties,
  ...(messages.length > 0 && { next: chain(messages) }),
});

const chain = ([first, ...rest]: Message[]): Stored => ({
  type: 'Message',
  ...(typeof first === 'string' ? { name: first } : first),
  ...(rest.length > 0 && { next: chain(rest) }),
});

/** The expression with more fields and operators behind its last. */
export const followed_by = ({ next, ...link }: Stored, ...messages: Message[]): Stored => ({
  ...link,
  next: next ? followed_by(next as Stored, ...messages) : chain(messages),
});

/** What an element tells: what was typed into it, a state, a parameter. */
export const told_by = (element_id: string, ...messages: Message[]): Stored =>
  value('GetElement', { element_id }, ...messages);

export type Action = [type: string, properties?: Stored];

const steps = (id: string, actions: Action[]) => ({
  ...actions.map(([type, properties = {}], index) => ({
    id: `${id}_action_${index + 1}`,
    type,
    properties,
  })),
});

/** What answers an event of an element: actions, one after the other. */
export const workflow =
  (type: string, ending: string, prefix = '') =>
  (element_id: string, ...actions: Action[]): Identified => ({
    id: `${element_id}_${ending}`,
    type,
    properties: { element_id },
    actions: steps(prefix + element_id, actions),
  });

/** What happens when somebody taps the element: actions, one after the other. */
export const on_tap = workflow('ButtonClicked', 'tapped');
/** What happens when an input, or the choice in a list, has another value. */
export const on_change = workflow('InputChanged', 'changed');

/** What happens when the element's workflow for a tap or a change has failed. */
export const on_error = workflow('OnError', 'failed', 'failed_');

/** What other workflows of the view start by this id. */
export const custom_workflow = (id: string, ...actions: Action[]): Identified => ({
  id,
  type: 'CustomEvent',
  properties: { event_name: id },
  actions: steps(id, actions),
});

/** What the app's server does for a thing, at the times that `SetRecurringEvent` gives it. */
export const recurring_event = (id: string, type: string, ...actions: Action[]): Identified => ({
  id,
  type: 'RecurringEvent',
  properties: { event_name: id, custom_event_data_type: type },
  actions: steps(id, actions),
});

/** It runs only while the condition holds. */
export const only_if = (condition: unknown, { properties, ...workflow }: Identified) => ({
  ...workflow,
  properties: { ...(properties as Stored), condition },
});

/** Sets states that the element has of its own. */
export const set_states = (element_id: string, states: Stored, condition?: Stored): Action => [
  'SetCustomState',
  {
    element_id,
    ...(condition && { condition }),
    custom_states_values: {
      ...Object.entries(states).map(([name, value]) => ({
        custom_state: `custom.${name}`,
        value,
      })),
    },
  },
];

/** Opens another view over this one. */
export const open_view = (element_id: string, more: Stored = {}): Action => [
  'MobileNavigate',
  { element_id, navigation_type: 'stack', ...more },
];

/** Elements by id, in their order; what an element holds stands under `elements`. */
export type Elements = Record<string, Stored & { type: string; elements?: Elements }>;

export const in_order = (elements: Elements): Record<string, Identified> =>
  by_id(
    ...Object.entries(elements).map(
      ([id, { properties, elements: inside, ...element }], index) => ({
        id,
        default_name: id,
        properties: { order: index + 1, ...(properties as Stored) },
        ...(inside && { elements: in_order(inside) }),
        ...element,
      }),
    ),
  );
