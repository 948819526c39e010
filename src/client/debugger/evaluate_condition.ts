/*
 * Decides whether a condition holds for a target, going through its parts and stopping at the
 * first that fails. A string names a property, alone or as "name is value". Values are evaluated
 * only for a shown instance when asked for; otherwise they are read statically, from the style or
 * the element.
 */
import { VERSION_STYLE_OVERRIDES } from '@/constants/elements';
import { ElementInstance } from '@/core/element_instance';
import type { Condition } from '@/lang/contracts/fields';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { is } from '@/lang/nodes';

/** Whether a field applies to an instance, or to a node of the app's definition. */
export function evaluate_condition(
  condition: Condition,
  target: AuthorValue,
  evaluate = false,
): boolean {
  if (!condition) return true;
  for (const test of Array.isArray(condition) ? condition : [condition]) {
    if (typeof test === 'function') return test((evaluate && target.element) || target);
    const [name = '', expected] = test.split(' is ');
    const value = value_of(name, target, evaluate);
    // A bare name needs a truthy value other than 'none'. The word false after "is" stands for the
    // boolean.
    const holds =
      expected === undefined
        ? !!value && value !== 'none'
        : value === (expected === 'false' ? false : expected);
    if (!holds) return false;
  }
  return true;
}

function value_of(name: string, target: AuthorValue, evaluate: boolean): AuthorValue {
  const is_shown = target instanceof ElementInstance;
  const value = evaluate && is_shown ? evaluate_property(target, name) : static_value(name, target);
  // A state without a value of its own falls back to its context element's static one.
  const is_missing = value == null;
  return is_missing && is(target, 'State')
    ? target.context_element().get_static_property(name, true)
    : value;
}

/** The style's where it decides, else the element's own. */
function static_value(name: string, target: AuthorValue): AuthorValue {
  const node = target.element ?? target;
  const style = node.is_styleable_property?.(name) ? node.get_style_if_exists() : null;
  // Below VERSION_STYLE_OVERRIDES the style wins even over a value set on the element.
  const is_left_to_style =
    style &&
    (node.element_version() < VERSION_STYLE_OVERRIDES || node.property(name).json.raw() == null);
  return (is_left_to_style ? style : node).get_static_property(name, true);
}
