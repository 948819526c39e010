/*
 * Maps an API's definition to the settings that an authenticator is constructed with, one function
 * for each way to sign in. Each result depends on the definition alone, and no password or key
 * value is copied into it.
 */
import type { AuthenticatorParams } from '@/external/authenticators/Authenticator';
import type { ApiDefinition } from '@/lang/contracts/api_definition';

/* What each authenticator is made with, out of an API's definition. */

type Make = (api: ApiDefinition) => AuthenticatorParams;

/**
 * An empty token_param_name goes on as it is: APIConnectorBasePrivateKey picks the default, which
 * depends on these two flags.
 */
export const get_private_key_auth_params: Make = ({ token_param_name, auth }) => ({
  token_param_name,
  add_to_header: auth === 'private_key_header',
  add_to_url: auth === 'private_key_url',
});

/**
 * The token goes into the header or into the URL, never both, since add_to_url is the negation of
 * add_to_header. Without add_offline, access_type and prompt both stay undefined.
 */
export const get_oauth2_user_auth_params: Make = (api) => ({
  token_param_name: api.token_param_name || 'access_token',
  header_key: api.header_key,
  scope: api.scope,
  authentication_url: api.authentication_url,
  generate_token_from_code_uri: api.generate_token_from_code_uri,
  add_to_header: api.add_to_header,
  add_to_url: !api.add_to_header,
  add_basic_authentication: api.add_basic_authentication,
  server_redirect: api.server_redirect,
  auth_url_params: api.auth_url_params ?? {},
  data_type: api.token_data_type ? 'querystring' : undefined,
  access_type: api.add_offline ? 'offline' : undefined,
  prompt: api.add_offline ? 'consent' : undefined,
});

export const get_oauth2_pw_auth_params: Make = ({ token_endpoint }) => ({
  generate_token_from_code_uri: token_endpoint,
  grant_type: 'password',
  use_username_password: true,
});

export const get_jwt_auth_params: Make = ({ iss, scope, generate_token_from_code_uri }) => ({
  iss,
  scope,
  generate_token_from_code_uri,
});
