import { LogBox } from 'react-native';
import { ElementService } from '@/services/client/element_service';
import { install_app } from '@/services/client/start_app';
import { is_test } from '@/shared/special_apps';
import { Dependency } from '@/u/shared/async/dependency';
import type { AppData } from './app_data';
import { KestroNativeBridge } from './native_bridge/KestroNativeBridge';

export { setUserLanguage } from './user_language';

export function loadApp(app_json: AppData['appjson'], { baseUrl }: { baseUrl: string }): void {
  if (is_test(app_json._id)) {
    globalThis.native_temp_db = String(Math.floor(Math.random() * 10000000001));
    LogBox.ignoreAllLogs();
  }
  install_app(app_json, baseUrl, {
    element: new ElementService({ shouldSkip: (instance) => !instance._is_visible_me }),
    // No view of a phone is opened by an address.
    pageparam: { get: () => null, invalidate() {}, _dependency: Dependency() },
    native_bridge: new KestroNativeBridge(),
  });
}
