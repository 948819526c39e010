import type { ElementInstance } from '@/core/element_instance';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { compute_once, type Memory, useFollowing } from './following';

/**
 * Everything that a component needs to know of an element to draw it, computed in one run: a function
 * of its module, not made anew at each draw. It reads properties and states of the instance and of its
 * parent, and nothing that only the component knows. It is given the last look of the instance, too.
 */
export interface Look<T extends object> {
  (instance: ElementInstance, last?: T): T;
  /** Prepares a look that will never change. */
  fix?: (look: T) => T;
}

// biome-ignore lint/suspicious/noExplicitAny: looks of every kind are kept.
export type AnyLook = Look<any>;

interface Kept {
  parent: GenericElement | undefined;
  look: object;
}

/** By the function that computes them, then by element. */
const looks = new WeakMap<AnyLook, WeakMap<GenericElement, Kept>>();

/**
 * The present look of the element. What depends on nothing that can change is computed once for all
 * instances of the element, as long as they stand in the same parent element.
 */
export function useLook<T extends object>(instance: ElementInstance, look: Look<T>): T | undefined {
  const memory = memory_of(instance, look);
  return useFollowing((last) => look(instance, last), [instance, look], { memory });
}

/** Has the look ready for the first draw, if it can't change. */
export function work_out(instance: ElementInstance, look: AnyLook): void {
  const memory = memory_of(instance, look);
  if (!memory.recall()) compute_once(() => look(instance), memory);
}

function memory_of<T extends object>(instance: ElementInstance, look: Look<T>): Memory<T> {
  // The cells of a list stand for one stored element.
  const element = instance.element.stored_node;
  // All placements of a reusable element lay out alike what its definition holds.
  const parent = instance.parent()?.element.stored_node.definition_or_self;
  return {
    recall() {
      const kept = looks.get(look)?.get(element);
      return kept?.parent === parent ? (kept?.look as T | undefined) : undefined;
    },
    keep(computed) {
      const found = look.fix ? look.fix(computed) : computed;
      const by_element = looks.get(look) ?? new WeakMap<GenericElement, Kept>();
      looks.set(look, by_element.set(element, { parent, look: found }));
      return found;
    },
  };
}
