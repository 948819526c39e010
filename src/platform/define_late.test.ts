import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { runInNewContext } from 'node:vm';
import { type PluginItem, transformSync } from '@babel/core';
import { expect, test, vi } from 'vitest';

const require_file = createRequire(import.meta.url);
const { plugins } = require_file('../../babel.config.cjs') as { plugins: PluginItem[] };
const { define_late } = require_file('./define_late.cjs');

const sources: Record<string, string> = {
  'src/start.ts': `
    import { big, Small as small } from 'pack';
    import * as pack from 'pack';
    import { word } from './words';
    import { LIMIT } from './limits';
    import { registered } from './registry';
    import { one } from './numbers';
    import { squares } from 'react-dom';
    ran.push('start');
    const [after, whole, hand_on] = ['own', 'names', 'here'];
    const ask = () => { try { return require('./broken').fine; } catch (failure) { return failure; } };
    const optional = () => { try { return require('optional'); } catch { return 'none'; } };
    result = [big(), small, pack.old, word, registered(), ask() === ask(), optional(), LIMIT, one(), squares()];
    throw new Error('here');`,
  'src/words.ts': `export * from './effects'; export { word } from './word';`,
  'src/effects.ts': `import { add } from './registry'; add('effects'); export const other = 1;`,
  'src/limits.ts': `ran.push('limits'); const SECOND = 1000; export const LIMIT = 5 * SECOND;`,
  'src/word.ts': `ran.push('word'); export const word = 'hi'; export const unheard = 'ho'; export function unused() {}`,
  'src/numbers.ts': `export * from './one';`,
  'src/one.ts': `const ONE = new Map([[1, 1]]); export function one() { return ONE.get(1); }`,
  'src/registry.ts': `const all = []; export const add = (one) => all.push(one); export const registered = () => all;`,
  'src/broken.ts': `ran.push('broken'); throw new Error('No such device'); export const fine = 1;`,
  'node_modules/optional/index.js': `export * from './broken';`,
  'node_modules/react-dom/index.js': `
    const all = [];
    for (const each of [1, 2, 3]) all.push(() => each * each);
    export const squares = () => all.map((square) => square());`,
  'node_modules/pack/index.js': `
    import './effect'; export * from './big'; export * from './unused'; export { default as Small } from './small'; export { old } from './old';
    `,
  'node_modules/pack/effect.js': `ran.push('effect');`,
  'node_modules/pack/big.js': `ran.push('big'); export function big() { return 'big'; }`,
  'node_modules/pack/small.js': `export default 'small';`,
  'node_modules/pack/old.js': `exports.old = 'old';`,
  'node_modules/pack/unused.js': `ran.push('unused'); export const unused = 1;`,
};
const paths = Object.keys(sources);
const number = (path: string) => paths.indexOf(path);

/** A module in the form in which Metro hands it to who writes the bundle. */
function transformed(path: string) {
  const made = transformSync(sources[path] ?? '', {
    filename: `/${path}`,
    babelrc: false,
    configFile: false,
    caller: { name: 'metro', platform: 'android' } as never,
    plugins: [...plugins, '@babel/plugin-transform-modules-commonjs'],
  })?.code;
  const names: string[] = [];
  const code = (made ?? '')
    .replace(/require\((['"])(.*?)\1\)/g, (_all, _quote, name) => {
      if (!names.includes(name)) names.push(name);
      const told = name === 'optional' ? ', "optional"' : '';
      return `require(_dependencyMap[${names.indexOf(name)}]${told})`;
    })
    .replace(/^(?=.)/gm, '  ');
  const found = (name: string) =>
    paths.find((each) => each.includes(`${/^\w/.test(name) ? `${name}/index` : name.slice(1)}.`));
  const parameters =
    'global, require, _$$_IMPORT_DEFAULT, _$$_IMPORT_ALL, module, exports, _dependencyMap';
  return {
    path,
    dependencies: new Map(
      names.map((name) => [name, { absolutePath: found(name), data: { name } }]),
    ),
    output: [{ type: 'js/module', data: { code: `__d(function (${parameters}) {\n${code}\n});` } }],
  };
}

interface Module {
  output: { data: { code: string } }[];
}

test('a module runs when something of it is used, and who only hands on does not run', () => {
  const modules = paths.map(transformed);
  const write = (_entry: string, scripts: Module[], graph: { dependencies: Map<string, Module> }) =>
    [...scripts, ...graph.dependencies.values()]
      .map(({ output }) => output[0]?.data.code.replace(/\)(?=[^)]*$)/, ',0,[])'))
      .join('\n');
  const bundle: string = define_late(write)(
    'src/start.ts',
    [],
    {
      dependencies: new Map(modules.map((module) => [module.path, module])),
      transformOptions: { platform: 'android', dev: false },
    },
    { createModuleId: number },
  );
  const scope = { ran: [] as string[], result: [] as unknown[] };
  expect(() => runInNewContext(`${bundle}\n__r(0);`, scope)).toThrow('here');
  const expected = ['big', 'small', 'old', 'hi', ['effects'], true, 'none', 5000, 1, [1, 4, 9]];
  expect(scope.result).toEqual(expected);
  expect(scope.ran).toEqual(['start', 'effect', 'big', 'word', 'broken']);
  expect(bundle).not.toContain("ran.push('limits')");
  expect(bundle).not.toContain('src/numbers.ts');
  expect(bundle).not.toMatch(/exports.unheard|unused: unused/);
  // Phones don't take in its names at the start, and compile it without block scoping.
  expect(bundle).toMatch(/new Function\(.*var squares/);

  // Nothing has moved, so that source maps stay right.
  const places = (text: string) =>
    text.split('\n').map((line) => /(throw new Error.*|ran\.push.*)/.exec(line)?.index ?? -1);
  const before = modules[0]?.output[0]?.data.code ?? '';
  const at = bundle.split('\n').findIndex((line) => line.includes("ran.push('start')"));
  const from = at - before.split('\n').findIndex((line) => line.includes("ran.push('start')"));
  const after = bundle.split('\n').slice(from, from + before.split('\n').length);
  expect(places(after.join('\n'))).toEqual(places(before));
});

test('an app whose modules are minified says so, and who asks for one that fails gets its failure', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  const metro = require_file.resolve('metro-runtime/src/polyfills/require.js');
  const module = {
    path: '/src/maps.ts',
    dependencies: new Map(),
    output: [
      {
        type: 'js/module',
        data: { code: '__d(function(g,r,i,a,m,e,d){throw Error("No maps")},1,[]);' },
      },
    ],
  };
  const write = (_entry: string, scripts: Module[], graph: { dependencies: Map<string, Module> }) =>
    [...scripts, ...graph.dependencies.values()]
      .map(({ output }) => output[0]?.data.code)
      .join('\n');
  const bundle: string = define_late(write)(
    '',
    [{ path: metro, output: [{ data: { code: readFileSync(metro, 'utf8') } }] }],
    {
      dependencies: new Map([[module.path, module]]),
      transformOptions: { platform: 'ios', dev: false },
    },
    { createModuleId: () => 1 },
  );
  const reportFatalError = vi.fn();
  const scope = { __DEV__: false, __METRO_GLOBAL_PREFIX__: '', ErrorUtils: { reportFatalError } };
  const run = (code: string) => runInNewContext(`var global = globalThis; ${code}`, { ...scope });
  expect(() => run(`${bundle}\n__r(1);`)).toThrow('No maps');
  expect(reportFatalError).not.toHaveBeenCalled();
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('/src/maps.ts'));
  warn.mockRestore();
});
