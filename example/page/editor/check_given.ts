/*
 * Compares what an action or element is handed with what it can take, and reports a mismatch as a
 * sentence. `check_given` runs the checks for an action one after another; they share nothing but
 * the `report` callback. Elements come in through `check_data` alone. Lookup tables keyed by type
 * name the property that holds the data and say how the expected type is found, so a type without
 * an entry passes that check in silence. Where types are compared through `misfit`, its result is
 * either the problem to report or nothing.
 */
import { appquery } from '@/lang/appquery';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Expression } from '@/lang/expressions/Expression';
import { is_list, kestro_null, list_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import type { Action } from '@/lang/workflow/Action';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { own } from '@/u/shared/k_object';
import { entries_of, misfit, type Report } from './check_fields.ts';

/* What an action is given: by another type of value it does nothing, or fails. */

const ONE_THING: Record<string, string> = {
  ChangeThing: 'to_change',
  DeleteThing: 'to_delete',
  SetSlug: 'to_change',
};

type Giver = Action | GenericElement;

/**
 * The outer call fixes the property name and the inner one runs per action, so `TAKES` can hold
 * it. A chosen `custom.quote` becomes the type of a list of quotes; with nothing chosen the falsy
 * value goes through, and `check_data` then compares nothing.
 */
const list_of = (chosen: string) => (giver: Giver) => {
  const type: string | null = giver.get_static_property(chosen);
  return type && list_type(type);
};
/** The element or page that has the data from then on. */
function taker_of(giver: Giver): GenericElement | null | undefined {
  // `element_id` wins over `page`. The one string is then tried as an element id and as a page
  // name, in that order, and the first hit that exists is taken.
  const id = giver.get_static_property('element_id') ?? giver.get_static_property('page') ?? '';
  return [appquery.element(id), appquery.get_page_by_name(id)].find((one) => one?.exists());
}
const shown = (state: string) => (giver: Giver) => taker_of(giver)?.get_state_value(state).id();
const of_page = (giver: Giver) => taker_of(giver)?.get_static_property('page_item_type');

/** By which property each is given data, and the type of what it takes. */
const TAKES: Record<string, [data: string, type: (giver: Giver) => string | null | undefined]> = {
  ChangeListOfThings: ['to_change', list_of('type_to_change')],
  CopyListOfThings: ['to_copy', list_of('type_to_copy')],
  DeleteListOfThings: ['to_delete', list_of('type_to_delete')],
  DisplayGroupData: ['data_source', shown('group_data')],
  DisplayListData: ['data_source', shown('list_data')],
  ChangePage: ['data_to_send', of_page],
  Link: ['data_to_send', of_page],
};
/** They take whatever can be shown as a text. */
const TEXTS = ['to', 'cc', 'bcc', 'replyTo', 'subject', 'body', 'email', 'password'];

export function check_given(action: Action, report: Report): void {
  check_thing(action, report);
  check_data(action, report);
  if (!action.A.is_plugin) check_texts(action, report);
  if (action.type() === 'SetCustomState') check_states(action, report);
  if (action.get_static_property('custom_event')) check_parameters(action, report);
}

function check_thing(action: Action, report: Report): void {
  const thing = own(ONE_THING, action.type());
  const type = thing && action.property(thing).get_eval_value();
  if (type && is_list(type.id())) report(`it takes one thing, and not a ${type.display()}`);
}

export function check_data(giver: Giver, report: Report): void {
  // For a type that `TAKES` lacks, the empty array leaves `type_of` undefined, so `type` is
  // undefined too and `misfit` is not reached.
  const [data = '', type_of] = own(TAKES, giver.type()) ?? [];
  const type = type_of?.(giver);
  const problem = type && misfit(giver.property(data), ktypes.get(type), 'the data');
  if (problem) report(problem);
}

function check_texts(action: Action, report: Report): void {
  const { field_names } = action.A;
  if (typeof field_names !== 'object') return;
  for (const name of TEXTS.filter((one) => own(field_names, one))) {
    const text = action.property(name);
    const type = text.get_eval_value();
    // Besides empty values, one whose type is unknown passes, since nothing can be said against
    // it.
    if (text.is_empty() || type.id() === kestro_null || type.has_runmode_display()) continue;
    report(`“${name}” should be a text but right now it is a ${type.display_for_issue()}`);
  }
}

function check_states(action: Action, report: Report): void {
  const element = action.my_element();
  if (!element?.exists()) return;
  // A state can be set by the action's own pair of properties or by its list of entries. Both are
  // brought into one shape here, and a pair without a state name is skipped below.
  const values: [state: string | null, value: Expression][] = [
    [action.get_static_property('custom_state'), action.property('value')],
    ...entries_of(action, 'custom_states_values').map((one): [string | null, Expression] => [
      one.get_static_property('custom_state'),
      one.entry('value'),
    ]),
  ];
  for (const [name, value] of values) {
    const problem = name && problem_with_state(element, name, value);
    if (problem) report(problem);
  }
}

function problem_with_state(
  element: GenericElement,
  name: string,
  value: Expression,
): string | undefined {
  const state = element.element_custom_state(name);
  if (!state?.exists()) return 'the state was deleted';
  return misfit(value, ktypes.get(state.ktype()), state.display() ?? name);
}

function check_parameters(action: Action, report: Report): void {
  const event = appquery.event(action.get_static_property('custom_event') ?? '');
  const { field_names } = action.A;
  // Who waits for a change hands over the thing itself.
  const hands_over = typeof field_names === 'object' && own(field_names, 'arguments');
  if (!event?.exists() || !hands_over) return;
  const given = new Map(
    entries_of(action, 'arguments').map((one) => [
      one.get_static_property('param_id'),
      one.entry('arg_value'),
    ]),
  );
  // Goes by the parameters that the event declares, not by the arguments given, so an argument for
  // an undeclared parameter is not reported here.
  for (const { param_id, param_name, ktype_id, optional } of event.get_custom_parameters()) {
    const value = given.get(param_id);
    const name = `the parameter ${param_name ?? param_id}`;
    if (!value || value.is_empty()) {
      if (!optional) report(`${name} should not be empty`);
      continue;
    }
    const problem = misfit(value, ktypes.get(ktype_id ?? kestro_null), name);
    if (problem) report(problem);
  }
  if (leads_back(event, action)) {
    report('Custom workflows cannot call themselves (either directly or indirectly)');
  }
}

/** A run ends with an error where it comes to the same trigger again. One that begins later is a run of its own. */
function leads_back(
  event: GenericEvent,
  trigger: Action,
  seen = new Set<string | null>(),
): boolean {
  // `seen` is shared by the whole search, so a circle that leaves out `trigger` still ends. If `a`
  // starts `sent`, whose step starts `told`, whose step starts `sent` again, the search from `a`
  // meets `sent` a second time and gives false, while the steps inside the circle each find
  // themselves.
  if (!trigger.is_custom_event_trigger() || seen.has(event.id())) return false;
  seen.add(event.id());
  return event.actions().some((action: Action) => {
    if (action.id() === trigger.id()) return true;
    const next = action.is_custom_event_trigger() ? action.get_custom_event() : null;
    return !!next?.exists() && leads_back(next, trigger, seen);
  });
}
