import type { ElementInstance } from '@/core/element_instance';
import type { Target } from './auto_binding';

/** What somebody types into a field of a web page, which tells of it only when he pauses. */
interface Typing {
  /** For which thing it is meant: another one may be shown there before it is told. */
  target: Target | undefined;
  tell_now(): void;
}

/** By the inputs in which somebody types at the moment. */
export const typing = new WeakMap<ElementInstance, Typing>();

/**
 * Inputs with changes that nobody has submitted, each with the place for which they are meant: a
 * list that changes may show another thing there before the user is done.
 */
export const pending = new WeakMap<ElementInstance, Target | undefined>();

/** Has the fields of a web page tell at once what was typed: the page may be about to close. */
export const tell_all_typed = new Set<() => void>();
