import type { AuthorValue } from '@/lang/contracts/values';
import { get_plugin_and_type } from '@/lang/plugin_names';
import { or_throw } from '@/lib';
import { error, verbose } from '@/logger';
import { autorun_cache } from '@/u/shared/async/autorun_cache';
import { from_app_plugins, get_plugin } from './shared/plugin_getter';

/** What the installed plugins offer together. */

/** The calls that give data, by "plugin.call". */
export const get_api_calls = autorun_cache(
  (): Record<string, AuthorValue> =>
    Object.fromEntries(
      from_app_plugins((plugin, plugin_id) => {
        const names: string[] = plugin?.get_public_calls() ?? [];
        return names.flatMap((call_name) => {
          const name = `${plugin_id}.${call_name}`;
          const call = plugin.get_call(call_name);
          if (!call) error('could not find call', { name });
          return call ? [[name, call]] : [];
        });
      }),
    ),
);

const have_same_members = (a: Set<string>, b: Set<string>) =>
  a.size === b.size && [...a].every((name) => b.has(name));

export const get_api_calls_ids = autorun_cache({
  fn: () => new Set(Object.keys(get_api_calls())),
  compare_fn: have_same_members,
});

/** The ids of the data types that plugins make public. */
export const get_ktype_ids = autorun_cache((): string[] =>
  from_app_plugins((plugin) => {
    const names: string[] = plugin?.get_public_ktypes?.() ?? [];
    const types = plugin?.get_ktypes();
    return names.map((name) => types[name].full_name);
  }),
);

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

/** What signs a user in at another service: a plugin's own, or one that the plugin names. */
export function get_oauth_authenticator(provider: string | null | undefined): AuthorValue {
  if (!provider) return undefined;
  const [plugin_id, name] = get_plugin_and_type(provider);
  return plugin_id
    ? get_plugin(plugin_id)?.get_authenticator(name, 'oauth')
    : get_plugin(provider)?.get_authenticator();
}

const told = new Set<string>();

/** Equal records are logged once. */
export function log_plugin_element_init(data: Record<string, unknown>): void {
  const key = JSON.stringify(data);
  if (told.has(key)) return;
  told.add(key);
  verbose('plugin initialized', data);
}

/** For code that looks for it; nothing sets it. */
export const _last_date_generated = null;
