const AN_HOUR = 60 * 60_000;

/** Runs the function now, and whenever it is called again after an hour or more. */
export function hourly(run: () => void): () => void {
  let last = 0;
  const look = (): void => {
    const now = Date.now();
    // The clock may have been set back.
    if (Math.abs(now - last) < AN_HOUR) return;
    last = now;
    run();
  };
  look();
  return look;
}
