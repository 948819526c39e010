import { addSessionListener, updateSessionUID } from '@/client/session_uid';
import { or_throw } from '@/lib';
import { error, info, log } from '@/logger';
import { canonicalizeLiveVersion } from '@/shared/version_control/multiple_live_versions';
import { ensure_kestro_error } from '@/u/shared/errors';
import type { AppData } from './app_data';
import { loadApp, setUserLanguage } from './loadApp';
import { getItem, setItem } from './local_storage';
import { mark_load, take_load_times } from './marks';
import { setGoogleMapsKey } from './native_host';
import { offlineSupportEnabled } from './offline_support';
import { evictAssets } from './ota/assets';

/** Turns app data that is current into the running app. Once per process. */
export function load({ appjson, base_url, translation_data }: AppData, path: string[]): void {
  mark_load('appLoadStart');
  loadApp(appjson, { baseUrl: base_url });
  restore_session(appjson);
  const { workflow, user, db_instance } = or_throw();
  workflow.initialize();
  user.initialize();
  if (offlineSupportEnabled()) db_instance().populate_from_storage();
  evictAssets(globalThis.app_fonts).catch(log);
  if (appjson._id === 'vantor') hand_over_maps_key();
  if (translation_data) setUserLanguage(translation_data);
  mark_load('loadAppEnd');
  info('app load durations: ', take_load_times());
  info('android app layout testing:', { path });
}

/** The session outlives the run, in the store that all versions called "live" share. */
function restore_session({ _id, app_version }: AppData['appjson']): void {
  const key = `${_id}_${canonicalizeLiveVersion(app_version)}_kestro_session_uid`;
  const stored = getItem(key);
  if (stored) updateSessionUID(stored);
  addSessionListener((uid) => {
    try {
      setItem(key, uid ?? '');
    } catch {
      // The session goes on; only the next start will not know it.
    }
  });
}

function hand_over_maps_key(): void {
  const key = or_throw().app().get_public_setting('general_keys.google_map_ios_key');
  if (key) setGoogleMapsKey(key).catch((failure) => error(ensure_kestro_error(failure)));
}
