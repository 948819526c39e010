const { execFileSync } = require('node:child_process');
const { resolve } = require('node:path');

const at_top = (path) => resolve(__dirname, '..', path);

/** By the names of the modules in whose place they stand. */
const files = new Map([
  ['../shipped_app.ts', at_top('.expo/example/shipped_app.json')],
  ['./shipped_elements.ts', at_top('.expo/example/shipped_elements.json')],
]);

/**
 * Gives the apps that a build takes in. A definition holds its owner's keys and the work of its server, which no
 * phone or page may have: so it is read here, before the build begins.
 */
exports.ship_apps = () => {
  // Other tools may run the build with an older Node.
  const node = at_top('node_modules/node/bin/node');
  const app = process.env.APP || 'example/served_app.ts';
  execFileSync(node, [at_top('example/ship_apps.ts'), app, ...files.values()], {
    cwd: at_top('.'),
    stdio: ['ignore', 'ignore', 'inherit'],
  });
  return files;
};
