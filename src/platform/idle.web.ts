/** Not every browser knows when nothing waits. */
export const ask_for_idle_time = (run: (time: IdleDeadline) => void): void => {
  if ('requestIdleCallback' in globalThis) requestIdleCallback(run);
  else setTimeout(run, 1, { didTimeout: false, timeRemaining: () => 0 });
};
