import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { or_throw } from '@/lib';

/** The definition of an element type, built in or from a plugin; nothing when it isn't installed. */
export function load_element_definition(
  type: string | null | undefined,
  in_development = false,
): ElementDefinition | null {
  if (!type) return null;
  const lib = or_throw();
  return lib.load_plugin(`${lib.plugin_prefixes.element}${type}`, true, in_development);
}
