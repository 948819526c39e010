import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { get_plugin_and_type } from '@/lang/plugin_names';
import { get_plugin } from '@/services/shared/plugin_getter';
import { on_demand } from '@/u/shared/on_demand';

/** What builds the built-in types, by their names. */
export const element_builders: Record<string, (type: string) => ElementDefinition> = {};

/** The built-in element types by name. Whoever first asks for one has it built. */
export const registered_elements = on_demand(element_builders);

/** The definition of an element type, a plugin's included. Reusable elements have none here. */
export function get_element_object(type: string, refresh = false): ElementDefinition | undefined {
  if (type === 'CustomElement') return undefined;
  if (Object.hasOwn(registered_elements, type)) return registered_elements[type];
  const [plugin_id] = get_plugin_and_type(type);
  return plugin_id ? get_plugin(plugin_id)?.get_element(type, refresh) : undefined;
}
