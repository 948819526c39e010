import type { ApiDefinition } from '@/lang/contracts/api_definition';
import type { PluginDefinition } from '@/lang/contracts/plugin_definition';
import { S, shrink, shrink_object } from '@/lang/json/shrinks';
import { public_apis } from './public_apis.ts';
import { type Identified, records_in, type Stored } from './stored_forms.ts';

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

interface BackendWorkflow extends Stored {
  id?: string;
  properties?: Stored & { wf_name?: string };
}

/** An app's definition with long keys, as far as its indexes go into it. */
export interface Definition extends Stored {
  _id: string;
  app_version: string;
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

/**
 * What the app's server makes of a definition before it ships it: short keys, and indexes. What
 * backend workflows do stays there, and so do the keys of outside services and the code that plugins
 * run there.
 */
export function ship({ plugins, ...definition }: Definition, is_for_server = false) {
  const stored: Definition = shrink_object(is_for_server ? definition : for_phones(definition));
  return {
    appjson: { ...stored, _index: { id_to_path: paths_by_id(stored) } },
    kestro_run_derived: derived(definition, plugins),
    plugins: is_for_server ? plugins : plugins && public_plugins(plugins),
  };
}

function for_phones(definition: Definition): Definition {
  const { api, ...others } = without_keys(definition);
  return api ? { ...others, api: without_work(api) } : others;
}

/** What somebody has to know of a backend workflow who starts it: its name, and what it is given. */
const TOLD = [
  ...['wf_name', 'event_name', 'parameters', 'parameter_def', 'data_type'],
  'custom_event_data_type',
];

/** Conditions, addresses and texts of backend workflows are for nobody's eyes. */
const without_work = (api: Record<string, BackendWorkflow>): Record<string, BackendWorkflow> =>
  Object.fromEntries(
    records_in(api).map(([key, { id, type, properties }]) => {
      const told = Object.entries(properties ?? {}).filter(([name]) => TOLD.includes(name));
      return [key, { id, type, properties: Object.fromEntries(told) }];
    }),
  );

type Plugins = Record<string, PluginDefinition>;

/** A plugin may be stored as a text. Of one that can't be read nobody knows what is secret in it. */
function definition_of(plugin: PluginDefinition | string): PluginDefinition {
  if (typeof plugin !== 'string') return plugin;
  try {
    return JSON.parse(plugin);
  } catch {
    return {};
  }
}

const public_plugins = (plugins: Plugins): Plugins =>
  Object.fromEntries(
    Object.entries(plugins).map(([id, stored]) => {
      const { plugin_api, plugin_actions, ...plugin } = definition_of(stored);
      const actions = records_in(plugin_actions).map(([name, { code, ...action }]) => [
        name,
        { ...action, code: { client: code?.client } },
      ]);
      const shipped = {
        ...plugin,
        ...(plugin_api && public_apis({ plugin_api: plugin_api as ApiDefinition })),
        ...(plugin_actions && { plugin_actions: Object.fromEntries(actions) }),
      };
      return [id, shipped as PluginDefinition];
    }),
  );

interface Settings {
  client_safe?: { apiconnector2_apis?: Record<string, ApiDefinition> };
  secure?: { mobile?: { app_scheme?: string } };
}

/** Of the private settings, phones have only the one that names the app to them. */
function without_keys<App extends Stored>(definition: App): App {
  const { secure, client_safe, ...others } = (definition.settings ?? {}) as Settings;
  const { apiconnector2_apis: apis } = client_safe ?? {};
  if (!secure && !apis) return definition;
  const { app_scheme } = secure?.mobile ?? {};
  const settings = {
    ...others,
    ...(client_safe && {
      client_safe: { ...client_safe, ...(apis && { apiconnector2_apis: public_apis(apis) }) },
    }),
    ...(secure && { secure: app_scheme ? { mobile: { app_scheme } } : {} }),
  };
  return { ...definition, settings };
}

/** Whatever has an id is found by it, but nothing inside the properties of something. */
function paths_by_id(stored: Stored): Record<string, string> {
  const paths: Record<string, string> = {};
  const visit = (place: Stored, path: string) => {
    if (path && typeof place.id === 'string') paths[place.id] = path;
    for (const [key, value] of Object.entries(place)) {
      if (key === S.properties || typeof value !== 'object' || value === null) continue;
      visit(value as Stored, path ? `${path}.${key}` : key);
    }
  };
  visit(stored, '');
  return paths;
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
  const { client_safe } = (definition.settings ?? {}) as Settings;
  const apis = records_in(client_safe?.apiconnector2_apis);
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
