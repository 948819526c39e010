import { version_0 } from './0';
import { version_1 } from './1';
import { version_2 } from './2';
import { version_3 } from './3';
import { version_4 } from './4';
import { version_4_alpha } from './4_alpha';
import { base, type PluginApiBehaviour, type PluginApiVersion } from './base';

export const LATEST_VERSION = '4';
export const LATEST_PUBLIC_VERSION = 4;

interface Metadata {
  display_name: string;
  /** Of the server's script runtime, its major version. */
  node_version: number;
  is_public: boolean;
  can_upgrade: boolean;
}

const metadata = (
  display_name: string,
  node_version: number,
  is_public: boolean,
  can_upgrade: boolean,
): Metadata => ({ display_name, node_version, is_public, can_upgrade });

/** From the oldest to the newest. */
const versions: ReadonlyMap<string, PluginApiVersion & { metadata: Metadata }> = new Map([
  ['0', { ...version_0, metadata: metadata('0', 14, true, true) }],
  ['1', { ...version_1, metadata: metadata('1', 14, true, true) }],
  ['2', { ...version_2, metadata: metadata('2', 14, true, true) }],
  ['3', { ...version_3, metadata: metadata('3', 14, true, false) }],
  ['4_alpha', { ...version_4_alpha, metadata: metadata('4 (alpha)', 18, false, false) }],
  ['4', { ...version_4, metadata: metadata('4', 22, true, false) }],
]);

/** The place of each version among all. */
export const meta_mapping: Readonly<Record<string, number>> = Object.fromEntries(
  Array.from(versions.keys(), (version, place) => [version, place]),
);

export type PluginApi = PluginApiBehaviour & PluginApiVersion;

let merged: Map<string, PluginApi> | undefined;

/** How the runtime behaves for plugins of the version: nothing for one that there isn't. */
export function get_pv(version: string | number = '0'): PluginApi | undefined {
  merged ??= merge();
  return merged.get(String(version));
}

/** What a version changed holds for those before it, until one of these says otherwise. */
function merge(): Map<string, PluginApi> {
  const behaviours = new Map<string, PluginApi>();
  let later: PluginApiBehaviour = base;
  for (const [name, { metadata: _, ...version }] of [...versions].reverse()) {
    const behaviour = { ...later, ...version };
    behaviours.set(name, behaviour);
    later = behaviour;
  }
  return behaviours;
}

export const get_pv_metadata = (version: string | number = '0'): Metadata | undefined =>
  versions.get(String(version))?.metadata;

let messages: Array<Pick<PluginApiVersion, 'message' | 'changelog' | 'date'> & { id: string }>;

export function get_all_version_messages(): typeof messages {
  messages ??= Array.from(versions, ([id, { message, changelog, date }]) => ({
    id,
    message,
    changelog,
    date,
  }));
  return messages;
}
