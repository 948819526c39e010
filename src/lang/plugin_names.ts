import { PLUGIN_SEPARATOR } from '@/constants/plugin';

/** The plugin's id and the plugin's own name of a type: "1620x5-AAC" gives ["1620x5", "AAC"]. */
export function get_plugin_and_type(
  name: string | null | undefined,
): [plugin_id: string | null, type: string | null] {
  if (!name) return [null, null];
  const cut = name.indexOf(PLUGIN_SEPARATOR);
  return cut < 0 ? [null, name] : [name.slice(0, cut), name.slice(cut + 1)];
}

/** While a plugin is being tested its id ends in "_current" and more. */
export const get_plugin_id = (text: string): string => text.split('_current', 1)[0] ?? text;
