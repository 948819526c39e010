import client_config from '@/client_config';
import {
  canonicalizeLiveVersion,
  isLiveVersion,
} from '@/shared/version_control/multiple_live_versions';

/** The server reads and writes these names too. */
const suffix = (temp_db?: string | null): string =>
  (client_config.cookie_name_prefix || client_config.environment_name || client_config.env || '') +
  (temp_db ? `_${temp_db}` : '');

export const uid_cookie_name = (appname: string, app_version: string, temp_db?: string | null) =>
  `${appname}_u1${isLiveVersion(app_version) ? '' : `_${app_version}`}${suffix(temp_db)}`;

export const sid_cookie_name = (appname: string, app_version: string, temp_db?: string | null) =>
  `${appname}_${canonicalizeLiveVersion(app_version)}_u2${suffix(temp_db)}`;

/** The text of a regular expression for the session cookie of any version. */
export const get_sid_cookie_regex = (appname: string) => sid_cookie_name(appname, '(.*?)');

export const debug_mode_cookie_name = (appname: string) => `${appname}_debug_mode`;

export const firebase_cookie_name = (appname: string, database: string) => `${appname}-${database}`;
