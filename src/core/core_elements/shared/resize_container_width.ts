import { wait_for_updates } from '@/u/shared/async/autorun';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';

const in_pixels = (text: string): number => Number.parseFloat(text) || 0;
const paddings = ({ paddingLeft, paddingRight }: CSSStyleDeclaration): number =>
  in_pixels(paddingLeft) + in_pixels(paddingRight);

/**
 * What borders and paddings leave of a width. It reads only what was written on the node: whoever
 * measures has the browser lay out the whole page, and that for each container anew.
 */
export function width_left(canvas: JQuery | undefined, width: number): number {
  const style = canvas?.[0]?.style;
  if (!style) return width;
  const left = style.borderLeftStyle && in_pixels(style.borderLeftWidth);
  const right = style.borderRightStyle && in_pixels(style.borderRightWidth);
  return Math.max(0, width - (left || 0) - (right || 0) - paddings(style));
}

/** The same, measured. Nothing for a node without room in the document. */
const measured_width = (node: HTMLElement | undefined): number =>
  node?.clientWidth ? node.clientWidth - paddings(node.style) : 0;

/** Lays out anew what an element of an older page holds, for the width that the element has now. */
export function resize_container_width(instance: WebElementInstance, width?: number): void {
  const { element } = instance;
  const follows_page = !!element.root()?.use_responsive_algorithm();
  const lay_out = (inner: number) => {
    if (inner) instance.child_container?.resize_width(inner);
  };
  if (!follows_page) {
    lay_out(element.get_width());
    return;
  }
  const first = width_left(instance.drawn_node, width ?? instance._dimension_box('width'));
  lay_out(first);
  // What it couldn't foresee shows once the page is laid out.
  instance._set_immediate(() =>
    wait_for_updates(() => {
      const measured = measured_width(instance.drawn_node?.[0]);
      if (Math.abs(measured - first) > 1) lay_out(measured);
    }),
  );
}
