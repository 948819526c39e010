import type { WebElementInstance } from '@/web/instance/WebElementInstance';

/** An element that a container places. */
export interface Placed {
  /** Once it has its node. */
  instance?: WebElementInstance;
  /** The width that the container gives it. */
  width?: number;
  told_width?: number;
  unwritten?: JQuery.PlainObject;
  is_awaited?: boolean;
}

/** Styles the element, at the latest when it is first seen. What changes until then is written once. */
export function place(element: Placed, css: JQuery.PlainObject): void {
  element.unwritten = { ...element.unwritten, ...css };
  const { instance } = element;
  if (!instance || element.is_awaited) return;
  element.is_awaited = true;
  instance.wait_for_visible_lite(() => {
    element.is_awaited = false;
    if (element.unwritten) instance.drawn_node?.css(element.unwritten);
    element.unwritten = undefined;
    const { width } = element;
    if (width === undefined || width === element.told_width) return;
    element.told_width = width;
    instance.notify_width(width);
  });
}
