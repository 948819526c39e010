/** A view with an element of a plugin, for tests of what plugins can do. */
import type { ElementInstance } from '../src/core/element_instance/index.ts';
import type {
  PluginDefinition,
  PluginElementRecord,
} from '../src/lang/contracts/plugin_definition.ts';
import { runmode_pluginservice_getter } from '../src/services/client/runmode_pluginservice_getter.ts';
import { get_plugin, initialize } from '../src/services/shared/plugin_getter.ts';
import type { ThirdPartyPluginWrapper } from '../src/services/shared/ThirdPartyPluginWrapper.ts';
import { open_view } from './world.ts';

let count = 0;

/** Installs it under an id that no other test has: what plugins make is kept by their ids. */
export function install(definition: PluginDefinition, version = '1.0.0'): ThirdPartyPluginWrapper {
  const id = `1700000000000x${String(++count).padStart(18, '0')}`;
  globalThis.plugins = { [id]: definition };
  initialize(runmode_pluginservice_getter, () => ({ react: 'the library' }));
  return get_plugin(id, version);
}

/** The plugin has one element type, of which the view shows one element. */
export function open_element(
  record: PluginElementRecord,
  { more = {}, ...world }: Parameters<typeof open_view>[1] & { more?: PluginDefinition } = {},
  properties: object = {},
) {
  const plugin = install({ human: 'Stars', plugin_elements: { stars: record }, ...more });
  const type = `${plugin.name}-stars`;
  const page = open_view(
    { stars: { type, properties } },
    {
      ...world,
      definitions: {
        ...world.definitions,
        [`Element:${type}`]: plugin.get_element(type),
      },
    },
  );
  const [element] = page.children as [ElementInstance];
  return { plugin, page, element };
}
