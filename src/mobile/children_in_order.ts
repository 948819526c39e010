import { orders_by_layout } from '@/core/child_order';
import type { ElementInstance } from '@/core/element_instance';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { log } from '@/logger';
import { UnexpectedError } from '@/u/shared/errors';
import { own } from '@/u/shared/k_object';
import { notes_of } from './element_notes';

/** The place of each element in its container: to compare elements takes longer than to draw them. */
export type Order = ReadonlyMap<GenericElement, number>;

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
  const { order } = notes;
  if (order && children.every((child) => order.has(child.element))) {
    const place = (child: ElementInstance) => order.get(child.element) as number;
    children.sort((a, b) => place(a) - place(b));
    return;
  }
  const layout = element.container_layout();
  const comparison = own(orders_by_layout, layout ?? '');
  if (!comparison) throw new UnexpectedError('Element has no container layout', { layout });
  children.sort(comparison);
  notes.order = new Map(children.map((child, at) => [child.element, at]));
}
