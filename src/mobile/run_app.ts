import { reloadAppAsync } from 'expo';
import { SECOND_MS } from '@/constants/time';
import { Lib } from '@/lib';
import { log } from '@/logger';
import { ensure_kestro_error, OwnerError, UnexpectedError } from '@/u/shared/errors';
import { type AppData, setWindowValues } from './app_data';
import { report_crash } from './crash_reports';
import { load } from './load';
import { mark } from './marks';
import { ownerError } from './native_host';
import { failTrial, passTrial, startTrial } from './ota/assets';
import { set_stage } from './stage';

/** Which loads the start has tried, for the log. */
const path: string[] = [];

/** App data that came over the air may be broken until a view is drawn with it. */
let is_on_trial = false;

/** Runs the app on what it shipped with. */
export function run_shipped(shipped: AppData, branch?: string): void {
  const failure = apply(shipped, branch);
  if (failure) give_up(failure);
}

/**
 * Runs the app on the newest data, and gives what it runs on after all: newer data that can't be
 * applied goes for good, and the shipped data takes its place.
 */
export async function run_newest(
  data: AppData,
  shipped: AppData,
  branch?: string,
): Promise<AppData> {
  if (data === shipped || !(await startTrial())) {
    run_shipped(shipped, branch);
    return shipped;
  }
  is_on_trial = true;
  const failure = apply(data, branch);
  if (!failure) return data;
  if (Lib()) {
    await drop_newer(failure);
  } else {
    is_on_trial = false;
    await failTrial();
    run_shipped(shipped);
    // Last, since entries reach the server only once an app is loaded.
    report(failure);
  }
  return shipped;
}

/** Makes the data current and loads it. Gives what went wrong, if anything did. */
function apply(data: AppData, branch?: string): unknown {
  if (branch) path.push(branch);
  try {
    setWindowValues(data);
    load(data, path);
  } catch (failure) {
    return failure ?? new UnexpectedError('App data failed without a reason');
  }
  set_stage('loaded');
  return undefined;
}

export function first_view_drawn(): void {
  mark('first view');
  is_on_trial = false;
  passTrial();
}

/** An error that ended the drawing of the app, and would leave an empty screen. */
export function drawing_failed(failure: unknown): void {
  if (is_on_trial) drop_newer(failure).catch(give_up);
  else give_up(failure);
}

/** Starts over without the newer data, since one process loads one app and this one has begun. */
async function drop_newer(failure: unknown): Promise<void> {
  report(failure);
  await failTrial();
  // Gives the report the time to leave.
  setTimeout(restart, SECOND_MS);
}

/** The user is told, and may try again. */
export function give_up(failure: unknown): void {
  report(failure);
  set_stage('failed');
}

/** Loads the runtime anew, as if the user had closed the app and opened it again. */
export function restart(): void {
  reloadAppAsync().catch(give_up);
}

function report(failure: unknown): void {
  const error = ensure_kestro_error(failure);
  log(error);
  report_crash(error);
  if (error instanceof OwnerError) ownerError(error.message);
}
