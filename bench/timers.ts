const timers: (() => void)[] = [];

/** Makes this a phone on which queued effects are run by hand, so that no idle time is measured. */
export function prepare(): void {
  const setTimeout = (fire: () => void) => timers.push(fire);
  Object.assign(globalThis, { window: globalThis, isNativeRuntime: true, setTimeout });
}
export function settle(): void {
  while (timers.length) for (const fire of timers.splice(0)) fire();
}
