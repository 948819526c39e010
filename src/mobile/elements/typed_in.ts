import type { GenericElement } from '@/lang/elements/GenericElement';

const known = new WeakMap<GenericElement, boolean>();

/** Whether the keyboard may come up for the element, or for something in it. */
export function is_typed_in(element: GenericElement): boolean {
  const answer = known.get(element);
  if (answer !== undefined) return answer;
  // For a reusable element that holds itself.
  known.set(element, false);
  const is_typed =
    !!element.E.is_input ||
    !!element.E.is_mobile_plugin ||
    element.type() === 'WebView' ||
    element.definition_or_self.elements().to_array().some(is_typed_in);
  known.set(element, is_typed);
  return is_typed;
}
