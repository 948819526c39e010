import type {
  PropertyApplication,
  TransitionProperties,
} from '@/core/property_applications/PropertyApplication';
import type { GenericElement } from '@/lang/elements/GenericElement';

/** The CSS text of the element's transitions, given what each of its fields moves. */
export function transition_text(element: GenericElement, moved_by: TransitionProperties): string {
  return Object.entries(moved_by)
    .flatMap(([field, names]) => {
      const transition = element.transition(field);
      if (!transition?.exists()) return [];
      const movement = `${transition.duration()}ms ${transition.fn()}`;
      return [names].flat().map((name) => `${name} ${movement}`);
    })
    .join(', ');
}

/** The part of an application; empty when the element moves none of its fields. */
export function get_transition_styling(
  { transition_properties = {}, transition_conditions = {} }: PropertyApplication,
  element: GenericElement,
): string {
  const all =
    typeof transition_properties === 'function'
      ? transition_properties(element)
      : transition_properties;
  const allowed = Object.entries(all).filter(
    ([field]) => transition_conditions[field]?.(element) !== false,
  );
  return transition_text(element, Object.fromEntries(allowed));
}

const names = [
  ...['-webkit-transition', '-moz-transition', '-o-transition', '-ms-transition'],
  'transition',
];

/** Under each name that some browser gives it. */
export const transition_style = (texts: readonly string[]): Record<string, string> => {
  const text = texts.filter(Boolean).join(', ');
  return text ? Object.fromEntries(names.map((name) => [name, text])) : {};
};
