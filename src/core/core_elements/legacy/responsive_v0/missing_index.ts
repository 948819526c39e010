/*
 * Builds the error for an element without a responsive index and returns it, leaving the throw to
 * the caller.
 */
import { or_throw } from '@/lib';
import { OwnerError } from '@/u/shared/errors';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';

/** The editor didn't work out where the element stands. */
export function missing_index(instance: WebElementInstance): OwnerError {
  const element_id = instance.element_id();
  const element = or_throw().app().by_id(element_id);
  // Only an element that still exists can be named; otherwise the owner gets a general text
  // without a name.
  const display = element?.exists()
    ? `Could not draw element ${element.display()} on ${element.root()?.display()}, please make some changes to it or recreate it in the editor and retry`
    : 'Could not draw an element on the page, please ask the Kestro team for guidance';
  return new OwnerError('Missing responsive index', {
    element_id,
    user_level: 'owner_error',
    display,
  });
}
