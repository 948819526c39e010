import type { ComponentType, ReactNode } from 'react';
import type { ElementInstance } from '@/core/element_instance';

/**
 * Draws elements of one type. Its children are those of the element in drawing order, unless the type
 * draws its own.
 */
export type NativeComponent = ComponentType<{ instance: ElementInstance; children?: ReactNode }>;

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
