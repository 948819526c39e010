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
config.resolver.resolveRequest = (context, name, platform) =>
  platform === 'web' && name === './utils/measureLayout'
    ? { type: 'sourceFile', filePath: list_measures }
    : context.resolveRequest(context, name, platform);

module.exports = config;
