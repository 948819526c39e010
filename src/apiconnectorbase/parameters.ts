import type { ApiCallDefinition, ApiParameter } from '@/lang/contracts/api_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import { encode_key } from '@/u/shared/k_string';

/** The methods by the names that definitions have for them. */
export const methods = {
  get: 'GET',
  post: 'POST',
  put: 'PUT',
  patch: 'PATCH',
  delete_method: 'DELETE',
} as const;

export const method_uses_body = (method?: string | null): boolean =>
  ['POST', 'PUT', 'PATCH', 'DELETE_METHOD'].includes(method?.toUpperCase() ?? '');

/** The groups of parameters, each with the words that tell people where its own go. */
export const user_friendly_parameter_names = {
  headers: '(header)',
  params: '(param.)',
  url_params: '(path)',
  body_params: '(body)',
  shared_headers: '(shared headers)',
  shared_params: '(shared param.)',
} as const;

export type ParameterGroup = keyof typeof user_friendly_parameter_names;
export const PARAMETER_GROUPS: readonly ParameterGroup[] = [
  'url_params',
  'headers',
  'params',
  'body_params',
  'shared_headers',
  'shared_params',
];

/** Under this name an expression gives the value of an entry. */
export const name_of = (group: ParameterGroup, { key = '' }: ApiParameter): string =>
  encode_key(`${group}_${key}`);

/** How the editor asks for a parameter of a call. */
export interface CallParameter {
  display: string;
  editor: 'ShortText' | 'LongText' | 'DynamicFile';
  default?: AuthorValue;
  optional?: boolean;
  doc?: string;
  no_enter?: boolean;
  no_rich_text_editing?: boolean;
}

/** The value is for the app's server and the service alone. */
export const is_secret = ({ private: is_private, visibility }: ApiParameter): boolean =>
  !!is_private || visibility === 'secret';

const has_entries = (record?: object | null): boolean => Object.keys(record ?? {}).length > 0;
export const has_dynamic_body = ({ body_params }: ApiCallDefinition): boolean =>
  !has_entries(body_params);

/** What an expression may give a call. What is private, or secret, only the app's server knows. */
export function parameters_of(
  call: ApiCallDefinition,
  is_connector: boolean,
): Record<string, CallParameter> {
  const parameters: Record<string, CallParameter> = {};
  const is_offered = ({ private: is_private, visibility }: ApiParameter): boolean =>
    is_connector ? !is_private : (visibility ?? 'public') === 'public';
  const add = (group: ParameterGroup) => {
    for (const entry of Object.values(call[group] ?? {})) {
      if (!entry.key || !is_offered(entry)) continue;
      const { key, value, optional, allow_blank, binary_file, long_text, doc } = entry;
      const is_file = call.body_type === 'form_data' && binary_file;
      parameters[name_of(group, entry)] = {
        display: `${user_friendly_parameter_names[group]} ${key}`,
        editor: is_file ? 'DynamicFile' : long_text ? 'LongText' : 'ShortText',
        default: allow_blank ? undefined : value,
        optional: optional || allow_blank,
        doc,
      };
    }
  };

  const may_ask_address = is_connector && !call.url_private && !call.url_cant_be_private;
  if (may_ask_address && !has_entries(call.url_params)) {
    parameters.url = {
      display: 'Call endpoint - URL',
      editor: 'LongText',
      default: call.url,
      no_enter: true,
      no_rich_text_editing: true,
    };
  }
  for (const group of ['url_params', 'headers', 'shared_headers', 'shared_params'] as const) {
    add(group);
  }
  if (call.body_type !== 'plain_text') add('params');
  if (!call.body || !method_uses_body(call.method)) return parameters;
  if (has_dynamic_body(call)) {
    parameters.body = {
      display: 'Body (JSON object)',
      editor: 'LongText',
      default: call.body,
      no_rich_text_editing: true,
    };
  } else add('body_params');
  return parameters;
}
