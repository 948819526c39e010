import type { Location } from '@/locations';
import { warn } from '@/logger';
import { on_wrapped_web_app } from '@/u/shared/run_environment';

export interface ServerAddress {
  url: string;
  /** Gets the platform's headers, is retried longer, and tells whether the server can be reached. */
  on_own_server: boolean;
  with_credentials: boolean;
}

interface Form {
  matches(uri: string): boolean;
  url(uri: string, location: Location): string;
  with_credentials?: boolean;
}

const after = (uri: string, mark: string) => uri.slice(uri.indexOf(mark) + mark.length);

/** The first that matches counts. */
const forms: Form[] = [
  {
    matches: (uri) => uri.includes('server://'),
    url: (uri, location) => location.get_server_base() + after(uri, 'server://'),
  },
  {
    matches: (uri) => uri.startsWith('server-canonical://'),
    url: (uri, location) =>
      location.get_server_base({ canonicalizeLiveVersion: true }) +
      after(uri, 'server-canonical://'),
  },
  {
    matches: (uri) => uri.includes('vantor://'),
    url: (uri, location) => `${base_for_vantor(location)}/${after(uri, 'vantor://')}`,
    with_credentials: true,
  },
  {
    matches: (uri) => uri.startsWith('kestro:'),
    url: (uri) => after(uri, 'kestro:'),
  },
];

/** Addresses are lower-cased as a whole: the server relies on it. */
export function resolve_address(address: string, location: Location): ServerAddress {
  const uri = address.toLowerCase();
  const form = forms.find(({ matches }) => matches(uri));
  if (!form) {
    warn(
      'Using Lib().location.request to hit a non-Kestro server. Use Lib().http_request instead! If this actually is kestro, prefix url with "server://"',
      { uri: address },
    );
  }
  return {
    url: form ? form.url(uri, location) : uri,
    on_own_server: !!form,
    with_credentials: !!form?.with_credentials || on_wrapped_web_app(),
  };
}

/** A page of the main site keeps its scheme; everyone else goes there safely. */
function base_for_vantor(location: Location): string {
  const own = location.get_base_for_vantor();
  return globalThis.location?.href.startsWith(own)
    ? own
    : location.get_base_for_vantor({ protocol: 'https:' });
}
