import type { AuthorValue } from '@/lang/contracts/values';
import { get_plugin_and_type } from '@/lang/plugin_names';
import { or_throw } from '@/lib';
import { error } from '@/logger';
import { get_plugin } from './plugin_getter';

/** What the installed plugins offer together. */

/** The calls that tell something about a user, by their own names. */
export function get_user_calls(): Map<string, AuthorValue> {
  const calls = new Map<string, AuthorValue>();
  for (const full_name of or_throw().app().get_user_calls() ?? []) {
    const [plugin_id, name] = get_plugin_and_type(full_name);
    const call = plugin_id && get_plugin(plugin_id)?.get_call(name);
    if (call) calls.set(name as string, call);
  }
  return calls;
}

/** The calls that plugins offer to authors, by "plugin.call". */
export function get_api_calls(): Record<string, AuthorValue> {
  const calls: Record<string, AuthorValue> = {};
  for (const plugin_id of or_throw().app().list_plugins()) {
    const plugin = get_plugin(plugin_id);
    for (const call_id of plugin?.get_public_calls() ?? []) {
      const name = `${plugin_id}.${call_id}`;
      const call = plugin.get_call(call_id);
      if (call) calls[name] = call;
      else error('could not find call', { name });
    }
  }
  return calls;
}

/** The ids of the data types that plugins make public. */
export const get_ktype_ids = (): string[] =>
  or_throw()
    .app()
    .list_plugins()
    .flatMap((plugin_id) => {
      const plugin = get_plugin(plugin_id);
      const names: string[] = plugin?.get_public_ktypes?.() ?? [];
      return names.map((name) => plugin.get_ktypes()[name].full_name);
    });

/** What signs a user in at another service: a plugin's own, or one that the plugin names. */
export function get_oauth_authenticator(provider: string | null | undefined): AuthorValue {
  if (!provider) return undefined;
  const [plugin_id, name] = get_plugin_and_type(provider);
  return plugin_id
    ? get_plugin(plugin_id)?.get_authenticator(name, 'oauth')
    : get_plugin(provider)?.get_authenticator();
}
