import { Lib, set_global_lib } from '@/lib';
import { setEnvironment } from '@/mobile/environment';
import { KestroNativeBridge } from '@/mobile/native_bridge/KestroNativeBridge';
import { LocationService } from '@/mobile/services/LocationService';

/**
 * The running app's services without an app, for browser tests that call them one by one until the
 * app itself starts. The page is at "/?services".
 */
globalThis.Lib = Lib;
setEnvironment({ executionEnvironment: 'prod' });
set_global_lib({
  appname: () => 'example',
  app_version: () => 'live',
  app: () => ({ appname: () => 'example', get_private_setting: () => null }),
  app_language: () => 'en_us',
  get_text: (section: string, key: string) => `${section} ${key}`,
  location: new LocationService(window.location.origin),
  native_bridge: new KestroNativeBridge(),
} as never);
