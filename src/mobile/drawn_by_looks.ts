import type { ReactNode } from 'react';
import type { ElementInstance } from '@/core/element_instance';
import { type AnyLook, type Found, fixed_look, useLooks } from './hooks/look';
import type { NativeComponent } from './nativeComponentRegistry';
import { with_size } from './styles/element_look';

/** Uses no hook, so that it can draw within the component that draws what holds the element. */
export type Draw<L extends readonly AnyLook[], More = ReactNode> = (
  instance: ElementInstance,
  looks: Found<L>,
  more: More,
  key?: string,
) => ReactNode;

/**
 * A component that needs nothing but looks, and what the element holds. It follows the looks that can
 * change. An element whose looks can't change is drawn without it.
 */
export function drawn_by_looks<const L extends readonly AnyLook[]>(
  looks: L,
  draw: Draw<L>,
): NativeComponent {
  const Component: NativeComponent = ({ instance, children }) =>
    with_size(instance, draw(instance, useLooks(instance, looks), children));
  Component.looks = looks;
  Component.draw_fixed = (instance, draw_children, key) => {
    const found = looks.map((look) => fixed_look(instance, look));
    return found.every(Boolean)
      ? draw(instance, found as Found<L>, draw_children(), key)
      : undefined;
  };
  return Component;
}
