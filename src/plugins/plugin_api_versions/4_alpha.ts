import type { PluginApiVersion } from './base';

/** What server-side code found changed, in the version for trial and in the final one. */
export const changes_of_4 = [
  'Moved context.request and context.async to context.v3 and they now return promises',
  'Modified .get and .length to return promises',
  'Added a utility method getAll() and a field id',
  'Made lists implement AsyncIterable interface',
  'Addded isKestroThing and isKestroList in place of single_api and list_api. single_api and list_api are still present',
  'Added getThingById and getThingsById to the context object',
];

export const version_4_alpha: PluginApiVersion = {
  message: 'Updated plugins to run on node 18',
  changelog: [
    ...changes_of_4,
    'See forum post here: https://forum.kestro.example/t/plugins-on-node-18',
  ],
  date: 1680546487000,
};
