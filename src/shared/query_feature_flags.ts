/*
 * Decides which optional features are on, from the page's query, the app and the place where the
 * code runs. The flags are functions, so they read the library when asked and not at import.
 */
import { VC_CHANGELOG } from '@/constants/feature_flags';
import { or_throw } from '@/lib';
import { on_server } from '@/u/shared/run_environment';

const app = () => or_throw().app();
const query = () => or_throw().location.get_query();

/** Only the exact text "true" turns a switch on. */
const is_on = (field: string) => query()[field] === 'true';
const query_switch = (field: string) => () => is_on(field);

/**
 * The same name serves as query field and as feature of the app; either is enough.
 */
export const changelogFlag = (): boolean =>
  is_on(VC_CHANGELOG) || app().has_feature_enabled(VC_CHANGELOG);

/**
 * An empty value in the query counts as none.
 */
export const circleCIEnv = (): string | undefined =>
  globalThis.is_team ? query().circleci_env || undefined : undefined;

export const jenkinsBuildsEnabled = (): boolean => app().has_mobile_app() && is_on('jenkins');

export const mobilePluginsEnabled = query_switch('mobile_plugins');
export const mobileSettingsValidationEnabled = query_switch('mobile_settings_validation');
export const mobileTargetDeviceFamilyEnabled = query_switch('device_family');
export const mobileThirdPartyPluginsEnabled = query_switch('mobile_third_party_plugins');
export const pagePaddingEnabled = query_switch('page_padding');

/** Also decides whether the app has the data type of devices. */
export const pushNotificationsEnabled = (): boolean => on_server() || app().has_mobile_app();
