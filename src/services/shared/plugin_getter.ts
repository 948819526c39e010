import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import Lib, { or_throw } from '@/lib';
import { owner_error } from '@/logger';
import { ensure_kestro_error, NotReadyError } from '@/u/shared/errors';
import { own } from '@/u/shared/k_object';
import { get_hardcoded_plugin } from './plugin_registry';

/** The wrapper of an installed plugin. */
type PluginService = AuthorValue;

type Packages = Record<string, unknown>;
type Getter = (
  context: unknown,
  plugin_id: string,
  version: string,
  libraries: Packages,
) => PluginService | undefined;

let getter: Getter | undefined;
let load_packages: () => Packages = () => ({});
let packages: Packages | undefined;

/** By id and version. */
const services = new Map<string, PluginService>();

/** `libraries` gives the packages that plugin code may use: the first plugin needs them. */
export function initialize(plugin_getter: Getter, libraries: () => Packages = () => ({})): void {
  getter = plugin_getter;
  load_packages = libraries;
  packages = undefined;
  services.clear();
}

/** The packages that plugin code may use: one table for all. */
export function get_packages(): Packages {
  packages ??= load_packages();
  return packages;
}

/** Nothing when no plugin of the id is installed. */
export function get_plugin(plugin_id: string | null, version?: string): PluginService | undefined {
  const built_in = get_hardcoded_plugin(plugin_id);
  if (built_in || !plugin_id || !getter) return built_in;
  const wanted = version ?? installed_version(plugin_id);
  const key = JSON.stringify([plugin_id, wanted]);
  const known = services.get(key);
  if (known) return known;
  const service = getter(null, plugin_id, wanted, get_packages());
  if (service) services.set(key, service);
  return service;
}

/** The id of a plugin that is being tested may tell so. */
const installed_version = (plugin_id: string): string =>
  String(
    own(Lib()?.app?.()?.get_plugin_versions?.(), plugin_id) ??
      (plugin_id.includes('_current') ? 'current' : ''),
  );

/**
 * What each of the plugins gives, in their order. The owner is told of a plugin whose definition fails,
 * which is left out.
 */
export const from_plugins = <T>(
  versions: Readonly<Record<string, string | boolean>>,
  read: (plugin: PluginService | undefined, plugin_id: string) => T[],
): T[] =>
  Object.entries(versions).flatMap(([plugin_id, version]) => {
    try {
      return read(get_plugin(plugin_id, String(version)), plugin_id);
    } catch (failure) {
      if (failure instanceof NotReadyError) throw failure;
      owner_error('The definition of a plugin has an error', {
        display: `The plugin ${plugin_id} is left out, since its definition has an error`,
        error: ensure_kestro_error(failure),
      });
      return [];
    }
  });

export const from_app_plugins = <T>(read: Parameters<typeof from_plugins<T>>[1]): T[] =>
  from_plugins(or_throw().app().get_plugin_versions(), read);

/** An entry is missing where the app names a plugin that is not installed. */
export const get_app_plugins = (): Array<PluginService | undefined> =>
  from_app_plugins((plugin) => [plugin]);

/** Whether plugin code may read this of a value. */
export function can_use_message(ktype_id: string, name: string): boolean {
  const message = ktypes.get(ktype_id).get_message(name);
  return !!message.is_lookup() || message.public_for_plugins();
}
