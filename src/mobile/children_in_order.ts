import { orders_by_layout } from '@/core/child_order';
import type { ElementInstance } from '@/core/element_instance';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { log } from '@/logger';
import { UnexpectedError } from '@/u/shared/errors';
import { own } from '@/u/shared/k_object';
import { notes_of } from './element_notes';

/** What a container holds, as it is drawn: to compare elements takes longer than to draw them. */
export interface Order {
  elements: readonly GenericElement[];
  /** Where each of them stands in the definition. */
  places: readonly number[];
}

/** A container whose children can't be put in order stays empty, and the others are drawn. */
export function children_in_order(instance: ElementInstance): ElementInstance[] {
  try {
    const { children } = instance;
    put_in_order(instance, children);
    return children;
  } catch (failure) {
    log(failure);
    return [];
  }
}

export function put_in_order(instance: ElementInstance, children: ElementInstance[]): void {
  const { element } = instance;
  const notes = notes_of(element.stored_node.definition_or_self);
  if (notes.order && follows(children, notes.order)) return;
  const layout = element.container_layout();
  const comparison = own(orders_by_layout, layout ?? '');
  if (!comparison) throw new UnexpectedError('Element has no container layout', { layout });
  const places = new Map(children.map((child, at) => [child, at]));
  children.sort(comparison);
  notes.order = {
    elements: children.map((child) => child.element),
    places: children.map((child) => places.get(child) as number),
  };
}

/** Whether the children stand in that order now. Those of a new instance stand as in the definition. */
function follows(children: ElementInstance[], { elements, places }: Order): boolean {
  const { length } = elements;
  if (children.length !== length) return false;
  let at = 0;
  while (at < length && children[at]?.element === elements[at]) at++;
  if (at === length) return true;
  const made = [...children];
  for (at = 0; at < length; at++) {
    if (made[places[at] as number]?.element !== elements[at]) return false;
  }
  for (at = 0; at < length; at++) children[at] = made[places[at] as number] as ElementInstance;
  return true;
}
