import client_config from '@/client_config';
import type { PluginDefinition } from '@/lang/contracts/plugin_definition';
import { get_plugin_id } from '@/lang/plugin_names';
import { owner_error, owner_warn } from '@/logger';
import { ThirdPartyPluginWrapper } from '@/services/shared/ThirdPartyPluginWrapper';
import { is_empty, json_parse, own } from '@/u/shared/k_object';

/** Each is told once in a run, whichever plugin it concerns. */
let has_told_of_testing = false;
let has_told_of_safe_mode = false;

/** Makes the service of a plugin from the app's data. Nothing for one that the app doesn't bring. */
export function runmode_pluginservice_getter(
  _context: unknown,
  plugin_id: string,
  version: string,
  libraries: Record<string, unknown>,
): ThirdPartyPluginWrapper | undefined {
  const plugins = globalThis.plugins;
  // One that is being tested may stand there by its own id.
  const found = own(plugins, plugin_id) ?? own(plugins, get_plugin_id(plugin_id));
  const definition = (typeof found === 'string' ? json_parse(found) : found) as
    | PluginDefinition
    | null
    | undefined;
  if (!definition) {
    tell_of_missing(plugin_id);
    return undefined;
  }
  if (is_empty(definition)) return undefined;
  if (version === 'current') tell_of_testing();
  return new ThirdPartyPluginWrapper(plugin_id, version, definition, libraries);
}

function tell_of_missing(plugin_id: string): void {
  if (!globalThis.kestro_no_third_party_plugin) {
    owner_error('Plugin could not be loaded', {
      display: `The plugin ${plugin_id} could not be loaded. Please check it exists.`,
    });
    return;
  }
  if (!has_told_of_safe_mode) owner_warn('Community plugins are not loaded in safe mode.');
  has_told_of_safe_mode = true;
}

function tell_of_testing(): void {
  if (has_told_of_testing) return;
  has_told_of_testing = true;
  owner_warn(
    'Using plugins in testing mode can considerably slow down your application as they are not cached. You should only use a test app to test plugins.',
  );
  if (client_config.is_dedicated) {
    owner_warn(
      'Testing plugins should not be done with an application in a dedicated cluster. Please test your plugin with an app on the main cluster.',
    );
  }
}
