import type { PluginApiVersion } from './base';

export const version_1: PluginApiVersion = {
  message: 'Updated server-side actions API to match client-side one',
  changelog: [
    'Changed List.get() for server-side actions to be (start, length), just like client-side actions, instead of (start, end)',
    'Dates now reach server-side actions as date objects instead of as texts',
  ],
  date: 1598479637000,
  kestro_props_as_functions: false,
};
