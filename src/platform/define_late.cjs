/*
 * The modules of a phone's app, linked when the app is built.
 *
 * They all stand in one function, which makes a module when somebody first asks for it. Metro's own bundle
 * makes a function, a list and a record for each module before the first one runs, also for those that the
 * first view doesn't need. A module asks for others by their numbers, and where a name is only handed on
 * (`export { a } from './a'`), it asks the module that has it: whoever only hands on needn't run. A text or
 * number that never changes stands where it is used, and its module needn't run, either.
 *
 * Nothing moves in the text of a module, so source maps stay right.
 */
const { readFileSync } = require('node:fs');
const { basename, join, relative } = require('node:path');
const { told, told_names } = require('./late_modules.cjs');

const start = `(function (global) {
  'use strict';
  /** By number: what has run gives this. */
  var modules = [];
  /** Those that are no ES modules may give something else at any time while they run. */
  var running = new Map();
  var run;
  var es_module = Object.defineProperty({}, '__esModule', { value: true });
  function require(id) {
    var exports = modules[id];
    return exports === undefined ? load(id) : exports;
  }
  function load(id) {
    var module = running.get(id);
    if (module !== undefined) return module.exports;
    try {
      run(id);
    } catch (failure) {
      // Whoever asks again hears the same.
      modules[id] = undefined;
      running.set(id, { get exports() { throw failure; } });
    }
    return modules[id] || running.get(id).exports;
  }
  function __d(run, id, is_es) {
    if (is_es.length) run(modules[id] = { __proto__: es_module });
    else {
      var module = { id: id, exports: {} };
      running.set(id, module);
      run(module.exports, module);
      modules[id] = module.exports;
    }
  }
  function after(first, id) {
    require(first);
    return require(id);
  }
  /** Modules of which another one hands on all names, by its number. Who asks for all of it has them run. */
  var behind = new Map();
  function whole(id) {
    var exports = require(id);
    var others = behind.get(id);
    if (!others) return exports;
    behind.delete(id);
    try {
      others.forEach(whole);
    } catch (failure) {
      behind.set(id, others);
      throw failure;
    }
    return exports;
  }
  function hand_on(exports, by, id, names) {
    behind.set(by, (behind.get(by) || []).concat(id));
    names.forEach(function (name) {
      if (Object.prototype.hasOwnProperty.call(exports, name)) return;
      Object.defineProperty(exports, name, { enumerable: true, get: function () { return require(id)[name]; } });
    });
  }
  function default_of(module) {
    return module && module.__esModule ? module : { default: module };
  }
  function all_of(id) {
    var module = require(id);
    if (module && module.__esModule) return module;
    return Object.assign({}, module, { default: module });
  }
  // A module may have names of its own for all but require.
  require.after = after;
  require.whole = whole;
  require.hand_on = hand_on;
  require.importAll = all_of;
  require.importDefault = function (id) { return all_of(id).default; };
  global.__r = require;
  global.__link = function (last, link) {
    modules[last] = undefined;
    run = link(global, require, default_of, __d, {});
  };
})(globalThis);
__link(LAST, function (global, require, _default_of, __d, _dependencyMap) { return function (id) { switch (id) {
default: throw Error('Requiring unknown module "' + id + '".');`;

