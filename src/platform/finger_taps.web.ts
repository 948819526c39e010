/** What the browser itself answers, or what is pressed by its click alone. */
const FOR_BROWSER = 'a, iframe, input, select, textarea';

const claimed = new WeakSet<EventTarget>();

/**
 * For a view that answers taps. After a finger has left, a browser plays the same tap again as one of
 * a mouse: it would hit what the answer has just opened, and take the focus from where that has set it.
 */
export function claim_taps(view: unknown): void {
  if (!(view instanceof HTMLElement) || claimed.has(view)) return;
  claimed.add(view);
  view.addEventListener('touchend', end_touch, { passive: false });
}

function end_touch(event: TouchEvent): void {
  const { target, currentTarget } = event;
  if (!event.cancelable || !(target instanceof Element) || target.closest(FOR_BROWSER)) return;
  const button = target.closest('[role="button"]');
  const is_inner = button !== currentTarget && (currentTarget as Element).contains(button);
  if (!is_inner) event.preventDefault();
}
