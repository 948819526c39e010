import type { KtypePlugin } from '@/lang/contracts/ktype';
import type { MessageSpec } from '@/lang/contracts/message';
import { build_is_contained_by_list, build_is_not_contained_by_list } from './list_utilities';

/** A simple type in the making: its operators stand in a table. */
type SimpleSpec = Omit<KtypePlugin, 'get_message_names' | 'get_message'> & {
  messages: Record<string, MessageSpec>;
};

/** Values of these types don't compare well enough to be sought in a list. */
const never_in_lists = new Set(['null', 'geographic_address', 'key_combination']);
/** System types live in a namespace of their own, though they are built by their plain names. */
const system_types = new Set(['error', 'json', 'bool', 'uid']);

/** Completes the record it is given, without copying it. */
export function build_simple(name: string, spec: SimpleSpec): KtypePlugin {
  const messages = new Map(Object.entries(spec.messages));
  const id = system_types.has(name) ? `sys.${name}` : name;
  if (!never_in_lists.has(name)) {
    messages.set('is_contained_by_list', build_is_contained_by_list(id));
    messages.set('is_not_contained_by_list', build_is_not_contained_by_list(id));
  }
  const plugin = Object.assign(spec as unknown as KtypePlugin, {
    name,
    get_message_names: () => [...messages.keys()],
    get_message: (message: string) => messages.get(message),
    is_simple: spec.is_simple ?? true,
    get_kestro_null: spec.get_kestro_null ?? (() => null),
  });
  delete (plugin as Partial<SimpleSpec>).messages;
  return add_basic_displays(plugin);
}

/** A display that the plugin doesn't mention is as at run time; one that it sets to null stays out. */
export function add_basic_displays(plugin: KtypePlugin): KtypePlugin {
  if (!('export_to_string' in plugin)) plugin.export_to_string = plugin.runmode_display;
  if (!('debugging_display' in plugin)) plugin.debugging_display = plugin.runmode_display;
  return plugin;
}
