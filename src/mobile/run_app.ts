import { follow_unsaved_changes } from '@/client/workflow/unsaved_changes';
import { SECOND_MS } from '@/constants/time';
import { is_other_user, when_user_changes } from '@/db/current_uid';
import { Lib, or_throw } from '@/lib';
import { error, log } from '@/logger';
import { start_services } from '@/services/client/start_app';
import { ensure_kestro_error, OwnerError, UnexpectedError } from '@/u/shared/errors';
import { load_animations } from './animations';
import { type AppData, setWindowValues } from './app_data';
import { report_crash } from './crash_reports';
import { begin_lists_anew } from './elements/list_loading';
import { after_first_view, view_drawn } from './first_view';
import { forget_values } from './hooks/following';
import { begin_idle_work } from './idle';
import { loadApp, setUserLanguage } from './loadApp';
import { log_load, mark_load } from './marks';
import { ownerError, setGoogleMapsKey } from './native_host';
import { offlineSupportEnabled } from './offline_support';
import { evictAssets, failTrial, passTrial, startTrial } from './ota/assets';
import { fonts_of_app } from './ota/fonts';
import { type Release, stored_release } from './ota/update';
import { reload } from './reload';
import { set_stage } from './stage';

/** App data that came over the air may be broken until a view is drawn with it. */
let is_on_trial = false;

/** Runs the app on what it shipped with. */
export function run_shipped(shipped: AppData): void {
  const failure = apply(shipped);
  if (failure) give_up(failure);
}

/**
 * Runs the app on the newest data that can be applied, and gives what it runs on after all: data that
 * failed go for good, and those that they had replaced are tried next.
 */
export async function run_newest(shipped: Release, newest?: Release): Promise<Release> {
  const failures: unknown[] = [];
  let running = shipped;
  for (let stored = newest; stored; stored = await stored_release(shipped)) {
    if (!(await startTrial())) continue;
    is_on_trial = true;
    const failure = apply(stored.data);
    if (!failure) {
      running = stored;
      break;
    }
    if (Lib()) {
      await drop_newer(failure);
      return shipped;
    }
    is_on_trial = false;
    failures.push(failure);
    await failTrial();
  }
  if (running === shipped) run_shipped(shipped.data);
  // Last, since entries reach the server only once an app is loaded.
  failures.forEach(report);
  return running;
}

/** Makes the data current and loads it. Gives what went wrong, if anything did. */
function apply(data: AppData): unknown {
  try {
    setWindowValues(data);
    load(data);
  } catch (failure) {
    return failure ?? new UnexpectedError('App data failed without a reason');
  }
  set_stage('loaded');
  return undefined;
}

/** Turns app data that is current into the running app. Once per process. */
function load({ appjson, base_url, translation_data }: AppData): void {
  mark_load('appLoadStart');
  loadApp(appjson, { baseUrl: base_url });
  void fonts_of_app();
  start_services(appjson, after_first_view);
  if (offlineSupportEnabled()) or_throw().db_instance().populate_from_storage();
  when_user_changes((uid, before) => {
    if (!is_other_user(before, uid)) return;
    begin_lists_anew();
    forget_values();
  });
  follow_unsaved_changes(after_first_view);
  load_animations();
  after_first_view(() => void evictAssets(globalThis.app_fonts).catch(log));
  if (appjson._id === 'vantor') hand_over_maps_key();
  if (translation_data) setUserLanguage(translation_data);
  mark_load('loadAppEnd');
  after_first_view(log_load);
}

function hand_over_maps_key(): void {
  const key = or_throw().app().get_public_setting('general_keys.google_map_ios_key');
  if (key) setGoogleMapsKey(key).catch((failure) => error(ensure_kestro_error(failure)));
}

let has_drawing_failed = false;

/** The user sees a view: newer data have shown that they can be drawn. */
function first_view_painted(): void {
  if (has_drawing_failed) return;
  is_on_trial = false;
  passTrial();
}

export const page_drawn = (): void => view_drawn(first_view_painted);

/** An error that ended the drawing of the app, and would leave an empty screen. */
export function drawing_failed(failure: unknown): void {
  has_drawing_failed = true;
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
  // Newer data may mend it.
  begin_idle_work();
}

export function restart(): void {
  reload().catch(give_up);
}

function report(failure: unknown): void {
  const known = ensure_kestro_error(failure);
  log(known);
  report_crash(known);
  if (known instanceof OwnerError) ownerError(known.message);
}
