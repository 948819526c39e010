import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { error } from '@/logger';
import { addEventListener, loadInnerApp } from '@/mobile/native_host';
import { canOpenURL, openURL } from '@/platform/links';
import { ensure_kestro_error } from '@/u/shared/errors';
import { browserLogin, oauthLogin } from './browser_login';
import { launchCamera, launchImageLibrary } from './image_picker';
import {
  getCurrentLocationIfPermitted,
  getForegroundLocationPermissions,
  getLocationWithPermission,
  requestLocationPermissions,
} from './location';
import { getPushNotificationToken, registerForPushNotifications } from './push_notifications';

/** What only a phone can do, for the rest of the runtime. A browser's lib has no such member. */
export class KestroNativeBridge {
  /** The element instance of the view that had focus last. */
  currentView: AuthorValue;
  /** Of the link that opened the app, when that was one for a new password. */
  mobilePasswordResetToken?: string;

  // Getters, so that each device service is loaded when it is first asked for, not at the start.
  get browserLogin() {
    return browserLogin;
  }
  get oauthLogin() {
    return oauthLogin;
  }
  get launchCamera() {
    return launchCamera;
  }
  get launchImageLibrary() {
    return launchImageLibrary;
  }
  get registerForPushNotifications() {
    return registerForPushNotifications;
  }
  get getPushNotificationToken() {
    return getPushNotificationToken;
  }
  get requestLocationPermissions() {
    return requestLocationPermissions;
  }
  get getCurrentLocationIfPermitted() {
    return getCurrentLocationIfPermitted;
  }
  get getLocationWithPermission() {
    return getLocationWithPermission;
  }
  get getForegroundLocationPermissions() {
    return getForegroundLocationPermissions;
  }

  /** Runs an app inside the companion preview app, and again whenever the host asks for it. */
  async loadInnerApp(appname: string, app_version: string): Promise<void> {
    const query = new URLSearchParams({ appname, app_version });
    const load = async () => {
      loadInnerApp(await or_throw().location.get(`server://appeditor/ostrel?${query}`));
    };
    await load();
    const end_reloads = addEventListener('ReloadInnerApp', () => {
      load().catch((failure) => error(ensure_kestro_error(failure)));
    });
    const end_exits = addEventListener('ExitedInnerApp', () => {
      end_reloads();
      end_exits();
    });
  }

  /** Opens an outside address; one that the phone can't open is left alone. */
  async openUrl(address: string): Promise<void> {
    const url = address.startsWith('//') ? `https:${address}` : address;
    if (url && (await canOpenURL(url))) await openURL(url);
  }
}
