/*
 * Bundles tiny modules with `define_late` around a simple writer and runs the resulting script in
 * a context of its own. The modules record in `ran` that they were run, which shows both what was
 * made and how often.
 */
import { createRequire } from 'node:module';
import { runInNewContext } from 'node:vm';
import { expect, test, vi } from 'vitest';

const { define_late } = createRequire(import.meta.url)('./define_late.cjs');

interface Module {
  path: string;
  output: { type: string; data: { code: string } }[];
}

const given = 'global, require, importDefault, importAll, module, exports, _dependencyMap';
/**
 * Another `start` gives a module that doesn't begin with `__d(`, which is what makes `define_late`
 * step back.
 */
const module = (path: string, text: string, start = `__d(function (${given}) {`): Module => ({
  path,
  output: [{ type: 'js/module', data: { code: `${start}\n${text}\n});` } }],
});

/** Metro's part: it writes one text after the other, each with the module's number and those that it asks for. */
function bundle(modules: Module[]): string {
  const paths = modules.map(({ path }) => path);
  // Puts number and list before the last closing parenthesis, which still ends the module's call,
  // since what `define_late` appends contains none. Every module gets the same list, so a place in
  // it equals a module's number.
  const write = (
    _: string,
    scripts: Module[],
    { dependencies }: { dependencies: Map<string, Module> },
  ) =>
    [
      ...scripts.map(({ output }) => output[0]?.data.code),
      ...Array.from(dependencies.values(), ({ path, output }) =>
        output[0]?.data.code.replace(/\)(?=[^)]*$)/, `,${paths.indexOf(path)},[0,1,2,3])`),
      ),
    ].join('\n');
  const graph = {
    dependencies: new Map(modules.map((each) => [each.path, each])),
    transformOptions: { platform: 'android', dev: false },
  };
  return define_late(write)('', [], graph, {
    createModuleId: (path: string) => paths.indexOf(path),
  });
}

test('a module is made when somebody first asks for it, and one that fails does so for all who ask', () => {
  // Place 7 lies outside the list and gives undefined, for which no case exists. `importDefault`
  // takes the number itself and returns the whole exports here, as the module isn't marked
  // `__esModule`.
  const start = `
    const ask = (place) => { try { return require(_dependencyMap[place]); } catch (failure) { return failure; } };
    result = [ask(1).name, ask(1).name, require.importDefault(1).name, ask(2), ask(2), ask(7)];`;
  const code = bundle([
    module('start.js', start),
    module('used.js', `ran.push('used'); exports.name = 'used';`),
    module('broken.js', `ran.push('broken'); throw Error('No such device');`),
    module('unused.js', `ran.push('unused');`),
  ]);
  const scope = { ran: [] as string[], result: [] as unknown[] };
  runInNewContext(`${code}\n__r(0);`, scope);
  const [first, second, by_default, failure, again, unknown] = scope.result;
  expect([first, second, by_default]).toEqual(['used', 'used', 'used']);
  expect(String(failure)).toBe('Error: No such device');
  // The very same error object, as the failure is kept instead of running the module again.
  expect(again).toBe(failure);
  expect(String(unknown)).toContain('unknown module');
  // Asked for three times, `used` ran once; `unused` never did.
  expect(scope.ran).toEqual(['used', 'broken']);
  // So that source maps stay right.
  expect(code.split('\n')).toContain(`ran.push('used'); exports.name = 'used';`);
});

test('an app of which a module is written otherwise stays as Metro has written it, and says so', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  const code = bundle([module('new.js', 'ran()', 'define(function () {')]);
  // Only the number and the list were added: there is no `__make` around the module.
  expect(code).toBe('define(function () {\nran()\n},0,[0,1,2,3]);');
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('new.js'));
  warn.mockRestore();
});
