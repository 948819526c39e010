import type { WebElementInstance } from './instance/WebElementInstance';

/*
 * What floats at the upper or the lower edge of the window lies over the page. Whoever goes through the page
 * by keys, or is led to a field, is to see where he is: the browser keeps these edges clear when it scrolls.
 */

type Edge = 'top' | 'bottom';

const bars = new Map<Element, Edge>();

/**
 * Pixels of the window that are covered there. What is higher than a third of it is no bar, nor is a round
 * button in a corner: it hides little, and for its sake no page should move.
 */
export function covered(edge: Edge): number {
  const heights = [...bars].map(([node, place]) => {
    const { top, bottom, width } = node.getBoundingClientRect();
    const end = edge === 'top' ? bottom : innerHeight - top;
    return place === edge && width > innerWidth / 2 && end < innerHeight / 3 ? end : 0;
  });
  return Math.max(0, ...heights);
}

function tell_browser(): void {
  const { style } = document.documentElement;
  for (const edge of ['top', 'bottom'] as const) {
    const pixels = covered(edge);
    style.setProperty(`scroll-padding-${edge}`, pixels ? `${pixels}px` : '');
  }
}

/** For as long as the element is there. */
export function follow_bar(instance: WebElementInstance, edge: Edge): void {
  const node = instance.drawn_node?.[0];
  if (!node) return;
  bars.set(node, edge);
  const observer = new ResizeObserver(tell_browser);
  observer.observe(node);
  instance.on_destroy(() => {
    observer.disconnect();
    bars.delete(node);
    tell_browser();
  });
}
