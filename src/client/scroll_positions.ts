import { session_storage } from '@/u/client_storage';

/*
 * How far down somebody was on the pages that he has left. The browser knows it only as long as a page
 * stands, and finds the place only in one that fills at once.
 */

/** By the numbers of the history's entries. */
const positions = new Map<number, number>();
let entry = 0;
let stop: (() => void) | undefined;

/** A page fills with the data that it waits for. */
const TIME_TO_FILL = 10_000;
const LOOK_AGAIN = 100;
const user_moves = ['wheel', 'touchstart', 'pointerdown', 'keydown'];

/** Of a document that was just loaded the browser finds the place. */
export function begin_positions(first_entry = 0): void {
  entry = first_entry;
  history.scrollRestoration = 'manual';
  addEventListener('pagehide', () => {
    history.scrollRestoration = 'auto';
  });
}

const place_of_address = () => `kestro_scrolled_to_${location.href}`;

/** A document that is loaded again, or on the way back, returns to where it was left. */
export function follow_loads(): void {
  addEventListener('pagehide', () => {
    session_storage?.setItem(place_of_address(), String(scrollY));
  });
  const [load] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  const top = Number(session_storage?.getItem(place_of_address()));
  if (!top || load?.type === 'navigate') return;
  positions.set(entry, top);
  return_to_position();
}

/** Before a page goes. */
export function keep_position(): void {
  stop?.();
  positions.set(entry, scrollY);
}

/** For a page that was opened: it begins at its top. Gives the number of its entry. */
export function add_entry(): number {
  entry++;
  positions.delete(entry);
  return entry;
}

/** For one to which somebody went back. */
export function take_entry(number: number): void {
  entry = number;
}

/** Whether the present page is one that its user left further down. */
export const returns_to_position = (): boolean => !!positions.get(entry);

/** Brings the present page to where its user left it, once it is that long. He may be quicker. */
export function return_to_position(): void {
  const top = positions.get(entry) ?? 0;
  const until = Date.now() + TIME_TO_FILL;
  const go = () => {
    scrollTo({ top, behavior: 'instant' });
    if (scrollY + 1 >= top || Date.now() > until) stop?.();
  };
  const timer = setInterval(go, LOOK_AGAIN);
  const end = () => {
    clearInterval(timer);
    for (const event of user_moves) removeEventListener(event, end);
    if (stop === end) stop = undefined;
  };
  stop = end;
  for (const event of user_moves) addEventListener(event, end, { passive: true });
  go();
}
