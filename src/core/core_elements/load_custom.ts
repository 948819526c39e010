import { UnexpectedError } from '@/u/shared/errors';

/** The definition of a reusable element. None can be built yet. */
export function load_custom(custom_id: string): never {
  throw new UnexpectedError('Reusable elements are not supported', { custom_id });
}
