/** An element that others move down, and that moves others. */
export interface Pushed {
  pushes?: string[];
  pushed_by?: string[];
  /** How far it stands below its drawn place. */
  top_delta?: number;
}

interface Rules<E extends Pushed> {
  elements: Readonly<Record<string, E>>;
  /** How much higher it is than it was drawn. */
  growth(element: E): number;
  moved(element: E): void;
  /** Nothing stands below it. */
  ends(element: E): void;
  /** All that it pushes stands in its place. */
  settled?(element: E): void;
}

/** Moves what stands below the element, as far as it has to. */
export function push_below<E extends Pushed>(element: E, rules: Rules<E>): void {
  if (!element.pushes?.length) rules.ends(element);
  for (const id of element.pushes ?? []) {
    const below = rules.elements[id];
    if (!below) continue;
    const top_delta = lowest_shift(below.pushed_by, rules);
    if (top_delta === (below.top_delta ?? 0)) continue;
    below.top_delta = top_delta;
    rules.moved(below);
    push_below(below, rules);
  }
  rules.settled?.(element);
}

/** How far the lower edge has moved of the element that moved furthest down. */
export function lowest_shift<E extends Pushed>(
  ids: readonly string[] = [],
  { elements, growth }: Pick<Rules<E>, 'elements' | 'growth'>,
): number {
  const shifts = ids.flatMap((id) => {
    const element = elements[id];
    return element ? growth(element) + (element.top_delta ?? 0) : [];
  });
  return shifts.length ? Math.max(...shifts) : 0;
}
