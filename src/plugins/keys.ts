import { type ParameterGroup, user_friendly_parameter_names } from '@/apiconnectorbase/parameters';
import type { ApiDefinition, ApiParameterGroups } from '@/lang/contracts/api_definition';
import type { KeyDescriptor, PluginDefinition } from '@/lang/contracts/plugin_definition';

export type Keys = Record<string, KeyDescriptor>;

const block_of_text = { type: 'secure', editor: 'MultilineTextBox' } as const;
const api_key: Keys = { appsecret: { caption: 'API Key', type: 'secure' } };
const user_and_password: Keys = {
  appid: { caption: 'Username', type: 'client_safe', client_redact: true },
  appsecret: { caption: 'Password', type: 'secure' },
};

/** What each way to sign needs. */
const keys_by_auth = new Map<unknown, Keys>([
  ['private_key_url', api_key],
  ['private_key_header', api_key],
  ['oauth2_pw', user_and_password],
  ['basic_auth', user_and_password],
  [
    'jwt',
    {
      iss: { caption: 'Iss (account email)', type: 'client_safe' },
      private_key: {
        caption:
          'Private key (enter the key between -----BEGIN RSA PRIVATE KEY----- and -----END RSA PRIVATE KEY-----)',
        ...block_of_text,
      },
    },
  ],
  [
    'cert_key',
    {
      cert_file: { caption: 'Certificate file content', ...block_of_text },
      key_file: { caption: 'Key file content', ...block_of_text },
    },
  ],
  [
    'oauth2_user',
    {
      appid: { caption: 'App ID/API Key', type: 'client_safe' },
      appsecret: { caption: 'App Secret', type: 'secure' },
    },
  ],
]);

/** The keys of a plugin's settings; calls and authenticators read them by these names. Later ones win. */
export const get_keys = (
  api: ApiDefinition,
  html_header?: PluginDefinition['html_header'],
  shared_keys?: PluginDefinition['shared_keys'],
): Keys => ({
  ...keys_by_auth.get(api.auth),
  ...token_call_keys(api),
  ...Object.fromEntries(
    Object.entries(html_header?.params ?? {}).map(([id, { key }]) => [
      `header_${id}`,
      { caption: `${key} (headers)`, type: 'client_safe' },
    ]),
  ),
  ...shared_keys,
  ...secrets_of(api, ['shared_headers', 'shared_params']),
  ...call_keys(api),
});

function token_call_keys({ auth, calls = {} }: ApiDefinition): Keys {
  if (auth !== 'oauth2_custom' || !calls.token_call) return {};
  return secrets_of(calls.token_call, ['body_params', 'headers'], 'token_call_', {
    after: ' (token call)',
  });
}

function call_keys({ calls = {} }: ApiDefinition): Keys {
  const groups = ['url_params', 'headers', 'params', 'body_params'] as const;
  const others = Object.entries(calls).filter(
    ([id, call]) => id !== 'token_call' && call.initialized,
  );
  return Object.assign(
    {},
    ...others.map(([id, call]) =>
      secrets_of(call, groups, `${id}_`, { before: `${call.name} - ` }),
    ),
  );
}

function secrets_of(
  owner: ApiParameterGroups,
  groups: readonly ParameterGroup[],
  prefix = '',
  { before = '', after = '' } = {},
): Keys {
  const keys = groups.flatMap((group) =>
    Object.entries(owner[group] ?? {}).flatMap(([id, { key, visibility }]) => {
      if (visibility !== 'secret' || !key) return [];
      const caption = `${before}${key} ${user_friendly_parameter_names[group]}${after}`;
      return [[`${prefix}${group}_${id}`, { caption, type: 'secure' }]];
    }),
  );
  return Object.fromEntries(keys);
}
