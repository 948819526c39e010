/*
 * Chooses by the `auth` of a plugin's API what signs its requests, and binds the plugin's shared
 * headers and parameters to it. A table maps each known name to a maker, and a name outside it
 * gets an authenticator that refuses to sign. Secret values are looked up among the plugin's keys
 * when they are asked for, and others are taken from the definition.
 */
import {
  get_jwt_auth_params,
  get_oauth2_pw_auth_params,
  get_oauth2_user_auth_params,
} from '@/apiconnectorbase/auth_params';
import { add_shared_params_and_headers } from '@/apiconnectorbase/shared_parameters';
import {
  BasicAuth,
  JWT,
  NoAuth,
  Oauth2,
  Oauth2Custom,
  Oauth2PWFlow,
  PrivateKey,
  SSLProtocol,
} from '@/external/authenticators';
import type { ApiDefinition, ApiParameter } from '@/lang/contracts/api_definition';
import type { Authenticator } from '@/lang/contracts/service';
import type { AuthorValue } from '@/lang/contracts/values';
import type { ThirdPartyPluginWrapper } from '@/services/shared/ThirdPartyPluginWrapper';
import { OwnerError } from '@/u/shared/errors';

type Make = (api: ApiDefinition, plugin: ThirdPartyPluginWrapper) => Authenticator;

/**
 * The default name stands in for undefined alone; null or an empty text would be passed on.
 */
const in_address: Make = ({ token_param_name = 'private_key' }) =>
  new PrivateKey({ token_param_name, add_to_url: true, add_to_header: false });
const in_header: Make = ({ token_param_name = 'Authorization' }) =>
  new PrivateKey({ token_param_name, add_to_header: true, add_to_url: false });

const makers = new Map<unknown, Make>([
  [undefined, () => new NoAuth()],
  ['none', () => new NoAuth()],
  ['private_key_url', in_address],
  ['private_key_header', in_header],
  ['basic_auth', () => new BasicAuth()],
  ['oauth2_pw', (api) => new Oauth2PWFlow(get_oauth2_pw_auth_params(api))],
  ['oauth2_custom', () => new Oauth2Custom()],
  ['jwt', (api) => new JWT(get_jwt_auth_params(api))],
  ['cert_key', () => new SSLProtocol()],
  [
    'oauth2_user',
    (api, { name }) => new Oauth2({ ...get_oauth2_user_auth_params(api), _id: name }),
  ],
]);

/** Of a plugin that signs in a way that is not known here: its requests would go without credentials. */
class UnknownAuth extends NoAuth {
  /**
   * The error comes when a request is to be signed and not when the authenticator is made, so a
   * plugin can still be set up.
   */
  override add_authentication(): never {
    throw new OwnerError('unknown authentication of a plugin', {
      display: `The plugin ${this._display} signs its requests in a way that this app doesn't know`,
    });
  }
}

/** What signs the requests of a plugin. */
export function make_authenticator(plugin: ThirdPartyPluginWrapper): Authenticator {
  const api = plugin.get_api();
  // A null `auth` is turned into undefined and so finds the entry for no authentication, not
  // `UnknownAuth`.
  const make = makers.get(api.auth ?? undefined) ?? (() => new UnknownAuth());
  // A secret header with the id `abc` is read from the key `shared_headers_abc`.
  const value_of = (group: string) => (id: string, entry: ApiParameter) =>
    entry.visibility === 'secret' ? plugin.get_key(`${group}_${id}`) : entry.value;
  const [header, param] = [value_of('shared_headers'), value_of('shared_params')];
  return Object.assign(make(api, plugin), {
    _service: plugin,
    _display: api.human,
    // Within this function the name means the imported helper, so it doesn't call itself.
    add_shared_params_and_headers: (request: AuthorValue) =>
      add_shared_params_and_headers(api, request, plugin.human, header, param),
  });
}
