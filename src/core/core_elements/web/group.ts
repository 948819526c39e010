/*
 * Gives a container its empty box and uses the canvas itself as the place for its children. A new
 * width is passed on once the children are drawn, since `notify_width` waits for their key first.
 */
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { WaitFor } from '@/u/shared/async/k_async';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { resize_container_width } from '../shared/resize_container_width';

/** A box that holds others, where no component draws it. */
export const container_hooks: Partial<ElementDefinition> = {
  get_html: () => '<div></div>',
  get_children_canvas: ({ canvas }: WebElementInstance) => canvas,
  notify_width(instance: WebElementInstance, width: number) {
    WaitFor(instance.get_children_drawn_key(), () => resize_container_width(instance, width));
  },
};
