import { NativeModules, Platform } from 'react-native';
import { SECOND_MS } from '@/constants/time';
import { Lib, wait_for_lib } from '@/lib';
import { log } from '@/logger';
import { follow_revisions } from '@/services/client/revisions';
import { ensure_kestro_error, OwnerError, UnexpectedError } from '@/u/shared/errors';
import type { AppData, Metadata } from './app_data';
import { tag_crash_reports } from './crash_reports';
import { setEnvironment } from './environment';
import { after_first_view } from './first_view';
import { mark_branch, mark_load } from './marks';
import { ownerError } from './native_host';
import { views_are_in_use } from './navigation/open_views';
import { look_for_newer, type Release, stored_release, update } from './ota/update';
import { give_up, restart, run_newest, run_shipped } from './run_app';
import { run_code } from './run_code';
import { has_failed } from './stage';

/** The start-up properties that the native host hands over. */
export interface StartProperties {
  /** App data that ships with the app. */
  originallyBundledAppData?: AppData;
  originallyBundledMetadata?: Metadata;
  /** What the host was built for. */
  runtimeVersion?: string;
  extraBundle?: string;
}

let started: { failure?: unknown } | undefined;

/** Starts the app at the first call. A start that was refused is refused at every draw. */
export function start_once(properties: StartProperties): void {
  if (!started) {
    started = {};
    try {
      start(properties);
    } catch (failure) {
      started.failure = failure;
    }
  }
  if (started.failure) throw started.failure;
}

function start(properties: StartProperties): void {
  const { originallyBundledAppData: data, originallyBundledMetadata: metadata } = properties;
  const { runtimeVersion, extraBundle } = properties;
  const executionEnvironment = !data ? 'local' : metadata ? 'prod' : 'ostrel';
  setEnvironment({ executionEnvironment });
  tag_crash_reports({
    environment: executionEnvironment,
    Os: Platform.OS,
    app_id: data?.appjson._id,
    live_version: data?.appjson.app_version,
  });
  if (!data) throw new UnexpectedError('Must be local');
  if (extraBundle) run_extra_bundle(extraBundle);
  if (metadata && runtimeVersion) {
    start_newest({ data, metadata }, runtimeVersion).catch(give_up);
  } else {
    run_shipped(data);
    follow_app();
  }
}

/** The extra code is the app owner's matter, and the app can do without it. */
function run_extra_bundle(code: string): void {
  try {
    run_code(code, 'extraBundle.js');
  } catch (thrown) {
    const error = new OwnerError(
      `The app's extra code failed: ${ensure_kestro_error(thrown).message}`,
    );
    ownerError(error.message);
    wait_for_lib(() => log(error));
  }
}

/** Runs the newest app data on the device, then looks for newer. */
async function start_newest(shipped: Release, runtimeVersion: string): Promise<void> {
  mark_load('getFSAssetStart');
  let stored = await stored_release(shipped);
  const known = stored ?? shipped;

  // This app is always shown as new as it can be. (Stored data may be broken in any way.)
  const is_always_new = known.data.appjson?.appname === 'quentar';
  if (is_always_new) {
    await update(known, runtimeVersion);
    stored = await stored_release(shipped);
  } else mark_branch('at_once');
  const running = await run_newest(shipped, stored);
  follow_app(look_for_newer(running, runtimeVersion));
  if (!is_always_new) after_first_view(() => void update(running, runtimeVersion));
}

/** Waits until the first view has had its requests. */
function follow_app(has_newer?: () => Promise<boolean>): void {
  const host = () => NativeModules.AppHandler;
  const is_in_use = () => !has_failed() && views_are_in_use();
  setTimeout(() => {
    if (Lib()) follow_revisions({ restart, host, has_newer, is_in_use });
  }, SECOND_MS);
}
