import type { Algoliasearch } from 'algoliasearch';
import { or_throw } from '@/lib';
import { algoliasearch } from './search_library';

const search_clients = new Map<string, Algoliasearch>();
const admin_clients = new Map<string, Algoliasearch>();

/** For plugin code: the client with which the running app searches its outside index. */
export function get_search_client(refresh?: boolean | null): Algoliasearch {
  const app = or_throw().app();
  const known = refresh ? undefined : search_clients.get(app.appname());
  return known ?? open(search_clients, app.get_public_setting('general_keys.algolia_search_key'));
}

/** A new client at each call, unless the caller says that the last one will do. */
export function get_admin_client(refresh?: boolean | null): Algoliasearch {
  const app = or_throw().app();
  const known = refresh === false ? admin_clients.get(app.appname()) : undefined;
  return known ?? open(admin_clients, app.get_private_setting('general_keys.algolia_admin_key'));
}

function open(clients: Map<string, Algoliasearch>, key: string): Algoliasearch {
  const app = or_throw().app();
  const client = algoliasearch(app.get_public_setting('general_keys.algolia_application_id'), key);
  clients.set(app.appname(), client);
  return client;
}
