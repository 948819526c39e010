import type { ReactNode } from 'react';
import type { ElementInstance } from '@/core/element_instance';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { AnyLook } from './hooks/look';

/**
 * Draws elements of one type. Its children are those of the element in drawing order, unless the type
 * draws its own.
 */
export interface NativeComponent {
  (props: { instance: ElementInstance; children?: ReactNode }): ReactNode;
  /** What it asks of each element, so that it can be worked out before a view opens. */
  looks?: readonly AnyLook[];
  /** Draws an element that never changes without a component; nothing for any other. */
  draw_fixed?(
    instance: ElementInstance,
    draw_children: () => ReactNode,
    key: string | undefined,
  ): ReactNode;
}

type Load = (element: GenericElement) => NativeComponent;

const components = new Map<string, Load>();

export function registerNativeComponent(type: string, component: NativeComponent): void {
  components.set(type, () => component);
}

/** For a component whose module is loaded when the first element of the type is drawn. */
export function offerNativeComponent(type: string, load: Load): void {
  components.set(type, load);
}

export function getNativeComponent(element: GenericElement): NativeComponent | undefined {
  const type = element.E.is_mobile_plugin ? 'PluginElement' : element.type();
  return components.get(type)?.(element);
}
