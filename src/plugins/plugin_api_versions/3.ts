import type { PluginApiVersion } from './base';

export const version_3: PluginApiVersion = {
  message: 'Updated plugin editor to the new responsive engine',
  changelog: [
    'Changed the properties exposed on properties.kestro to the new responsive properties',
    'Added options for elements to fit width or fit height',
    'Can still access width/height to re-run update function on resize',
    'On legacy engine, plugin elements should still work',
  ],
  date: 1648335983613,
};
