import { LogBox } from 'react-native';
import client_config from '@/client_config';
import { current_user, instance } from '@/db/client_db';
import { make_run_app } from '@/lang/lang';
import { Lib, set_global_lib } from '@/lib';
import { DefaultLib } from '@/lib/lib_factory';
import { ElementService } from '@/services/client/element_service';
import { is_test } from '@/shared/special_apps';
import { Dependency } from '@/u/shared/async/dependency';
import { set_dedicated_subdomain } from '@/util';
import type { AppData } from './app_data';
import { KestroNativeBridge } from './native_bridge/KestroNativeBridge';
import * as derived from './services/derived';
import { LocationService } from './services/LocationService';
import { UserService } from './services/UserService';

export { setUserLanguage } from './user_language';

/** Builds the lib object of an app and installs it: from here on the runtime runs this app. */
export function loadApp(app_json: AppData['appjson'], { baseUrl }: { baseUrl: string }): void {
  const { _id, app_version } = app_json;
  const location = new LocationService(baseUrl);
  const { is_dedicated, dedicated_subdomain } = client_config;
  if (is_dedicated && dedicated_subdomain) set_dedicated_subdomain(dedicated_subdomain);
  if (is_test(_id)) {
    globalThis.native_temp_db = String(Math.floor(Math.random() * 10000000001));
    LogBox.ignoreAllLogs();
  }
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
    element: new ElementService({ shouldSkip: (instance) => !instance._is_visible_me }),
    ignore_privacy_rules: () => false,
    derived: derived.get,
    // No view of a phone is opened by an address.
    pageparam: { get: () => null, invalidate() {}, _dependency: Dependency() },
    native_bridge: new KestroNativeBridge(),
  });
}
