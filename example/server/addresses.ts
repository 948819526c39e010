/** Browsers find every name under "localhost" on their own machine. */
const APPS_DOMAIN = '.apps.localhost';

/** Where the web pages of an app are: as on the platform, each has a host of its own. */
export function web_address(server: string, app: string): string {
  const address = new URL(server);
  address.hostname = app + APPS_DOMAIN;
  return address.origin;
}

/** The app that the host names, if it is one of these. A port may follow. */
export const app_named = (host = ''): string | undefined =>
  /^(.+)\.apps\.localhost(:\d+)?$/.exec(host)?.[1];
