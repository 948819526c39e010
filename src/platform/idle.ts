/** Runs it when nothing else waits for the thread: no touch, no news of the device and no drawing. */
export const ask_for_idle_time = (run: (time: IdleDeadline) => void): void =>
  void requestIdleCallback(run);
