import { changes_of_4 } from './4_alpha';
import type { PluginApiVersion } from './base';

export const version_4: PluginApiVersion = {
  message: 'Updated plugins to run on node 22',
  changelog: [
    ...changes_of_4,
    'Updated plugins to run on node 18 as of 06/13/2023 (Now node 22)',
    'Plugins created on node 18 will automatically be updated to node 22, no further action required',
  ],
  date: 1751446800000,
};
