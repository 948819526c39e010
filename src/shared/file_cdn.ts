import client_config from '@/client_config';
import { VANTOR_APPNAME_FOR_OWN_CDN } from '@/constants/bundles';
import { digest } from '@/u/shared/digest';
import { is_vantor } from './special_apps';

/** Every app's uploaded files have a host of their own below this domain. */
const cdn_url_suffix = () => `files.${client_config.apps_domain}/`;

/** The host, with the "/" behind it. */
export function get_file_cdn_url(appname?: string | null): string {
  const own = is_vantor(appname ?? '') ? VANTOR_APPNAME_FOR_OWN_CDN : digest(appname ?? '');
  return `${own}.${cdn_url_suffix()}`;
}

/** Whether the address is that of an uploaded file. */
export function is_file_cdn_url(url: string): boolean {
  const { user_file_url, user_file_cdn } = client_config;
  return [user_file_url, user_file_cdn, `.${cdn_url_suffix()}`].some(
    (place) => !!place && url.includes(place),
  );
}

export function replace_s3_with_cdn_url(url: string, appname?: string | null): string {
  const { user_file_url } = client_config;
  return user_file_url ? url.replace(user_file_url, () => get_file_cdn_url(appname)) : url;
}
