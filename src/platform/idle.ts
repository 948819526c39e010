/** Milliseconds for which others may keep the thread busy, and then for a piece of this. */
const LONGEST_WAIT = 500;
const PIECE = 5;

/**
 * Runs it when nothing else waits for the thread: no touch, no news of the device and no drawing. Where something
 * moves all the time, that would be never; and what waits is forgotten when something fails.
 */
export function ask_for_idle_time(run: (time: IdleDeadline) => void): void {
  let has_begun = false;
  const begin = (time: IdleDeadline) => {
    if (has_begun) return;
    has_begun = true;
    clearTimeout(late);
    run(time);
  };
  const late = setTimeout(() => {
    const end = performance.now() + PIECE;
    begin({ didTimeout: true, timeRemaining: () => Math.max(0, end - performance.now()) });
  }, LONGEST_WAIT);
  requestIdleCallback(begin);
}
