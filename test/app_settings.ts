import { set_global_lib } from '../src/lib.ts';

/** Installs an app that has nothing but public settings, and gives them to be filled. */
export function install_settings(): Record<string, unknown> {
  const settings: Record<string, unknown> = {};
  const app = { get_public_setting: (name: string) => settings[name] ?? null };
  set_global_lib({ app: () => app } as never);
  return settings;
}
