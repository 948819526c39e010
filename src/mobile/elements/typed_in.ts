import { registered_elements } from '@/core/core_elements/core_elements_utilities/element_registry';
import type { GenericElement } from '@/lang/elements/GenericElement';

const typed_types = ['Input', 'MultiLineInput', 'WebView'];

const known = new WeakMap<GenericElement, boolean>();

/** Whether the keyboard may come up for the element, or for something in it. */
export function is_typed_in(element: GenericElement): boolean {
  const answer = known.get(element);
  if (answer !== undefined) return answer;
  // For a reusable element that holds itself.
  known.set(element, false);
  const is_typed =
    takes_text(element) || element.definition_or_self.elements().to_array().some(is_typed_in);
  known.set(element, is_typed);
  return is_typed;
}

/** Of a built-in type the name tells it: the first view need not load what it doesn't draw. */
function takes_text(element: GenericElement): boolean {
  const type = element.type();
  if (type === 'CustomElement' || Object.hasOwn(registered_elements, type)) {
    return typed_types.includes(type);
  }
  return !!element.E.is_mobile_plugin;
}
