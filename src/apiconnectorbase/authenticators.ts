/*
 * Binds the general authenticators to the definition of one API. The settings given to a
 * constructor say where and how a key is sent, while the keys themselves are read through
 * `_get_api` at the moment they are asked for. So `_get_api` must be set before the first key is
 * read; if it finds no definition, the keys come out undefined. Private keys and the OAuth2 user
 * flow also choose between live and development values, by way of api_key.
 */
import { StaticNode } from '@/db/values/StaticNode';
import {
  BasicAuth,
  JWT,
  Oauth2,
  Oauth2Custom,
  Oauth2PWFlow,
  PrivateKey,
  SSLProtocol,
} from '@/external/authenticators';
import type { AuthenticatorParams } from '@/external/authenticators/Authenticator';
import type { ExternalCall } from '@/external/ExternalCall';
import type { ApiDefinition } from '@/lang/contracts/api_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { isLiveVersion } from '@/shared/version_control/multiple_live_versions';
import { is_edit_mode } from '@/u/shared/run_environment';

/*
 * The authenticators of the API connector. Each serves one API, whose definition holds the keys. The
 * service that makes them tells by `_get_api` which.
 */

type GetApi = () => ApiDefinition | undefined;

/** A version in development has values of its own, where these are set. */
function api_key(api: ApiDefinition | undefined, name: string): AuthorValue {
  // In development private_key_test is tried before private_key. Only null or undefined falls
  // back, so an empty text in the test field counts as set.
  if (isLiveVersion(or_throw().app().app_version())) return api?.[name];
  return api?.[`${name}_test`] ?? api?.[name];
}

export class APIConnectorBasePrivateKey extends PrivateKey {
  _get_api!: GetApi;

  constructor(params: AuthenticatorParams = {}) {
    // The default name depends on the place: private_key as a URL parameter, Authorization as a
    // header. If both flags are set, the URL's name wins; if neither is, an empty name becomes
    // undefined.
    const standard = params.add_to_url ? 'private_key' : 'Authorization';
    const is_placed = params.add_to_url || params.add_to_header;
    const token_param_name = params.token_param_name || (is_placed ? standard : undefined);
    super({ ...params, token_param_name });
  }
  override _get_secret_key(): AuthorValue {
    return api_key(this._get_api(), 'private_key');
  }
}

export class APIConnectorBasicAuth extends BasicAuth {
  _get_api!: GetApi;

  override _get_secret_key(): AuthorValue {
    return this._get_api()?.password;
  }
  override get_public_key(): AuthorValue {
    return this._get_api()?.username;
  }
}

export class APIConnectorBaseSSLProtocol extends SSLProtocol {
  _get_api!: GetApi;

  override _get_key(name: string): AuthorValue {
    return this._get_api()?.[name];
  }
}

export class APIConnectorBaseOauth2PWFlow extends Oauth2PWFlow {
  _get_api!: GetApi;

  override _get_secret_key(): AuthorValue {
    return this._get_api()?.password;
  }
  override get_public_key(): AuthorValue {
    return this._get_api()?.username;
  }
}

export class APIConnectorBaseOauth2Custom extends Oauth2Custom {
  _get_api!: GetApi;

  protected override token_call(): AuthorValue {
    // The call that fetches the token is registered with the service under the id of this call
    // plus a suffix: for a call_id of abc it is abc.token_call.
    return this.service().get_call(`${this.get_property('call_id')}.token_call`);
  }
}

export class APIConnectorBaseJWT extends JWT {
  _get_api!: GetApi;

  override _get_key(name: string): AuthorValue {
    // The issuer comes from the settings made by get_jwt_auth_params; other names are looked up in
    // the definition at each request for them.
    return name === 'iss' ? this.get_property('iss') : this._get_api()?.[name];
  }
}

export class APIConnectorBaseOauth2 extends Oauth2 {
  _get_api!: GetApi;

  override _get_secret_key(): AuthorValue {
    return api_key(this._get_api(), 'appsecret');
  }
  override get_public_key(): AuthorValue {
    return api_key(this._get_api(), 'appid');
  }
  override use_server_side_redirect(): boolean {
    return !!this.get_property('server_redirect');
  }
  override get_oauth_user_data_call(): ExternalCall {
    const name = `${this.get_property('api_id')}_oauth_user_data_call`;
    return this.service().get_call(name) as ExternalCall;
  }

  // In the editor the owner signs in, to try his calls.

  override tested(): AuthorValue {
    return this._get_api()?.tested;
  }
  has_token_data(): AuthorValue {
    return this._get_api()?.has_token_data;
  }
  get_owner_token_data(): AuthorValue {
    return this._get_api()?.token_data;
  }
  override get_user_authentication_node(user: AuthorValue): AuthorValue {
    // In the editor the user passed in is ignored: the owner's stored token data, wrapped as a
    // constant node, takes the place of what the base class would read for that user.
    return is_edit_mode()
      ? new StaticNode(this.get_owner_token_data(), null, 'sys.json')
      : super.get_user_authentication_node(user);
  }
}
