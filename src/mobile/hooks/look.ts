import type { ElementInstance } from '@/core/element_instance';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { without_changing } from '@/lang/evaluation/element_eval';
import { notes_of } from '../element_notes';
import { follows_content } from '../follows_content';
import { compute_once, type Memory, useFollowing } from './following';

/**
 * Everything that a component needs to know of an element to draw it, computed in one run: a function
 * of its module, not made anew at each draw. It reads properties and states of the instance and of its
 * parent, and nothing that only the component knows. It is given the last look of the instance, too.
 */
export interface Look<T extends object> {
  (instance: ElementInstance, last?: T): T;
  /** What is known of it, by element. */
  known?: WeakMap<GenericElement, Known>;
}

// biome-ignore lint/suspicious/noExplicitAny: looks of every kind are kept.
export type AnyLook = Look<any>;

export type Found<L extends readonly AnyLook[]> = {
  [place in keyof L]: L[place] extends Look<infer T> ? T | undefined : never;
};

interface Known {
  parent: object | undefined;
  /** Nothing where it can change. */
  look: object | undefined;
}

/**
 * The present look of the element. What depends on nothing that can change is computed once for all
 * instances of the element, as long as they stand in the same parent element.
 */
export function useLook<T extends object>(instance: ElementInstance, look: Look<T>): T | undefined {
  const memory = memory_of(instance, look);
  return useFollowing((last) => look(instance, last), [instance, look], { memory });
}

/** The same for several. The list of them is always the same. */
export const useLooks = <L extends readonly AnyLook[]>(instance: ElementInstance, looks: L) =>
  looks.map((look) => useLook(instance, look)) as Found<L>;

/** The look of the element if it can't change, for those that are drawn without hooks. */
export function fixed_look<T extends object>(
  instance: ElementInstance,
  look: Look<T>,
): T | undefined {
  const known = look.known?.get(instance.element.stored_node);
  if (known && known.parent === holder_of(instance)) return known.look as T | undefined;
  const memory = memory_of(instance, look);
  if (!compute_once(() => without_changing(() => look(instance)), memory)) {
    remember(instance, look, undefined);
  }
  return memory.recall();
}

function known_look<T extends object>(instance: ElementInstance, look: Look<T>): T | undefined {
  const known = look.known?.get(instance.element.stored_node);
  return known?.look && known.parent === holder_of(instance) ? (known.look as T) : undefined;
}

const memory_of = <T extends object>(instance: ElementInstance, look: Look<T>): Memory<T> => ({
  recall: () => known_look(instance, look),
  keep: (found) => remember(instance, look, found),
});

function remember(instance: ElementInstance, look: AnyLook, found: object | undefined): void {
  look.known ??= new WeakMap();
  // The cells of a list stand for one stored element.
  look.known.set(instance.element.stored_node, { parent: holder_of(instance), look: found });
}

/**
 * In what a look holds. All placements of a reusable element lay out alike what its definition holds, but for
 * those that are as wide as their content: there the notes of the parent element stand for it.
 */
export function holder_of(instance: ElementInstance): object | undefined {
  const parent = instance.parent();
  const holder = parent?.element.stored_node.definition_or_self;
  const is_placed = !!holder && !!instance.element.root()?.is_custom_definition();
  return is_placed && follows_content(parent) ? notes_of(holder) : holder;
}
