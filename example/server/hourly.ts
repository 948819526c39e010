import { HOUR_MS } from '../../src/constants/time.ts';

/** Runs the function now, and whenever it is called again after an hour or more. */
export function hourly(run: () => void): () => void {
  let last = 0;
  const look = (): void => {
    const now = Date.now();
    // The clock may have been set back.
    if (Math.abs(now - last) < HOUR_MS) return;
    last = now;
    run();
  };
  look();
  return look;
}
