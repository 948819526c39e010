import { ElementInstance } from '@/core/element_instance';
import { owner_error } from '@/logger';
import { OwnerError } from '@/u/shared/errors';

/** A workflow that goes on after the app was left has lost the element on which it began. */
export function live_element(element: unknown): ElementInstance {
  if (element instanceof ElementInstance) return element;
  owner_error('Missing element', {});
  throw new OwnerError('Missing element');
}
