import type { ApiDefinition } from '@/lang/contracts/api_definition';
import type { PluginDefinition } from '@/lang/contracts/plugin_definition';
import { public_apis } from './public_apis.ts';
import type { BackendWorkflow, Definition, Plugins } from './ship.ts';
import { records_in } from './stored_forms.ts';

/**
 * The app as everybody may know it who has it on his phone. What backend workflows do stays on the server, and
 * so do the keys of outside services and the code that plugins run there.
 */
export function public_app(definition: Definition): Definition {
  const { api, plugins, ...others } = without_keys(definition);
  return {
    ...others,
    ...(api && { api: without_work(api) }),
    ...(plugins && { plugins: public_plugins(plugins) }),
  };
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

/** Of the private settings, phones have only the one that names the app to them. */
function without_keys(definition: Definition): Definition {
  const { secure, client_safe, ...others } = definition.settings ?? {};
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
