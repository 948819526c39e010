import { follow_own_rights, follow_rights_from_others } from '@/client/own_rights';
import { addSessionListener, updateSessionUID } from '@/client/session_uid';
import client_config from '@/client_config';
import { HOUR_MS } from '@/constants/time';
import { current_user, instance } from '@/db/client_db';
import { make_run_app } from '@/lang/lang';
import { Lib, type LibObject, or_throw, set_global_lib } from '@/lib';
import { DefaultLib } from '@/lib/lib_factory';
import type { AppData } from '@/mobile/app_data';
import { getItem, setItem } from '@/mobile/local_storage';
import * as derived from '@/mobile/services/derived';
import { LocationService } from '@/mobile/services/LocationService';
import { UserService } from '@/mobile/services/UserService';
import { canonicalizeLiveVersion } from '@/shared/version_control/multiple_live_versions';
import { set_dedicated_subdomain } from '@/util';

type AppJSON = AppData['appjson'];

/**
 * Builds the lib object of an app and installs it: from here on the runtime runs this app. What
 * phones and web pages do differently is given.
 */
export function install_app(
  app_json: AppJSON,
  base_url: string,
  own_members: Pick<LibObject, 'element' | 'pageparam'> & Partial<LibObject>,
): void {
  const { _id, app_version } = app_json;
  const location = new LocationService(base_url);
  const { is_dedicated, dedicated_subdomain } = client_config;
  if (is_dedicated && dedicated_subdomain) set_dedicated_subdomain(dedicated_subdomain);
  globalThis.Lib = Lib;

  const app = make_run_app(app_json, _id, app_version);
  set_global_lib({
    ...DefaultLib.get(),
    app: () => app,
    is_edit_mode: () => false,
    appname: () => _id,
    app_version: () => app_version,
    db_instance: instance,
    current_user,
    location,
    user: new UserService(),
    ignore_privacy_rules: () => false,
    derived: derived.get,
    ...own_members,
  } as LibObject);
}

/** Of what nobody reads any more, little is held for longer than this. */
function forget_unread(): void {
  setInterval(() => {
    const { db_instance, location } = or_throw();
    if (location.is_online()) db_instance().forget_unread();
  }, HOUR_MS);
}

/** Milliseconds that a web page has for what its visitor sees first. */
const TIME_TO_DRAW = 1000;

/** Has the installed app go on with the user who was there last. `later` runs what nobody waits for. */
export function start_services(app_json: AppJSON, later?: (run: () => void) => void): void {
  restore_session(app_json);
  const { workflow, user } = or_throw();
  workflow.initialize();
  user.initialize(later);
  for (const follow of [follow_own_rights, follow_rights_from_others, forget_unread]) {
    if (later) later(follow);
    else setTimeout(follow, TIME_TO_DRAW);
  }
}

export const session_key = ({ _id, app_version }: AppJSON): string =>
  `${_id}_${canonicalizeLiveVersion(app_version)}_kestro_session_uid`;

/** The session outlives the run, in the store that all versions called "live" share. */
function restore_session(app_json: AppJSON): void {
  const key = session_key(app_json);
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
