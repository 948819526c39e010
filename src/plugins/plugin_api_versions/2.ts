import type { PluginApiVersion } from './base';

export const version_2: PluginApiVersion = {
  message: 'Changed properties object from static properties to functions',
  changelog: [
    'Changed properties object from static properties to get functions; this allows plugin elements ',
    "to be defined with conditional properties that depend on the element's own states",
    'state without throwing a recursion error.',
  ],
  date: 1605784035408,
  responsive_version: 0,
};
