import { NOT_STATIC_PROP } from '@/constants/elements';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { State } from '@/lang/elements/State';
import type { Style } from '@/lang/elements/Style';
import { stored_property } from '@/lang/elements/stored_places';
import { get_static, is_static } from '@/lang/expressions/static_values';
import { is } from '@/lang/nodes';
import { type ReadProperty, wait_for_fonts } from './fonts';
import type { Instance } from './instance';
import { is_state_on } from './instance_watchers';
import { eval_property } from './node_eval';
import { get_mapped_property, map_property } from './property_mapping';

/**
 * The value of an element's property: that of the last state which is on, else the style's or the
 * element's own. `states` are those of the style, then those of the element, that set the property;
 * `static_value` is the element's own value, or absent where its style gives the value. `read` reads the properties that tell a
 * text's font.
 */
export function run_eval(
  name: string,
  style: Style | null,
  states: readonly State[],
  static_value: AuthorValue,
  instance: Instance,
  element: GenericElement,
  read: ReadProperty,
): AuthorValue {
  const value = choose_value(name, style, states, static_value, instance, element);
  if (name === 'text' || name === 'html') wait_for_fonts(instance, read);
  return value ?? null;
}

function choose_value(
  name: string,
  style: Style | null,
  states: readonly State[],
  static_value: AuthorValue,
  instance: Instance,
  element: GenericElement,
): AuthorValue {
  // Every state is asked: the property has to be evaluated again when any of them turns.
  let winner: State | undefined;
  for (const state of states) if (is_state_on(instance, state)) winner = state;
  if (winner) {
    const versions = [element.element_version(false), element.element_version(true)] as const;
    const old_name = is(winner, 'StyleState') ? null : get_mapped_property(...versions, name);
    const stored_name = old_name ?? name;
    if (
      !winner.property(stored_name).is_empty() ||
      element.field(stored_name)?.allow_empty_condition
    ) {
      const value = eval_property(winner, stored_name, instance.prop_eval_context(true));
      return old_name ? map_property(...versions, name, value) : value;
    }
  }
  if (style && static_value === undefined) return static_value_of_style(style, name);
  if (static_value !== NOT_STATIC_PROP) return static_value;
  const context = instance.prop_eval_context(true);
  return eval_property(element, name, context, null, element.get_default(name));
}

/** Nothing evaluates the expressions of a style: a value that isn't static counts as none. */
export function static_value_of_style(style: Style, name: string): AuthorValue {
  const stored = stored_property(style, name);
  return is_static(stored) ? (get_static(stored) ?? style.get_static_property(name)) : null;
}
