/**
 * Sets up the bundler from Expo's defaults, exchanges some modules while their names are resolved,
 * and wraps the serializer.
 */
const { getDefaultConfig } = require('expo/metro-config');
const { ship_apps } = require('./example/ship_apps.cjs');
const { define_late } = require('./src/platform/define_late.cjs');

const config = getDefaultConfig(__dirname);

// Phones write some code of plugins anew (`src/platform/phone_script`).
const node_for_babel = `${__dirname}/src/platform/node_for_babel.cjs`;
config.resolver.extraNodeModules = { path: node_for_babel, assert: node_for_babel };

config.serializer.customSerializer = define_late(config.serializer.customSerializer);

const apps = ship_apps();
const list_measures = `${__dirname}/src/platform/list_measures.web.ts`;
// The bundler passes three arguments; `name` is filled by its default: `./shipped_elements.ts`
// becomes the path of its JSON file, other names stay as they are.
config.resolver.resolveRequest = (context, asked, platform, name = apps.get(asked) ?? asked) =>
  platform === 'web' && name === './utils/measureLayout'
    ? { type: 'sourceFile', filePath: list_measures }
    : context.resolveRequest(context, name, platform);

module.exports = config;
