/** What the browser itself answers. */
const FOR_BROWSER = 'a, iframe, input, select, textarea';

const claimed = new WeakSet<EventTarget>();

/**
 * For a view that answers taps. After a finger has left, a browser plays the same tap again as one of
 * a mouse: it would hit what the answer has just opened, and take the focus from where that has set it.
 */
export function claim_taps(view: unknown): void {
  if (!(view instanceof HTMLElement) || claimed.has(view)) return;
  claimed.add(view);
  view.addEventListener('pointerup', leave_field, { capture: true });
  view.addEventListener('touchend', end_touch, { passive: false });
}

/** Not what lies in the view and is pressed by the browser's click alone, such as a map's marker. */
function is_for_view({ target, currentTarget }: Event): boolean {
  if (!(target instanceof Element) || target.closest(FOR_BROWSER)) return false;
  const button = target.closest('[role="button"]');
  return button === currentTarget || !(currentTarget as Element).contains(button);
}

/** As a mouse does: what was typed is told before the tap is answered. */
function leave_field(event: PointerEvent): void {
  const { activeElement } = document;
  if (event.pointerType !== 'touch' || !activeElement?.matches(FOR_BROWSER)) return;
  if (is_for_view(event)) (activeElement as HTMLElement).blur();
}

function end_touch(event: TouchEvent): void {
  if (event.cancelable && is_for_view(event)) event.preventDefault();
}
