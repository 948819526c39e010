/*
 * Runs small modules, written here as texts, through the plugins of the app's Babel configuration
 * and checks what they export. `load` compiles and evaluates a module and passes itself as its
 * `require`, so imports lead back into `load`; the table `loaded` lets each module run once.
 */
import { createRequire } from 'node:module';
import { type PluginItem, transformSync } from '@babel/core';
import { expect, test } from 'vitest';

const require_file = createRequire(import.meta.url);
const { plugins } = require_file('../../babel.config.cjs') as { plugins: PluginItem[] };

const react = { useState: 0 };
const sources: Record<string, string> = {
  './counter': `
    export let count = 0;
    export const add = () => { count += step; };
    export const step = 1;
    const last = 9;
    export { last as end };
    export default last;`,
  './old': `const { own } = { own: 3 }, other = require('./ring'), sum = own + other.two(); exports.five = sum;`,
  './own_first': `export * from './counter'; export const step = 2;`,
  './reader': `
    import * as React from 'react';
    import nine, { add, count } from './counter';
    import { end, step } from './own_first';
    import * as unused from './unused';
    add();
    export const later = () => unused;
    export const seen = [count, step, end, nine, React.useState];`,
  './unused': `throw new Error('Nobody has asked for this');`,
  './ring': `import { half } from './half'; export function two() { return 2; } export const one = half;`,
  './half': `import { two } from './ring'; export const half = two() / 2;`,
};
const loaded: Record<string, Record<string, unknown>> = { react };

/** Runs a module as the built app does. */
function load(name: string): Record<string, unknown> {
  if (loaded[name]) return loaded[name];
  const exports = {};
  // Entered before the module runs: `./ring` and `./half` import each other, and without this
  // entry they would load one another endlessly.
  loaded[name] = exports;
  const made = transformSync(sources[name] ?? '', {
    filename: `${name}.js`,
    babelrc: false,
    configFile: false,
    plugins,
  });
  new Function('require', 'exports', made?.code ?? '')(load, exports);
  return exports;
}

test('a module runs when it is first used, and what it exports means the same in the built app', () => {
  // `add()` raises `count` from 0 to 1, which the reader must see; the module's own `step` of 2
  // wins over the 1 from `export *`. `./unused` would throw if it ran, but nobody calls `later`.
  expect(load('./reader').seen).toEqual([1, 2, 9, 9, 0]);
  expect(load('./ring').one).toBe(1);
  expect(load('./old').five).toBe(5);
});
