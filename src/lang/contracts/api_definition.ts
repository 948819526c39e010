import type { ExternalFields } from '@/external/values/ExternalValue';
import type { StreamProcessorDef } from './stream';
import type { AuthorValue } from './values';

/*
 * Outside APIs as an app's author defines them. A phone gets what it may know; keys, passwords and
 * the values of `private` entries stay with the app's server.
 */

export interface ApiDefinition extends ApiParameterGroups {
  human?: string;
  auth?: ApiAuth | null;
  calls?: Record<string, ApiCallDefinition>;

  // Credentials. "_test" stands behind the names of those for versions in development.
  private_key?: string;
  appid?: string;
  appsecret?: string;
  username?: string;
  password?: string;
  cert_file?: string;
  key_file?: string;
  iss?: string;

  // How they are used.
  token_param_name?: string;
  add_to_header?: boolean;
  header_key?: string;
  scope?: string;
  token_endpoint?: string;
  authentication_url?: string;
  auth_url_params?: Record<string, ApiParameter>;
  generate_token_from_code_uri?: string;
  add_basic_authentication?: boolean;
  token_data_type?: string;
  add_offline?: boolean;
  server_redirect?: boolean;
  /** The address that tells who has signed in, and where in its reply his id and address are. */
  oauth_user_data_call?: string;
  id_path?: string;
  email_path?: string;

  /** For the editor. */
  tested?: boolean;
  has_token_data?: boolean;
  token_data?: AuthorValue;
  [more: string]: AuthorValue;
}

export type ApiAuth =
  | 'none'
  | 'private_key_url'
  | 'private_key_header'
  | 'basic_auth'
  | 'oauth2_pw'
  | 'oauth2_custom'
  | 'jwt'
  | 'cert_key'
  | 'oauth2_user';

/** By the entries' ids. */
export interface ApiParameterGroups {
  /** In the address, as "[name]". */
  url_params?: Record<string, ApiParameter>;
  headers?: Record<string, ApiParameter>;
  /** In the query or in a form. */
  params?: Record<string, ApiParameter>;
  /** In the text of the body, as "<name>". */
  body_params?: Record<string, ApiParameter>;
  shared_headers?: Record<string, ApiParameter>;
  shared_params?: Record<string, ApiParameter>;
}

export interface ApiParameter {
  /** The name in the request. */
  key?: string;
  /** Stands where nothing is given. */
  value?: AuthorValue;
  optional?: boolean;
  /** What is given as empty is sent so, and the value above is none for it. */
  allow_blank?: boolean;
  /** Of the API connector: only the app's server knows the value. */
  private?: boolean;
  /** Of plugins: "secret" for a value that the app's settings hold. */
  visibility?: 'public' | 'secret' | null;
  querystring?: boolean;
  /** The value is the address of a file, which is sent. */
  binary_file?: boolean;
  long_text?: boolean;
  doc?: string;
}

export interface ApiCallDefinition extends ApiParameterGroups {
  name?: string;
  /** Set by the service that lists the call. */
  api_id?: string;
  api_human?: string;
  url?: string;
  method?: 'get' | 'post' | 'put' | 'patch' | 'delete_method';
  body_type?: 'json' | 'form_data' | 'plain_text' | null;
  /** What the reply is. */
  data_type?:
    | 'none'
    | 'text'
    | 'number'
    | 'JSON'
    | 'XML'
    | 'image'
    | 'file'
    | 'stream'
    | 'empty'
    | null;
  body?: string;
  publish_as?: 'data' | 'action';
  rank?: number;
  in_browser?: boolean;
  url_private?: boolean;
  url_cant_be_private?: boolean;
  get_headers?: boolean;
  /** A refusal is given as data. */
  wrap_error?: boolean;
  ret_ktype?: string;
  /** The name that older definitions use for it. */
  ret_value?: string;
  is_list?: boolean;
  /** The author has seen a reply, and its structure stands in `types`. */
  initialized?: boolean;
  no_types?: boolean;
  types?: Record<
    string,
    ({ caption?: string; fields?: ExternalFields } & Partial<StreamProcessorDef>) | undefined
  >;
  doc_link?: string;
  initialize_mode?: boolean;
}
