import { built_file } from './built_files.ts';

/** What a browser shows as a phone: the reading list, also by a link for a new password, and the element types. */
const is_phone = (pathname: string) => /^\/(reset_pw|elements(\/\w*)?)?$/.test(pathname);

const APPS_DOMAIN = '.apps.localhost';

/** An app's web pages have a host of their own, as on the platform. */
const has_web_pages = (host: string) => host.endsWith(APPS_DOMAIN);

/** It, as browsers on this machine find it. */
export function web_address(server: string, app: string): string {
  const address = new URL(server);
  address.hostname = app + APPS_DOMAIN;
  return address.origin;
}

/** What stands in for the editor has one, too. */
const is_editor = (host: string) => host.startsWith('editor.');

/**
 * What the browser gets for an address that no route answers: a file that was built, else the document
 * that shows the app. Nothing when there is none.
 */
export async function page(request: Request, pathname: string): Promise<Response | undefined> {
  const { hostname } = new URL(request.url);
  if (!has_web_pages(hostname)) {
    return built_file(is_phone(pathname) ? '/index.html' : pathname, request);
  }
  const document = is_editor(hostname) ? '/web/editor.html' : '/web/index.html';
  return (await built_file(pathname, request)) ?? built_file(document, request);
}
