import { type Accessor, createEffect, createSignal, onCleanup } from 'solid-js';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';

type Direction = 'vertical' | 'horizontal' | 'flex_row';

interface Options {
  /** Scrolls, or lies in a page that does. */
  scroller: WebElementInstance;
  direction: () => Direction;
  /** Cells beside each other, across the direction. */
  across: () => number;
  first_cell: () => WebElementInstance | undefined;
  /** How many cells fill what can be seen. */
  guess: () => number;
  /** Of the cells on show; the answer is worked out anew when it changes. */
  count: Accessor<number>;
  /** Is given what tells how many more cells it takes: a computation, since it reads the element. */
  ask(count_missing: () => number): void;
}

/** Cells are made so many visible lengths ahead, and two rows more. */
const LENGTHS_AHEAD = 3;
const MORE_ROWS = 2;

/**
 * An observer for the last cell: as soon as it comes within one visible length, more are asked for.
 * Nothing while there is no cell.
 */
export function create_scroll_trigger(
  options: Options,
): Accessor<IntersectionObserver | undefined> {
  const { scroller, direction, count } = options;
  const [root, set_root] = createSignal<Element | 'page'>();
  const [observer, set_observer] = createSignal<IntersectionObserver>();

  // An effect, so that the cells stand in the document when it measures.
  createEffect(() => {
    const node = scroller.drawn_node?.[0];
    if (!count() || !node) set_root(undefined);
    else set_root(overflows(node, direction()) ? node : 'page');
  });
  createEffect(() => {
    const chosen = root();
    if (!chosen) return set_observer(undefined);
    const is_page = chosen === 'page';
    const hear = ([entry]: IntersectionObserverEntry[]) => {
      if (entry?.isIntersecting) options.ask(() => missing_cells(options, is_page));
    };
    const made = new IntersectionObserver(hear, {
      root: is_page ? null : chosen,
      rootMargin: '100%',
      // Something between the list and the page may scroll, too.
      scrollMargin: '100%',
    } as IntersectionObserverInit);
    set_observer(made);
    onCleanup(() => made.disconnect());
  });
  return observer;
}

const overflows = (node: Element, direction: Direction): boolean =>
  direction === 'horizontal'
    ? node.scrollWidth > node.clientWidth
    : node.scrollHeight > node.clientHeight;

function missing_cells(options: Options, page_scrolls: boolean): number {
  const is_horizontal = options.direction() === 'horizontal';
  const node = options.scroller.drawn_node?.[0];
  const cell = options.first_cell()?.drawn_node?.[0]?.getBoundingClientRect();
  const length = (is_horizontal ? cell?.width : cell?.height) ?? 0;
  // A cell that has no size yet tells nothing.
  if (!node || length < 1) return Math.max(options.guess(), 1);
  const wanted = is_horizontal
    ? wanted_width(node, page_scrolls)
    : wanted_height(node, page_scrolls);
  const rows = Math.ceil(Math.max(wanted / length, 1)) + MORE_ROWS;
  return rows * Math.max(options.across(), 1);
}

function wanted_height(node: Element, page_scrolls: boolean): number {
  if (page_scrolls) return LENGTHS_AHEAD * innerHeight - node.getBoundingClientRect().bottom;
  return LENGTHS_AHEAD * node.clientHeight - (node.scrollHeight - node.scrollTop);
}

/** A page rarely goes on far to the side. */
function wanted_width(node: Element, page_scrolls: boolean): number {
  if (page_scrolls) return (LENGTHS_AHEAD - 1) * innerWidth - node.getBoundingClientRect().right;
  // Where people write from right to left, it scrolls to negative places.
  return LENGTHS_AHEAD * node.clientWidth - (node.scrollWidth - Math.abs(node.scrollLeft));
}
