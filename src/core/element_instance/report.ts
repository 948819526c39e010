import type { GenericElement } from '@/lang/elements/GenericElement';
import { owner_error } from '@/logger';
import { ensure_kestro_error } from '@/u/shared/errors';

/** Tells the app's owner which element is missing, and why. */
export function report_element(
  element: GenericElement,
  step: 'made' | 'drawn',
  failure: unknown,
): void {
  owner_error(`Element could not be ${step}`, {
    display: `Element "${name_of(element)}" could not be ${step}`,
    error: ensure_kestro_error(failure),
    element_id: element.id(),
  });
}

/** What is broken may be the very definition that names the type. */
function name_of(element: GenericElement): string | null {
  try {
    return element.get_name(true);
  } catch {
    return element.id();
  }
}
