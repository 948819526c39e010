import type { PluginApiVersion } from './base';

export const version_0: PluginApiVersion = {
  message: 'Initial API Version',
  changelog: [],
  date: 1477087595000,
  fix_server_dates: false,
  fix_server_field_types(types) {
    for (const [name, type] of Object.entries(types)) types[name] = type.replace('Date', 'String');
    return types;
  },
  old_server_list: true,
};
