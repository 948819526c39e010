/*
 * Finds the definitions of an app's APIs in its settings and chooses how the requests of each are
 * authenticated. A definition is read from two places and merged at each read. The base class
 * makes calls and data types from what the read methods here return, and the authenticator takes
 * its API by the same way.
 */
import { API_CONNECTOR } from '@/constants/known_plugins';
import { NoAuth } from '@/external/authenticators';
import { merge } from '@/external/streams/stream_utilities';
import type { ApiCallDefinition, ApiDefinition } from '@/lang/contracts/api_definition';
import type { Authenticator } from '@/lang/contracts/service';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { autorun_cache } from '@/u/shared/async/autorun_cache';
import {
  get_jwt_auth_params,
  get_oauth2_pw_auth_params,
  get_oauth2_user_auth_params,
  get_private_key_auth_params,
} from './auth_params';
import {
  APIConnectorBaseJWT,
  APIConnectorBaseOauth2,
  APIConnectorBaseOauth2Custom,
  APIConnectorBaseOauth2PWFlow,
  APIConnectorBasePrivateKey,
  APIConnectorBaseSSLProtocol,
  APIConnectorBasicAuth,
} from './authenticators';
import { BaseAPIConnector } from './BaseAPIConnector';
import { add_shared_params_and_headers } from './shared_parameters';

/**
 * The APIs stand in the app's public settings, as far as a phone may know them. What is secret stands
 * in the private ones, at the same places, and so only on the app's server.
 */
const SETTING = 'apiconnector2_apis';
const PLACES = [`settings.client_safe.${SETTING}`, `settings.secure.${SETTING}`];

/**
 * Follows one path below both settings, the public one first: `books`, `calls`, `find` leads to
 * `settings.client_safe.apiconnector2_apis.books.calls.find` and to its twin under
 * `settings.secure`. `read` relies on that order.
 */
const places_of = (path: readonly string[]) =>
  PLACES.map((place) =>
    path.reduce((node, name) => node.child(name), or_throw().app().json.child_by_path(place)),
  );

type Make = (api: ApiDefinition, api_id: string) => Authenticator;

const with_private_key: Make = (api) =>
  new APIConnectorBasePrivateKey(get_private_key_auth_params(api));
/**
 * By the `auth` of an API. One that isn't here, or none, ends in `NoAuth`.
 */
const authenticators = new Map<unknown, Make>([
  ['private_key_url', with_private_key],
  ['private_key_header', with_private_key],
  ['basic_auth', () => new APIConnectorBasicAuth()],
  ['oauth2_pw', (api) => new APIConnectorBaseOauth2PWFlow(get_oauth2_pw_auth_params(api))],
  ['oauth2_custom', (_, api_id) => new APIConnectorBaseOauth2Custom({ call_id: api_id })],
  ['jwt', (api) => new APIConnectorBaseJWT(get_jwt_auth_params(api))],
  ['cert_key', () => new APIConnectorBaseSSLProtocol()],
  [
    'oauth2_user',
    (api, api_id) => new APIConnectorBaseOauth2({ ...get_oauth2_user_auth_params(api), api_id }),
  ],
]);

/** The APIs that the app's author has defined. */
export class APIConnector extends BaseAPIConnector {
  override readonly name = API_CONNECTOR;
  override readonly human = 'API Connector';
  override readonly BASE = API_CONNECTOR;
  override readonly plugin_name = 'API Connector';
  override readonly key_prefix = '_api_';

  /** The definitions are data: as expressions they would be evaluated. */
  private read(...path: string[]): AuthorValue {
    // A null becomes undefined, so that `merge` gets one sign of absence from either place.
    const [told, secret] = places_of(path).map((place) => place.raw() ?? undefined);
    return merge(told, secret);
  }
  get_all_apis(): Record<string, ApiDefinition> {
    return this.read() ?? {};
  }
  /** Without its calls, of which there may be hundreds. */
  private read_api(api_id: string): ApiDefinition | undefined {
    // Some names stand in one place only, such as a public `human` and a private `private_key`, so
    // both are asked; the set drops doubles. An API that has nothing but `calls` counts as
    // undefined.
    const names = new Set(places_of([api_id]).flatMap((place) => place.child_names()));
    names.delete('calls');
    if (!names.size) return undefined;
    return Object.fromEntries(Array.from(names, (name) => [name, this.read(api_id, name)]));
  }
  /**
   * Adds to a copy what the call doesn't say itself: the id and name of its API, and `data` where
   * `publish_as` is lacking. A missing call stays undefined.
   */
  override get_single_call_raw(api_id: string, call_id: string): ApiCallDefinition | undefined {
    const call = this.read(api_id, 'calls', call_id);
    const publish_as = call?.publish_as ?? 'data';
    return call && { ...call, publish_as, api_id, api_human: this.read(api_id, 'human') };
  }
  override get_oauth_call_data_raw(api_id: string): ApiDefinition | undefined {
    return this.read_api(api_id);
  }

  /**
   * Without an id, or without a definition for it, the API is empty and gets `NoAuth`. The class
   * and `_display` come from the definition as it is now, whereas `_get_api` and the shared
   * parameters read it again at each use.
   */
  override readonly authenticator = autorun_cache((api_id?: string | null): Authenticator => {
    const get_api = (): ApiDefinition => (api_id && this.read_api(api_id)) || {};
    const api = get_api();
    const make = authenticators.get(api.auth) ?? (() => new NoAuth());
    const value = (_id: string, entry: { value?: AuthorValue }) => entry.value;
    return Object.assign(make(api, api_id ?? ''), {
      _service: this,
      _get_api: get_api,
      _display: api.human,
      // One place for each provider's tokens: they are sent to nobody else.
      id: () => `${API_CONNECTOR}-${api_id}`,
      add_shared_params_and_headers: (request: AuthorValue) =>
        add_shared_params_and_headers(get_api(), request, this.plugin_name, value, value),
    });
  });
}
