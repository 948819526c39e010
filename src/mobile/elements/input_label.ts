import type { ElementInstance } from '@/core/element_instance';
import { read } from '../styles/rules';

/**
 * What a screen reader calls an input, also once it is filled in: what its author wrote on it or
 * into the empty field, else how he named the element.
 */
export function input_label(
  instance: ElementInstance,
  property: 'placeholder' | 'label' = 'placeholder',
): string | undefined {
  const { element } = instance;
  const written = read(instance, property);
  const is_of_author = written && written !== element.get_default(property);
  return (is_of_author ? written : element.json.text('name')) || written || undefined;
}
