import { info } from '@/logger';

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

/** What led to the loads so far, by the numbers that readers of the log know. */
const path: string[] = [];
const BRANCHES = { at_once: '1', nothing_newer: '2', downloaded: '3', download_failed: '4' };

/** Shows a step of the start to the profilers of the platform. */
export function mark(step: string): void {
  globalThis.performance?.mark?.(step);
}

export function mark_load(step: LoadStep): void {
  times[step] = Date.now();
  mark(step);
}

export function mark_branch(branch: keyof typeof BRANCHES): void {
  path.push(BRANCHES[branch]);
}

/** Logs how the app was loaded. The next list of times begins anew. */
export function log_load(): void {
  info('app load durations: ', times);
  info('android app layout testing:', { path });
  times = {};
}
