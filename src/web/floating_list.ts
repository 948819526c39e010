import $ from 'jquery';
import type { WebElementInstance } from './instance/WebElementInstance';

/**
 * Places a list that belongs to an element, but stands at the end of the page: below the element, or
 * above it where there is more room.
 */
function place_list(instance: WebElementInstance, list: HTMLElement): void {
  const canvas = instance.drawn_node?.[0];
  if (!canvas) return;
  const { left, top, bottom, width } = canvas.getBoundingClientRect();
  // It is measured where it has the whole window: at its edge a browser would squeeze it, or widen the page.
  $(list).css({
    position: 'absolute',
    left: scrollX,
    width: 'max-content',
    minWidth: width,
    maxWidth: '100%',
  });
  const height = list.offsetHeight;
  const is_above = bottom + height > innerHeight && top > innerHeight - bottom;
  const rightmost = Math.max(0, document.documentElement.clientWidth - list.offsetWidth);
  $(list).css({
    left: Math.min(left, rightmost) + scrollX,
    // Nobody could scroll to what lies beyond the window's upper edge.
    top: (is_above ? Math.max(0, top - height) : bottom) + scrollY,
  });
}

/** Keeps it there until the function that it gives is called. */
export function follow_element(instance: WebElementInstance, list: HTMLElement): () => void {
  const place = () => place_list(instance, list);
  const sizes = new ResizeObserver(place);
  sizes.observe(list);
  addEventListener('resize', place);
  // Also of boxes around the element.
  addEventListener('scroll', place, true);
  place();
  return () => {
    sizes.disconnect();
    removeEventListener('resize', place);
    removeEventListener('scroll', place, true);
  };
}
