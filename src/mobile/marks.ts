/** The steps of loading an app that its log entry tells. */
type LoadStep =
  | 'getFSAssetStart'
  | 'appLoadStart'
  | 'loadAppEnd'
  | 'loadNewAppMetadataStart'
  | 'loadNewAppMetadataEnd'
  | 'loadNewUserAssetEnd'
  | 'getNewUserAssetWithRetryStart'
  | 'getNewUserAssetWithRetryEnd';

/** In milliseconds since the epoch. */
let times: Partial<Record<LoadStep, number>> = {};

/** Shows a step of the start to the profilers of the platform. */
export function mark(step: string): void {
  globalThis.performance?.mark?.(step);
}

export function mark_load(step: LoadStep): void {
  times[step] = Date.now();
  mark(step);
}

/** The times so far. The next list begins anew. */
export function take_load_times(): typeof times {
  const taken = times;
  times = {};
  return taken;
}
