import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import { get_hardcoded_plugin } from './plugin_registry';

/** The wrapper of an installed plugin. */
export type PluginService = AuthorValue;

type Getter = (
  plugin_id: string | null,
  version: string | undefined,
  libraries: Record<string, unknown>,
) => PluginService | undefined;

let getter: Getter | undefined;
let packages: Record<string, unknown> = {};

/** `libraries` are the packages that plugin code may use. */
export function initialize(plugin_getter: Getter, libraries: Record<string, unknown>): void {
  getter = plugin_getter;
  packages = libraries;
}

/** The packages that plugin code may use: one table for all. */
export const get_packages = (): Record<string, unknown> => packages;

/** Nothing when no plugin of the id is installed. */
export function get_plugin(plugin_id: string | null, version?: string): PluginService | undefined {
  return get_hardcoded_plugin(plugin_id) ?? getter?.(plugin_id, version, packages);
}

/** An entry is missing where the app names a plugin that is not installed. */
export function get_app_plugins(): Array<PluginService | undefined> {
  return or_throw()
    .app()
    .list_plugins()
    .map((plugin_id: string) => get_plugin(plugin_id));
}

/** Whether plugin code may read this of a value. */
export function can_use_message(ktype_id: string, name: string): boolean {
  const message = ktypes.get(ktype_id).get_message(name);
  return !!message.is_lookup() || message.public_for_plugins();
}
