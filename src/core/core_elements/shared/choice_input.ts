/*
 * Gathers the members that inputs with one choice out of several share, built on the dropdown
 * helpers for type, list and display. Starting content is checked against the list before it is
 * accepted, and `register` keeps checking later: when a choice the user made drops out of the
 * list, the input is told to reset. Both checks go through `_choice_list_contains`, so they agree
 * on what counts as a choice.
 */
import type { ElementInstance } from '@/core/element_instance';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import { Watcher } from '@/u/shared/async/autorun';
import {
  _get_display_option,
  _get_raw_choice_list_dropdown,
  _get_raw_ktype_dropdown,
} from './dropdowns';
import { injects_into } from './injected_value';
import { bound_field_or, has_value } from './inputs/starting_content';

const starting_choice = bound_field_or((instance) => evaluate_property(instance, 'default'));

/**
 * Naming `choice_input` before its declaration works because this body runs later, when the object
 * exists.
 */
const get_list = (instance: ElementInstance): AuthorValue =>
  _get_raw_choice_list_dropdown(instance, choice_input);

function _choice_list_contains(instance: ElementInstance, choice: AuthorValue): boolean {
  const type = ktypes.get(_get_raw_ktype_dropdown(instance.element));
  return get_list(instance).contains(choice, type);
}

/** What inputs have in common whose user takes one of several choices. */
export const choice_input: Partial<ElementDefinition> = {
  _get_raw_ktype: _get_raw_ktype_dropdown,
  _get_raw_choice_list: get_list,
  _choice_list_contains,
  _get_display_option,
  get_injected_ktype: (element) => element.get_static_property('dynamic_type'),
  get_injected_display: () => 'Current option',
  use_injected_datasource: injects_into('option_display_expression'),

  get_state_value: (element, state) =>
    state === 'value' ? _get_raw_ktype_dropdown(element) : undefined,
  get_starting_content(instance) {
    const value = starting_choice(instance);
    const is_number = _get_raw_ktype_dropdown(instance.element) === 'number';
    // Text for a number list is parsed by locale first: '3.5' becomes 3.5 and can match the list
    // 1, 2, 3.5.
    const choice =
      is_number && typeof value === 'string' ? or_throw().locale().parse_float(value) : value;
    // A default of 3 with the choices 1 and 2 starts as null.
    return choice != null && _choice_list_contains(instance, choice) ? choice : null;
  },
  content_validated: has_value,
  register(instance) {
    const has_lost_choice = () => {
      // Content the user hasn't changed is left alone, and an emptied input has nothing to lose.
      if (!instance.state('has_been_changed')) return false;
      const choice = instance.state('value');
      return choice !== null && !_choice_list_contains(instance, choice);
    };
    const watcher = Watcher(has_lost_choice);
    watcher.on_condition(true, () => instance.message('reset_input'));
    // Tied to the instance, so the watcher doesn't outlive it and send messages to a destroyed
    // input.
    instance.on_destroy(() => watcher.destroy());
  },
};
