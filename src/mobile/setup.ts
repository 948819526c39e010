/**
 * Everything that must stand before the first draw, in its order. A step may rely on all steps
 * above it and on none below.
 */
export const steps: ReadonlyArray<[name: string, run: () => void]> = [];

export function setup(): void {
  for (const [, run] of steps) run();
}
