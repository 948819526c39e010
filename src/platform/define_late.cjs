/*
 * A phone's app as Metro writes it begins with a call for each of its modules:
 *
 *     __d(function (global, require, …) { the module's text }, its number, [the numbers of those it asks for]);
 *
 * An engine makes 4500 functions and lists by that before the first module runs, and the first view needs a quarter
 * of them. So here all these calls stand in one function, which makes the one that is asked for:
 *
 *     __make = function (id) { switch (id) {
 *     case 0: __d(…); return;
 *     case 1: __d(…); return;
 *
 * Nothing moves within the lines of a module, so source maps stay right.
 */

/** Runs on the phone, in place of Metro's own table of modules. */
function keep_modules(global) {
  /** By number: those that run or have run. */
  const modules = [];
  const require = (id) => (modules[id] ?? run(id)).exports;
  function run(id) {
    const module = { id, exports: {} };
    modules[id] = module;
    try {
      global.__make(id);
    } catch (failure) {
      // Whoever asks again hears the same.
      const get = () => {
        throw failure;
      };
      Object.defineProperty(module, 'exports', { get });
    }
    return module;
  }
  /** What the few modules need whose imports Metro has written. */
  const importDefault = (id) => {
    const exports = require(id);
    return exports?.__esModule ? exports.default : exports;
  };
  const importAll = (id) => {
    const exports = require(id);
    return exports?.__esModule ? exports : { ...exports, default: exports };
  };
  global.__r = Object.assign(require, { importDefault, importAll });
  global.__d = (make, id, asks_for) => {
    const module = modules[id];
    make(global, require, importDefault, importAll, module, module.exports, asks_for);
  };
}

const start = `(${keep_modules})(globalThis);
globalThis.__make = function (id) { switch (id) {
default: throw Error('Requiring unknown module "' + id + '".');`;

const script = (code) => ({
  path: 'define_late',
  dependencies: new Map(),
  getSource: () => Buffer.from(code),
  output: [
    { type: 'js/script/virtual', data: { code, lineCount: code.split('\n').length, map: [] } },
  ],
});

const is_js = ({ type }) => type.startsWith('js/');

/** Around the function that writes a bundle of all modules. */
const define_late = (serialize) => (entry, scripts, graph, options) => {
  const { platform, dev } = graph.transformOptions;
  if (platform === 'web' || dev) return serialize(entry, scripts, graph, options);

  const number = ({ path }) => options.createModuleId(path);
  const modules = [...graph.dependencies.values()].sort((a, b) => number(a) - number(b));
  const other = modules.find(({ output }) => !output.find(is_js)?.data.code.startsWith('__d('));
  if (other) {
    console.warn(`This app starts slowly: ${other.path} isn't written as expected.`);
    return serialize(entry, scripts, graph, options);
  }

  const begin = (module) => `case ${number(module)}:`;
  const written = modules.map((module, place) => {
    const next = modules[place + 1];
    const end = `; return; ${next ? begin(next) : '}};'}`;
    const output = module.output.map((one) =>
      is_js(one) ? { ...one, data: { ...one.data, code: one.data.code + end } } : one,
    );
    return [module.path, { ...module, output }];
  });
  return serialize(
    entry,
    [...scripts, script(`${start} ${begin(modules[0])}`)],
    { ...graph, dependencies: new Map(written) },
    options,
  );
};

module.exports = { define_late };
