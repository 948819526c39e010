import { order_at_rest } from './row_order.web';

/**
 * What the list component measures in a browser; it is bundled in place of the component's own module.
 * That one looks at the screen, where a reversed list lies upside down, and takes its rows for far away.
 */
export * from '@shopify/flash-list/dist/recyclerview/utils/measureLayout.web';

/** Where the first row begins within the list. Asked whenever the list has been drawn. */
export function measureFirstChildLayout(child: HTMLElement, list: HTMLElement) {
  // What is measured stands in front of all rows.
  if (child.nextElementSibling) order_at_rest(child.nextElementSibling);
  let [x, y] = [0, 0];
  for (let at: Element | null = child; at instanceof HTMLElement && at !== list; ) {
    x += at.offsetLeft;
    y += at.offsetTop;
    at = at.offsetParent;
  }
  return { x, y, width: child.offsetWidth, height: child.offsetHeight };
}