const head = /^__d\(function ?\(global, require, [\w$]+, [\w$]+, module, exports, \w+\) \{/;
const mark =
  /^ {2}Object\.defineProperty\(exports, (['"])__esModule\1, \{\n {4}value: true\n {2}\}\);$/gm;
/** `late_modules` has written it into each module that asks for a package's own export. */
const default_of = /^ {2}function _default_of\(module\) \{\n.*\n.*\n.*\n {2}\}$/m;
/** Metro adds the name of a module within `try`: code may do without it. */
const kept =
  /\((_kept_[\w$]+) \|\| \(\1 = require\(_dependencyMap\[(\d+)\](?:, "[^"]*")?\)\)\)\.([\w$]+)/g;
const handed_on = /_hand_on\d*\(require\(_dependencyMap\[(\d+)\]\)\);/g;
const asked =
  /require\(_dependencyMap\[(\d+)\](?:, "[^"]*")?\)(\)*)\.([\w$]+)|require\(_dependencyMap\[(\d+)\](?:, "[^"]*")?\)|_dependencyMap\[(\d+)\]/g;

/** Phones lack them, and no first view needs one: they are made when one of them is first named. */
const streams = [
  ...['ReadableStream', 'ReadableStreamDefaultController', 'ReadableByteStreamController'],
  ...['ReadableStreamBYOBRequest', 'ReadableStreamDefaultReader', 'ReadableStreamBYOBReader'],
  ...['WritableStream', 'WritableStreamDefaultController', 'WritableStreamDefaultWriter'],
  ...['ByteLengthQueuingStrategy', 'CountQueuingStrategy'],
  ...['TransformStream', 'TransformStreamDefaultController'],
];
const make_late = `(function (names, make) {
  names.forEach(function (name) {
    function get() {
      names.forEach(function (each) { delete globalThis[each]; });
      make(globalThis);
      return globalThis[name];
    }
    function set(value) {
      Object.defineProperty(globalThis, name, { value: value, writable: true, configurable: true });
    }
    Object.defineProperty(globalThis, name, { get: get, set: set, configurable: true });
  });
})(${JSON.stringify(streams)}, function (global) {`.replaceAll('\n', ' ');
const with_late_streams = (one) => {
  if (!one.path.endsWith('expo/virtual/streams.js')) return one;
  const write = (code) =>
    code.replace('(function (global) {', make_late).replace(/\}\)\(typeof .*$/, '});');
  const output = one.output.map(({ type, data }) => ({
    type,
    data: { ...data, code: write(data.code) },
  }));
  return { ...one, output };
};

/**
 * For an app that isn't linked. Metro guards whoever asks for a module first, and a failure ends the app. Where
 * the end of its guard has failed, it no longer guards, and the one who asks gets the failure.
 */
const throw_to_who_asks = `(function (global) {
  var errors = global.ErrorUtils;
  global.ErrorUtils = { reportFatalError: function (failure) { throw failure; } };
  try { global.__r(-1); } catch (failure) { /* There is no such module. */ }
  global.ErrorUtils = errors;
})(globalThis);`;

/**
 * What ran until the first view of the example, in this order (`test/phone/phone.spec` writes the list anew). It
 * stands first in the bundle, so that a phone reads few pages of the file before something is seen.
 */
const project = join(__dirname, '../..');
const first_modules = readFileSync(join(__dirname, 'first_modules.txt'), 'utf8')
  .trim()
  .split('\n')
  .map((path) => join(project, path));

const script = (code) => ({
  path: 'define_late',
  dependencies: new Map(),
  getSource: () => Buffer.from(code),
  output: [
    { type: 'js/script/virtual', data: { code, lineCount: code.split('\n').length, map: [] } },
  ],
});
const js_of = ({ output }) => output.find(({ type }) => type.startsWith('js/'));

/** Around Metro's serializer. */
const define_late = (serialize) => (entry, scripts, graph, options) => {
  const { platform, dev } = graph.transformOptions;
  const modules = [...graph.dependencies.values()];
  if (platform === 'web' || dev) return serialize(entry, scripts, graph, options);
  const other = modules.find((module) => !head.test(js_of(module).data.code));
  if (other) {
    console.warn(
      `This app starts slowly: its modules can't be linked, for ${other.path} isn't written as expected. If the code was minified, build with "--no-minify": bytecode gains nothing by it.`,
    );
    return serialize(entry, [...scripts, script(throw_to_who_asks)], graph, options);
  }

  const number = (path) => options.createModuleId(path);
  /** Modules stand in the order of their numbers, which they get when they are first asked for. */
  for (const path of first_modules) if (graph.dependencies.has(path)) number(path);
  const begin = ({ path }) => `case ${number(path)}: // ${relative(project, path)}`;
  const places = new Map(
    modules.map((module) => [
      module.path,
      {
        names: told_names(js_of(module).data.code),
        sources: [...module.dependencies.values()],
      },
    ]),
  );
  const source = (path, name) =>
    places.get(path).sources.find(({ data }) => data.name === name)?.absolutePath;

  /** A module that only hands on needn't run, but own ones may run others for their effects. */
  const may_rest = (path, { only_hands_on, all }) =>
    only_hands_on && (path.includes('node_modules') || !all.length);

  /**
   * Where a name of a module is, and who has to run before; nothing when only the running module knows.
   */
  function find(path, name, before, asked_before = []) {
    if (!places.has(path)) return;
    const { names } = places.get(path);
    if (!names) return name === 'default' ? undefined : { path, name, before };
    if (names.own.includes(name)) return { path, name, before };
    if (asked_before.includes(path)) return;
    const first = may_rest(path, names) ? before : path;
    const found = find_behind(path, name, first, [...asked_before, path]);
    return found && before && first !== before ? { path, name, before } : found;
  }
  function find_behind(path, name, before, asked_before) {
    const { from, all } = places.get(path).names;
    if (Object.hasOwn(from, name))
      return find(source(path, from[name][0]), from[name][1], before, asked_before);
    for (const each of name === 'default' ? [] : all) {
      const behind = source(path, each);
      if (!places.get(behind)?.names) return;
      const found = find(behind, name, before, asked_before);
      if (found) return found;
    }
  }

  /** All that `export *` takes of a module, or nothing when only the running module knows. */
  function names_of(path, asked_before = []) {
    if (asked_before.includes(path)) return [];
    const names = places.get(path)?.names;
    const behind = names?.all.map((each) => names_of(source(path, each), [...asked_before, path]));
    if (!behind?.every(Boolean)) return;
    const all = new Set([...names.own, ...Object.keys(names.from), ...behind.flat()]);
    all.delete('default');
    return [...all];
  }

  /** By path: the linked module, and the modules that it may ask for. */
  const linked = new Map();
  function link({ path, output, dependencies }) {
    const asks_for = [...dependencies.values()].map(({ absolutePath }) => absolutePath);
    const may_ask = new Set();
    const ask = (path) => {
      may_ask.add(path);
      return number(path);
    };
    const number_at = (place) => (asks_for[place] ? ask(asks_for[place]) : null);
    const link_text = (text) => {
      const is_es = text.search(mark) >= 0 && !/\bmodule\.exports\b/.test(text);
      return text
        .replace(told, '')
        .replace(default_of, '\n\n\n\n')
        .replace(mark, is_es ? '\n\n' : '$&')
        .replace(kept, (all, _kept, place, name) => {
          const found = asks_for[place] && find(asks_for[place], name);
          if (!found || found.before) return all;
          const value = places.get(found.path)?.names?.values[found.name];
          const text = `(${JSON.stringify(value)})`;
          return value === undefined || text.length > all.length ? all : text.padEnd(all.length);
        })
        .replace(handed_on, (all, place) => {
          const names = path.includes('node_modules') && names_of(asks_for[place]);
          if (!names) return all;
          return `require.hand_on(exports, ${number(path)}, ${number_at(place)}, ${JSON.stringify(names)});`;
        })
        .replace(asked, (all, place, brackets, name, asked_whole, other) => {
          if (asked_whole) {
            const call = places.get(asks_for[asked_whole])?.names?.all.length
              ? 'require.whole'
              : 'require';
            return `${call}(${number_at(asked_whole)})`.padEnd(all.length);
          }
          if (other) return String(number_at(other)).padEnd(all.length);
          const found = asks_for[place] && find(asks_for[place], name);
          const first = found?.before && found.before !== found.path;
          const call = first
            ? `require.after(${ask(found.before)},${ask(found.path)})`
            : `require(${found ? ask(found.path) : number_at(place)})`;
          const end = `${brackets}.${found?.name ?? name}`;
          return call.padEnd(all.length - end.length) + end;
        })
        .replace(head, `__d(function (exports${is_es ? '' : ', module'}) {`)
        .replace(/\);$/, `,${number(path)},[${is_es ? 1 : ''}]);return;`);
    };
    linked.set(path, { code: link_text(js_of({ output }).data.code), may_ask });
  }
  modules.sort((a, b) => number(a.path) - number(b.path));
  modules.forEach(link);

  // An engine takes in the names of all modules before the first one runs. Nobody asks for a module any more
  // whose own names are all found elsewhere or stand where they are used: the app does without it.
  const asked_for = new Set([entry, ...(options.runBeforeMainModule ?? [])]);
  for (const path of asked_for) {
    for (const each of linked.get(path)?.may_ask ?? []) asked_for.add(each);
  }
  const needed = modules.filter(({ path }) => asked_for.has(path));

  const written = needed.map((module, place) => {
    const next = needed[place + 1];
    const rest = next ? begin(next) : '}}}); //';
    // Metro adds the module's numbers before the last round bracket.
    const code = `${linked.get(module.path).code}${rest} )`;
    const output = module.output.map((one) =>
      one === js_of(module) ? { ...one, data: { ...one.data, code } } : one,
    );
    // Whoever writes the bundle goes from module to module.
    const asks_for = Array.from(linked.get(module.path).may_ask, (path) => [
      path,
      { absolutePath: path, data: { name: path, data: { asyncType: null } } },
    ]);
    return [module.path, { ...module, output, dependencies: new Map(asks_for) }];
  });
  const last = number(needed.at(-1).path);
  const others = scripts
    .filter(({ path }) => basename(path) !== 'require.js')
    .map(with_late_streams);
  return serialize(
    entry,
    [...others, script(`${start.replace('LAST', last)}${begin(needed[0])}`)],
    { ...graph, dependencies: new Map(written) },
    options,
  );
};

module.exports = { define_late };
