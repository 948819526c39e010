/** When each step of the start was reached, in milliseconds since the epoch. */
let times: Record<string, number> = {};

/** Notes a step, also for the profilers of the platform. */
export function mark(step: string): void {
  times[step] = Date.now();
  globalThis.performance?.mark?.(step);
}

/** The steps so far; the next list begins anew. */
export function take_marks(): Record<string, number> {
  const taken = times;
  times = {};
  return taken;
}
