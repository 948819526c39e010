const { resolve } = require('node:path');
const { getDefaultConfig } = require('expo/metro-config');
const { define_late } = require('./src/platform/define_late.cjs');

const config = getDefaultConfig(__dirname);

// Phones write some code of plugins anew (`src/platform/phone_script`).
const node_for_babel = `${__dirname}/src/platform/node_for_babel.cjs`;
config.resolver.extraNodeModules = { path: node_for_babel, assert: node_for_babel };

config.serializer.customSerializer = define_late(config.serializer.customSerializer);

const own_app = process.env.APP && resolve(__dirname, process.env.APP);
const served = (name) => (name === '../served_app.ts' && own_app) || name;

const list_measures = `${__dirname}/src/platform/list_measures.web.ts`;
config.resolver.resolveRequest = (context, asked, platform, name = served(asked)) =>
  platform === 'web' && name === './utils/measureLayout'
    ? { type: 'sourceFile', filePath: list_measures }
    : context.resolveRequest(context, name, platform);

module.exports = config;
