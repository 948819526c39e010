const { resolve } = require('node:path');
const { getDefaultConfig } = require('expo/metro-config');

const config = getDefaultConfig(__dirname);
const { getTransformOptions } = config.transformer;

// A module runs when something of it is first used, not when another module that names it runs: the
// first view waits for a third of the modules only.
config.transformer.getTransformOptions = async (...request) => {
  const options = await getTransformOptions(...request);
  return { ...options, transform: { ...options.transform, inlineRequires: true } };
};

// Phones write some code of plugins anew (`src/platform/phone_script`).
const node_for_babel = `${__dirname}/src/platform/node_for_babel.cjs`;
config.resolver.extraNodeModules = { path: node_for_babel, assert: node_for_babel };

const list_measures = `${__dirname}/src/platform/list_measures.web.ts`;
const own_app = process.env.APP && resolve(__dirname, process.env.APP);
config.resolver.resolveRequest = (context, name, platform) => {
  if (platform === 'web' && name === './utils/measureLayout') {
    return { type: 'sourceFile', filePath: list_measures };
  }
  if (own_app && name === '../served_app.ts') return { type: 'sourceFile', filePath: own_app };
  return context.resolveRequest(context, name, platform);
};

const { getPolyfills } = config.serializer;
config.serializer.getPolyfills = (options) =>
  options.platform === 'web'
    ? getPolyfills(options)
    : [...getPolyfills(options), require.resolve('./src/platform/define_late.cjs')];

module.exports = config;
