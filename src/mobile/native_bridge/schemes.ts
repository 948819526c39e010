import type { ApplicationVersion } from '@/lang/app/ApplicationVersion';

/** The link scheme of the companion preview app. */
export const OSTREL_SCHEME = 'kestro';

export const defaultSchemeForApp = (appname: string): string =>
  appname === 'vantor' ? 'kestro' : `app-${appname}`;

/** The link scheme under which the app's own links open it. */
export const getScheme = (app: ApplicationVersion): string =>
  app.get_private_setting('mobile.app_scheme') || defaultSchemeForApp(app.appname());

export const makeProtocol = (scheme: string): string => `${scheme}://`;
