import { type EditedApp, editor_lib } from '@/editor/host';
import { appquery } from '@/lang/appquery';
import { own } from '@/u/shared/k_object';

/* Which permissions the built app declares. Its author switches them on in the settings. */

/** The system text that explains why the app asks, the first time that it does. */
export const permissionToTranslationMapping: Record<string, string> = {
  camera_access: 'FIRST_CAMERA',
  photo_library_access: 'FIRST_PHOTO_LIB',
  microphone_access: 'FIRST_MICROPHONE',
  location_services: 'FIRST_LOCATION_FOREGROUND',
};

const setting = (permission: string) => `mobile.${permission}_enabled` as const;

export const getDevicePermission = (permission: string): boolean =>
  appquery.get_public_setting(setting(permission)) ?? false;

export const updateDevicePermission = (permission: string, value: boolean): void =>
  (appquery.app() as EditedApp).set_setting(true, setting(permission), value);

/** Shows the author that text among those that he can translate. */
export function navigateToPermissionTranslation(permission: string): void {
  const key = own(permissionToTranslationMapping, permission);
  if (!key) return;
  editor_lib().settings_tab.open_subtab('Language');
  const texts = document.evaluate(`//*[text()='${key}']`, document.body);
  (texts.iterateNext() as Element | null)?.scrollIntoView({ behavior: 'smooth' });
}
