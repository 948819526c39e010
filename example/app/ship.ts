import type { ApiDefinition } from '@/lang/contracts/api_definition';
import type { PluginDefinition } from '@/lang/contracts/plugin_definition';
import { S, shrink, shrink_object } from '@/lang/json/shrinks';
import { public_app } from './public_app.ts';
import { type Identified, records_in, type Stored } from './stored_forms.ts';
import { number_of } from './version_number.ts';

interface Root extends Identified {
  name: string;
}

interface Field extends Stored {
  display: string;
  value: string;
}

export interface PrivacyRole {
  /** An expression; absent for the role "everyone". */
  condition?: Stored;
  /** Without any, the role allows nothing. */
  permissions?: {
    view_all?: boolean;
    view_fields?: Record<string, string>;
    search_for?: boolean;
    /** Also the private files that belong to the thing. */
    view_attachments?: boolean;
    auto_binding?: boolean;
    /** The fields that inputs may write to by themselves. */
    binding_fields?: Record<string, string>;
  };
}

export interface BackendWorkflow extends Stored {
  id?: string;
  properties?: Stored & { wf_name?: string };
}

export type Plugins = Record<string, PluginDefinition>;

/** Those that the app's server goes by. The runtime knows many more. */
export interface Settings extends Stored {
  /** Phones have them, too. */
  client_safe?: Stored & {
    apiconnector2_apis?: Record<string, ApiDefinition>;
    allow_iframe?: boolean;
    /** Where users are asked for the code of their second factor. */
    check_2fa_page?: string;
  };
  secure?: Stored & {
    mobile?: { app_scheme?: string };
    /** Those that the author has given to other services. */
    api_tokens?: Record<string, { token?: string }>;
  };
}

/** An app's definition with long keys, as far as its indexes go into it. */
export interface Definition extends Stored {
  _id: string;
  app_version: string;
  settings?: Settings;
  pages?: Record<string, Root>;
  mobile_views?: Record<string, Root>;
  element_definitions?: Record<string, Root>;
  user_types?: Record<
    string,
    {
      display?: string;
      fields?: Record<string, Field>;
      privacy_role?: Record<string, PrivacyRole>;
    }
  >;
  /** The backend workflows. */
  api?: Record<string, BackendWorkflow>;
  /** By their ids. They are shipped beside the app. */
  plugins?: Plugins;
}

/** What the app's server makes of a definition before it ships it: short keys, indexes, and the version's number. */
export function ship(definition: Definition, is_for_server = false) {
  const { plugins, ...app } = is_for_server ? definition : public_app(definition);
  const stored: Definition = shrink_object(app);
  // Of what authors still edit, each edit has a number.
  const last_change = definition.last_change ?? number_of(definition);
  return {
    appjson: { ...stored, last_change, _index: { id_to_path: paths_by_id(stored) } },
    kestro_run_derived: derived(app, plugins),
    plugins,
  };
}

/** Whatever has an id is found by it. */
const paths_by_id = (stored: Stored): Record<string, string> =>
  Object.fromEntries(ids_with_paths(stored));

/** Of several things with one id, servers and phones find the last. */
export function ids_given_twice(definition: Definition): string[] {
  const { plugins: _, ...app } = definition;
  const seen = new Set<string>();
  const twice = new Set<string>();
  for (const [id] of ids_with_paths(shrink_object(app))) (seen.has(id) ? twice : seen).add(id);
  return [...twice];
}

/** Nothing inside the properties of something has an id of its own. */
function ids_with_paths(stored: Stored): Array<[id: string, path: string]> {
  const found: Array<[string, string]> = [];
  const visit = (place: Stored, path: string) => {
    if (path && typeof place.id === 'string') found.push([place.id, path]);
    for (const [key, value] of Object.entries(place)) {
      if (key === S.properties || typeof value !== 'object' || value === null) continue;
      visit(value as Stored, path ? `${path}.${key}` : key);
    }
  };
  visit(stored, '');
  return found;
}

function derived(
  definition: Definition,
  plugins: Definition['plugins'] = {},
): Record<string, unknown> {
  const by_name = (table: 'pages' | 'mobile_views' | 'element_definitions') =>
    Object.fromEntries(
      records_in(definition[table]).flatMap(([key, { id, name }]) =>
        id && name ? [[name, { id, _path: `${shrink(table)}.${key}` }]] : [],
      ),
    );
  const workflows = records_in(definition.api).flatMap(([, { id, properties }]) => {
    const name = properties?.wf_name?.trim();
    return id && name ? [{ id, name }] : [];
  });
  const as_written = Object.fromEntries(workflows.map(({ id, name }) => [name, id]));
  const in_small_letters = Object.fromEntries(
    workflows.map(({ id, name }) => [name.toLowerCase(), id]),
  );
  const default_values = Object.fromEntries(
    records_in(definition.user_types).map(([type, { fields }]) => [
      type,
      records_in(fields).map(([name, field]) => ({ name, ...field })),
    ]),
  );
  const apis = records_in(definition.settings?.client_safe?.apiconnector2_apis);
  const with_login = apis.flatMap(([id, { auth }]) => (auth === 'oauth2_user' ? [id] : []));
  const plugins_with_login = Object.keys(plugins).filter(
    (id) => plugins[id]?.plugin_api?.auth === 'oauth2_user',
  );
  const results: Array<[function_name: string, result: unknown, ...args: unknown[]]> = [
    ['PageByName', by_name('pages')],
    ['MobileViewByName', by_name('mobile_views')],
    ['CustomByNameV2', by_name('element_definitions')],
    ['APIWFByName', in_small_letters],
    ['APIWFByName', as_written, true],
    ['DefaultValues', default_values],
    ['OAuthProviders', [...with_login.map((id) => `apiconnector2-${id}`), ...plugins_with_login]],
    [
      'UserCalls',
      [
        ...with_login.map((id) => `apiconnector2-${id}_oauth_user_data_call`),
        ...plugins_with_login.map((id) => `${id}-oauth_user_data_call`),
      ],
    ],
    ['AppFonts', []],
  ];
  return Object.fromEntries(
    results.map(([function_name, result, ...args]) => [
      JSON.stringify({ function_name, args }),
      result,
    ]),
  );
}
