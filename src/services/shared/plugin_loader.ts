import { MISSING_PLUGIN } from '@/constants/missing_plugin';
import type { DefinitionOf, Definitions } from '@/lang/contracts/definitions';
import type { AuthorValue } from '@/lang/contracts/values';
import { get_plugin_and_type } from '@/lang/plugin_names';
import { safe_require } from '@/shared/safe_require';
import { UnexpectedError } from '@/u/shared/errors';
import { own } from '@/u/shared/k_object';
import { get_plugin } from './plugin_getter';

/** Definitions are fetched by a prefix word, ":" and their name: "Element:Button". */
export const type_to_prefix = {
  element: 'Element',
  event: 'Event',
  action: 'Action',
  ktype: 'Ktype',
  datasource: 'Datasource',
  module: 'Module',
} as const;

type DefinitionKind = keyof typeof type_to_prefix;
export type PluginPrefixes = {
  readonly [Kind in DefinitionKind]: `${(typeof type_to_prefix)[Kind]}:`;
};
type Tables = {
  [Kind in DefinitionKind]?: Record<string, Definitions[(typeof type_to_prefix)[Kind]]>;
};

const kinds = new Map(
  Object.entries(type_to_prefix).map(([kind, prefix]) => [
    prefix as string,
    kind as DefinitionKind,
  ]),
);

let tables: Tables | undefined;
/** Those of the tables that were asked for. */
const loaded = new Map<string, AuthorValue>();

/** Only the first call counts. What enters the tables later is found too. */
export function inject_dependencies(injected: Tables): void {
  tables ??= injected;
}

/** `extra` is for the plugin that is asked for an element. */
export function load_plugin<Name extends string>(
  name: Name,
  optional?: false,
  extra?: unknown,
): DefinitionOf<Name>;
export function load_plugin<Name extends string>(
  name: Name,
  optional: boolean,
  extra?: unknown,
): DefinitionOf<Name> | null;
export function load_plugin(name: string, optional = false, extra?: unknown): AuthorValue {
  if (!tables) throw new UnexpectedError('Loading a plugin before the loader was initialized');
  if (name.startsWith('Module:')) {
    return safe_require(`./optional/${name.slice('Module:'.length)}`);
  }
  const definition = loaded.get(name) ?? from_table(name, tables) ?? from_plugin(name, extra);
  if (!definition) {
    if (optional) return null;
    throw new UnexpectedError(`${MISSING_PLUGIN} ${name}`);
  }
  // Reusable elements read here what they are built on.
  definition.plugin_retrieved_name = name;
  return definition;
}

/** A table's entry may be a getter, whose module runs only now. */
function from_table(name: string, tables: Tables): AuthorValue {
  const [prefix, rest] = split_prefix(name);
  const kind = kinds.get(prefix);
  const definition = own<AuthorValue>(kind && tables[kind], rest);
  if (definition) loaded.set(name, definition);
  return definition;
}

/** Plugins bring elements, actions and events. They keep their own cache. */
function from_plugin(name: string, extra: unknown): AuthorValue {
  const [prefix, type_name] = split_prefix(name);
  const [plugin_id, type] = get_plugin_and_type(type_name);
  const plugin = () => get_plugin(plugin_id);
  if (prefix === 'Element' && type) return plugin()?.get_element(type_name, extra);
  if (prefix === 'Action' && type) return plugin()?.get_action(type_name);
  if (prefix === 'Event' && type_name) return plugin()?.get_event(type_name);
  return undefined;
}

function split_prefix(name: string): [prefix: string, rest: string] {
  const cut = name.indexOf(':');
  return cut < 0 ? ['', name] : [name.slice(0, cut), name.slice(cut + 1)];
}
