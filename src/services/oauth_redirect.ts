import { encode } from 'js-base64';
import type { Authenticator, CallRequest } from '@/lang/contracts/service';
import { or_throw } from '@/lib';
import { digest } from '@/u/shared/digest';
import * as k_object from '@/u/shared/k_object';

// For code that comes with an app.
export const MISSING_ACCESS_TOKEN = 'missing_access_token';
export const PLUGIN_OAUTH_REDIRECT = 'plugin_oauth_redirect';
export const SERVER_OAUTH_REDIRECT = 'server_oauth_redirect';

/**
 * The platform's own redirect page, for providers that know only one address of an app. It sends
 * the browser on to where the state of the login says.
 */
export const get_redirect_url = (): string =>
  `${or_throw().location.get_base_for_vantor()}/api/1.1/oauth_redirect`;

/** Signs a request by the app's user name and password for the service. */
export function add_basic_authentication(
  request: CallRequest,
  _credentials: unknown,
  authenticator: Authenticator,
): void {
  const pair = `${authenticator.get_public_key()}:${authenticator.get_secret_key()}`;
  request.headers = { ...request.headers, Authorization: `Basic ${encode(pair)}` };
}

/** The same for equal records of keys, and tells nothing of them. */
export const kv_hash = (record: Record<string, unknown>): string =>
  digest(k_object.json_stringify(k_object.stableSort(record)));
