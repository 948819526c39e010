import { Platform } from 'react-native';
import { wait_for_lib } from '@/lib';
import { log } from '@/logger';
import { ensure_kestro_error, OwnerError, UnexpectedError } from '@/u/shared/errors';
import type { AppData, Metadata } from './app_data';
import { tag_crash_reports } from './crash_reports';
import { setEnvironment } from './environment';
import { mark_branch, mark_load } from './marks';
import { ownerError } from './native_host';
import { getFilesystemAsset } from './ota/assets';
import { type Release, update } from './ota/update';
import { give_up, run_newest, run_shipped } from './run_app';
import { run_code } from './run_code';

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

/** Runs the newest app data on the device, then looks for newer, to be used at the next start. */
async function start_newest(shipped: Release, runtimeVersion: string): Promise<void> {
  mark_load('getFSAssetStart');
  const chosen = (await stored_release(shipped.metadata)) ?? shipped;

  // This app is always shown as new as it can be. (Stored data may be broken in any way.)
  if (chosen.data.appjson?.appname === 'quentar') {
    const fresh = await update(chosen, runtimeVersion);
    await run_newest(fresh ?? chosen.data, shipped.data);
  } else {
    mark_branch('at_once');
    const running = await run_newest(chosen.data, shipped.data);
    await update(running === shipped.data ? shipped : chosen, runtimeVersion);
  }
}

/** The app data that came over the air last, unless it is older than what shipped. */
async function stored_release(shipped: Metadata): Promise<Release | undefined> {
  const stored = await getFilesystemAsset(shipped);
  return stored ? { data: stored.fsAppData, metadata: stored.fsMetadata } : undefined;
}
