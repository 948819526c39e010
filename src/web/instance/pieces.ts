import { createSignal, getOwner, type JSX, runWithOwner } from 'solid-js';
import { returns_to_position } from '@/client/scroll_positions';
import { mustRegisterId } from '@/core/core_elements/core_elements_utilities/deferred_drawing';
import { report_element } from '@/core/element_instance/report';
import { type Key, MakeKey, WaitFor } from '@/u/shared/async/k_async';
import type { WebElementInstance } from './WebElementInstance';

/*
 * Of a long page first that is drawn which fills the window, and the rest in the frames that follow.
 * Whoever needs the page whole gets it whole: workflows, the printer, and a user who does something.
 */

/** So many elements are drawn before anybody looks how far they reach. */
const AT_ONCE = 100;
/** Milliseconds of a frame. All together takes longer the more pieces there are, so they grow. */
const FIRST_PIECE = 12;
const LONGEST_PIECE = 40;
const GROWTH = 1.5;

const needs_the_rest = ['pointerdown', 'keydown', 'beforeprint', 'visibilitychange'];

export class Pieces {
  readonly is_whole: Key = MakeKey(null, 'page is whole');
  private rest: WebElementInstance[] = [];
  private add: (children: Iterable<WebElementInstance>) => void = () => undefined;
  private is_adding = false;

  private readonly page: WebElementInstance;

  constructor(page: WebElementInstance) {
    this.page = page;
  }

  /** Makes the first piece, and gives what shows those that there are. */
  begin(draw: (child: WebElementInstance) => JSX.Element): () => JSX.Element {
    const owner = getOwner();
    const [drawn, show] = createSignal<JSX.Element[]>([]);
    const add = (children: Iterable<WebElementInstance>) => {
      const more: JSX.Element[] = [];
      for (const child of children) {
        try {
          child.start_draw_tree();
          more.push(draw(child));
        } catch (failure) {
          report_element(child.element, 'drawn', failure);
        }
      }
      show((before) => [...before, ...more]);
    };
    this.add = (children) => {
      this.is_adding = true;
      try {
        runWithOwner(owner, () => add(children));
      } finally {
        this.is_adding = false;
      }
    };
    const { children } = this.page;
    this.rest = children.filter(in_flow);
    this.add(children.filter((child) => !in_flow(child)));
    this.add(this.take(AT_ONCE));
    return drawn;
  }

  /** Once the first piece stands in the document. */
  go_on(): void {
    while (this.rest.length && !this.fills_window()) this.add(this.take(AT_ONCE));
    const end = new AbortController();
    for (const event of needs_the_rest) {
      addEventListener(event, () => this.draw_rest(), { capture: true, signal: end.signal });
    }
    WaitFor(this.is_whole, () => end.abort());
    this.page.on_destroy(() => this.end());
    let length = FIRST_PIECE;
    const draw_piece = () => {
      this.add(this.take_for(length));
      length = Math.min(length * GROWTH, LONGEST_PIECE);
      if (this.rest.length) requestAnimationFrame(draw_piece);
      else this.end();
    };
    // The next frame is the one that shows the first piece.
    requestAnimationFrame(() => requestAnimationFrame(draw_piece));
  }

  draw_rest(): void {
    if (this.is_adding) {
      queueMicrotask(() => this.draw_rest());
      return;
    }
    if (this.rest.length) this.add(this.rest.splice(0));
    this.end();
  }

  private end(): void {
    this.rest = [];
    if (!this.is_whole.is_turned()) this.is_whole.turn();
  }

  private *take(elements: number): Iterable<WebElementInstance> {
    for (let left = elements; left > 0; ) {
      const child = this.rest.shift();
      if (!child) return;
      yield child;
      left -= 1 + child.total_descendants();
    }
  }

  private *take_for(time: number): Iterable<WebElementInstance> {
    const end = performance.now() + time;
    do {
      const child = this.rest.shift();
      if (!child) return;
      yield child;
    } while (performance.now() < end);
  }

  /** Then what comes below moves nothing above it. */
  private fills_window(): boolean {
    const { drawn_node, element } = this.page;
    const { offsetHeight = 0 } = drawn_node?.[0] ?? {};
    return offsetHeight > Math.max(innerHeight, element.root()?.root_min_height() ?? 0);
  }
}

/** The others lie above the page, or are hidden. */
const in_flow = (child: WebElementInstance): boolean => child.element.added_to_container();

/** Whether nobody can tell that the end of the page comes later. */
export function may_come_in_pieces(page: WebElementInstance): boolean {
  if (document.hidden || location.hash || returns_to_position()) return false;
  const [load] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  if (load?.type !== 'navigate') return false;
  if (page.element.container_layout() !== 'column' || !page.is_visible(true)) return false;
  const { children } = page;
  return children.length > 1 && !children.some((child) => mustRegisterId(child.element_id()));
}
