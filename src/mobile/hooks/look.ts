import type { ElementInstance } from '@/core/element_instance';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { type Memory, useFollowing } from './following';

interface Kept {
  parent: GenericElement | undefined;
  look: object;
}

// biome-ignore lint/suspicious/noExplicitAny: looks of every kind are kept.
type Compute = (instance: ElementInstance, last?: any) => object;

/** By the function that computes them, then by element. */
const looks = new WeakMap<Compute, WeakMap<GenericElement, Kept>>();

/**
 * Everything that a component needs to know of an element to draw it, computed in one run. What
 * depends on nothing that can change is computed once for all instances of the element, as long as
 * they stand in the same parent element.
 *
 * `compute` is a function of its module, not made anew at each draw. It reads properties and states
 * of the instance and of its parent, and nothing that only the component knows. It is given the last
 * look of the instance, too. `fix` prepares a look that will never change.
 */
export function useLook<T extends object>(
  instance: ElementInstance,
  compute: (instance: ElementInstance, last?: T) => T,
  fix?: (look: T) => T,
): T | undefined {
  const memory = memory_of(instance, compute, fix);
  return useFollowing((last) => compute(instance, last), [instance, compute], { memory });
}

function memory_of<T extends object>(
  instance: ElementInstance,
  compute: Compute,
  fix?: (look: T) => T,
): Memory<T> {
  // The cells of a list stand for one stored element.
  const element = instance.element.stored_node;
  // All placements of a reusable element lay out alike what its definition holds.
  const parent = instance.parent()?.element.stored_node.definition_or_self;
  return {
    recall() {
      const kept = looks.get(compute)?.get(element);
      return kept?.parent === parent ? (kept?.look as T | undefined) : undefined;
    },
    keep(computed) {
      const look = fix ? fix(computed) : computed;
      const by_element = looks.get(compute) ?? new WeakMap<GenericElement, Kept>();
      looks.set(compute, by_element.set(element, { parent, look }));
      return look;
    },
  };
}
