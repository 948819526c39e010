import type { Drawn } from './phone_layout.ts';
import { text_of } from './phone_text.ts';

/** Whether what such a view holds stands in it on the screen. */
const keeps_together = ({ view, props }: Drawn): boolean =>
  view !== 'RCTView' ||
  props.collapsable === false ||
  (props.opacity ?? 1) !== 1 ||
  props.zIndex !== undefined ||
  !!props.transform ||
  !!props.nativeID ||
  !!props.accessible ||
  ['hidden', 'scroll'].includes(props.overflow) ||
  ['none', 'box-only'].includes(props.pointerEvents);

const with_dissolved = (view: Drawn): Drawn[] =>
  keeps_together(view) ? [view] : [view, ...view.children.flatMap(with_dissolved)];

const order = ({ props }: Drawn): number => props.zIndex ?? 0;

/**
 * Every view on the screen, from the back to the front, with the one that it stands in. A phone dissolves
 * views that only hold others: these stand beside it then, and are put in order with all that stands there.
 */
export function from_back_to_front(
  views: readonly Drawn[],
  around?: Drawn,
  found = new Map<Drawn, Drawn | undefined>(),
): Map<Drawn, Drawn | undefined> {
  const beside = views.flatMap(with_dissolved).toSorted((a, b) => order(a) - order(b));
  for (const view of beside) {
    found.set(view, around);
    if (keeps_together(view)) from_back_to_front(view.children, view, found);
  }
  return found;
}

/** What lies behind the view that it was drawn in. */
export function what_is_covered(views: readonly Drawn[]): string[] {
  const before = new Set<Drawn>();
  const covered: Drawn[] = [];
  for (const view of from_back_to_front(views).keys()) {
    covered.push(...view.children.filter((child) => before.has(child)));
    before.add(view);
  }
  return covered.map((drawn) => text_of(drawn) || drawn.view);
}
