/*
 * Works out what the editor shows for a property without evaluating its data: a fixed value as it
 * is, an expression as a description, and the default where nothing is set. The deciding
 * expression is picked first, from the states of the style and the element or else from the stored
 * property, and is then turned into something to show. The border and container widths are built
 * on the same path, but without an instance, so for them a state counts if it is switched on in
 * the editor.
 */
import type { EditorLib } from '@/editor/host';
import type { EvalContext } from '@/lang/contracts/context';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { State } from '@/lang/elements/State';
import type { Expression } from '@/lang/expressions/Expression';
import { or_throw } from '@/lib';
import type { Instance } from './instance';
import { evaluate_state_condition } from './node_eval';

/** The value of a property as the editor shows it: dynamic parts appear as their description. */
export function edit_eval(
  name: string,
  instance: Instance | null,
  element: GenericElement = (instance as Instance).element,
): AuthorValue {
  // Words can't serve as a colour, so a dynamic colour falls back to its default, and an
  // expression that doesn't give text shows as null.
  const expression = shown_expression(name, instance, element);
  const otherwise = () => element.get_default(name) ?? null;
  if (expression.is_empty()) return otherwise();
  if (expression.is_static()) return expression.get_static();
  const { editor, dynamic } = element.field(name) ?? {};
  if (editor === 'Color' && dynamic) return otherwise();
  if (!expression.get_eval_value().matches('text')) return null;
  return expression.get_tree_display(name === 'html' && element.type() === 'HTML');
}

/** That of the last state which is on and sets the property, else the style's or the element's own. */
function shown_expression(
  name: string,
  instance: Instance | null,
  element: GenericElement,
): Expression {
  const style = element.style_of_property(name);
  const context = instance && state_context(instance, element);
  const is_on = (state: State) =>
    context ? evaluate_state_condition(state, context) : element.is_on_edit_mode(state);
  // The style's states come first in the list, so that the search from the end lets any matching
  // state of the element win over them.
  const winner = [...(style?.states() ?? []), ...element.states()].findLast(
    (state) => state.property_names().includes(name) && is_on(state),
  );
  if (winner) return winner.property(name);
  return (element.deciding_style(name) ?? element).property(name);
}

/** Where the author tries the conditions out instead of switching states on. */
function state_context(instance: Instance, element: GenericElement): EvalContext | null {
  const { design_tab } = or_throw() as Partial<EditorLib>;
  const tries_out =
    instance.responsive_mode() ||
    ((instance.edit_mode() || instance.reusable_edit_mode()) &&
      element.is_responsive_v1() &&
      design_tab?.responsive_mode_box?.() === 'responsive');
  // Null sends the caller back to the states switched on by hand.
  const context = (tries_out && design_tab?.get_state_eval_context?.()) || null;
  // This writes into the context object it was given, replacing any element that stood there.
  return context && (Object.assign(context, { element: instance }) as EvalContext);
}

const sides = ['left', 'right', 'bottom', 'top'] as const;
type Side = (typeof sides)[number];

/** In pixels. */
export function get_border_widths(element: GenericElement): Record<Side, number> {
  // With no instance the element must be passed, as the default for that parameter would read it
  // from null.
  const value = (name: string) => edit_eval(name, null, element);
  const has_own_sides = value('four_border_style') === true;
  const width = (side: Side) => {
    const suffix = has_own_sides ? `_${side}` : '';
    const style = value(`border_style${suffix}`);
    return style === undefined || style === 'none' ? 0 : (value(`border_width${suffix}`) ?? 0);
  };
  return Object.fromEntries(sides.map((side) => [side, width(side)])) as Record<Side, number>;
}

/** What a container has room for, in pixels. */
export function get_container_width(element: GenericElement): number {
  // The function is called apart from `E`, so it can't rely on `this`.
  const { get_container_width: by_type } = element.E;
  if (by_type) return by_type(element);
  const { left, right } = get_border_widths(element);
  return element.get_width() - left - right;
}
