import { or_throw } from '@/lib';

const parse = (address: string): URL | undefined => {
  try {
    return new URL(address);
  } catch {
    return undefined;
  }
};

const with_end = (path: string) => (path.endsWith('/') ? path : `${path}/`);

/**
 * Whether an address that a web view shows is one of the app's own pages. No other page gets the
 * app's credentials, or may tell which session is the user's.
 */
export function is_page_of_app(address: string): boolean {
  // Where links to the app's pages begin.
  const base = parse(or_throw().location.get_server_base({ canonicalizeLiveVersion: true }));
  const url = parse(address);
  return (
    !!url &&
    !!base &&
    url.protocol === base.protocol &&
    url.host === base.host &&
    with_end(url.pathname).startsWith(with_end(base.pathname))
  );
}
