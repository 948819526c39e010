/** How far the page's first draw has come. */
export type DrawPhase = 'NotStarted' | 'InitialDraw' | 'PostInitialDraw';

/** Why an element is drawn now, though it might wait until somebody sees it. */
export type DrawReason =
  | 'Unknown'
  | 'DeferFlagOff'
  | 'VisibleOnPageLoad'
  | 'BecameVisible'
  | 'CantDefer'
  | 'NeedsChildrenSize'
  | 'SizeNeeded';

/**
 * `Drawn` is the one event that is also counted by reason; the others only add to the lifecycle
 * counter.
 */
export type LifecycleEvent = 'Constructed' | 'Registered' | 'Drawn';

/**
 * Counts per key and keeps the sum of all amounts in `total`, so the sum needs no walk through the
 * map. Both change together in `add`; a key that was never added reads as 0.
 */
class Counter<K extends string> {
  private readonly counts = new Map<K, number>();
  total = 0;

  add(key: K, amount = 1): void {
    this.counts.set(key, this.get(key) + amount);
    this.total += amount;
  }
  get(key: K): number {
    return this.counts.get(key) ?? 0;
  }
}

/** For the console, too. */
export const counts = {
  lifecycle: new Counter<LifecycleEvent>(),
  elements: {
    initially_drawn: new Counter<DrawReason>(),
    initially_deferred: new Counter<string>(),
    eventually_drawn: new Counter<DrawReason>(),
  },
};
if (globalThis.window) Object.assign(globalThis.window, { element_performance_counts: counts });

/** Those drawn, by type. */
export const element_counts = { element_instances: new Counter<string>() };

/**
 * Phase and reason are shared by the whole module: the recording functions read them at the moment
 * of the event, so whoever draws must set them beforehand.
 */
let draw_phase: DrawPhase = 'NotStarted';
let draw_reason: DrawReason = 'VisibleOnPageLoad';

export const get_current_phase = (): DrawPhase => draw_phase;

export function record_lifecycle(event: LifecycleEvent, amount = 1): void {
  counts.lifecycle.add(event, amount);
  if (event !== 'Drawn') return;
  const { initially_drawn, eventually_drawn } = counts.elements;
  // Everything outside the first draw counts as eventual, even before it has started. Three
  // elements drawn during it for `CantDefer` add 3 to `Drawn` and 3 to that reason in
  // `initially_drawn`.
  const drawn = draw_phase === 'InitialDraw' ? initially_drawn : eventually_drawn;
  drawn.add(draw_reason, amount);
}

export function record_defer(key: string): void {
  if (draw_phase === 'InitialDraw') counts.elements.initially_deferred.add(key);
}

/**
 * Calls may nest: the outer reason returns when the inner draw ends or throws. The reason holds
 * for synchronous work only, since a returned promise settles after it has been put back.
 */
export function with_draw_reason<T>(reason: DrawReason, draw: () => T): T {
  const before = draw_reason;
  draw_reason = reason;
  try {
    return draw();
  } finally {
    draw_reason = before;
  }
}

interface DrawLabels {
  deferred_drawing_enabled: boolean;
  elements_initially_drawn?: number;
  elements_initially_deferred?: number;
  elements_drawn_because_visible?: number;
  elements_drawn_because_undeferrable?: number;
  elements_drawn_because_size?: number;
}

/** Draws a page for the first time, and tells what was drawn then. */
export function measure_initial_draw(
  { deferred_drawing_enabled = false }: { deferred_drawing_enabled?: boolean },
  draw: () => void,
): DrawLabels {
  draw_phase = 'InitialDraw';
  draw_reason = 'VisibleOnPageLoad';
  try {
    draw();
  } finally {
    // Also done when the draw throws; otherwise later draws would still be counted as initial
    // ones.
    draw_phase = 'PostInitialDraw';
    draw_reason = 'Unknown';
  }
  if (!deferred_drawing_enabled) return { deferred_drawing_enabled };
  // These are running totals, which nothing here sets back to zero. The three reasons need not add
  // up to the total, because draws for `SizeNeeded`, for instance, count in the total alone.
  const { initially_drawn, initially_deferred } = counts.elements;
  return {
    deferred_drawing_enabled,
    elements_initially_drawn: initially_drawn.total,
    elements_initially_deferred: initially_deferred.total,
    elements_drawn_because_visible: initially_drawn.get('VisibleOnPageLoad'),
    elements_drawn_because_undeferrable: initially_drawn.get('CantDefer'),
    elements_drawn_because_size: initially_drawn.get('NeedsChildrenSize'),
  };
}
