import type { ElementInstance } from '@/core/element_instance';
import { evaluate_property } from '@/lang/evaluation/element_eval';

/**
 * What a screen reader calls an input, also once it is filled in: what its author wrote on it or
 * into the empty field, else how he named the element.
 */
export function input_label(
  instance: ElementInstance,
  property: 'placeholder' | 'label' = 'placeholder',
): string | undefined {
  const { element } = instance;
  const written = evaluate_property(instance, property);
  const is_of_author = written && written !== element.get_default(property);
  return (is_of_author ? written : element.json.text('name')) || written || undefined;
}

/** The same where a placeholder says what to do, as "Choose one" does. */
export const choice_label = (instance: ElementInstance): string | undefined =>
  instance.element.json.text('name') || input_label(instance);
