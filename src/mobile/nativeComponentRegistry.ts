import type { ReactNode } from 'react';
import type { ElementInstance } from '@/core/element_instance';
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

const components = new Map<string, () => NativeComponent>();

export function registerNativeComponent(type: string, component: NativeComponent): void {
  components.set(type, () => component);
}

/** For a component whose module is loaded when the first element of the type is drawn. */
export function offerNativeComponent(type: string, load: () => NativeComponent): void {
  components.set(type, load);
}

export const getNativeComponent = (type: string): NativeComponent | undefined =>
  components.get(type)?.();
