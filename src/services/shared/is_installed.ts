import { or_throw } from '@/lib';

/** Whether the app has the plugin. */
export const is_installed = (plugin_id: string): boolean =>
  or_throw().app().list_plugins().includes(plugin_id);
