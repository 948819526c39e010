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
const { transformSync } = require('@babel/core');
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
    if (is_es.length) run();
    else {
      var module = { id: id, exports: {} };
      running.set(id, module);
      run(module.exports, module);
      modules[id] = module.exports;
    }
  }
  function after() {
    var last = arguments.length - 1;
    for (var at = 0; at < last; at++) require(arguments[at]);
    return require(arguments[last]);
  }
  /** By number: how a module hands on the names of others, which it does when somebody asks for all of it. */
  var behind = new Map();
  /** Also of those that still run then. */
  var awaited = new Set();
  function whole(id) {
    var exports = require(id);
    var others = behind.get(id);
    if (!others) {
      awaited.add(id);
      return exports;
    }
    behind.delete(id);
    try {
      others.forEach(function (give) { whole(give()); });
    } catch (failure) {
      behind.set(id, others);
      throw failure;
    }
    return exports;
  }
  function hand_on(exports, by, id, names, is_asked) {
    function give() {
      names.forEach(function (name) {
        if (Object.prototype.hasOwnProperty.call(exports, name)) return;
        Object.defineProperty(exports, name, { enumerable: true, get: function () { return require(id)[name]; } });
      });
      return id;
    }
    if (awaited.has(by)) return void whole(give());
    if (is_asked) give();
    behind.set(by, (behind.get(by) || []).concat(give));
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
    run = link(global, require, default_of, __d, {}, modules, es_module);
  };
})(globalThis);
__link(LAST, function (global, require, _default_of, __d, _dependencyMap, __modules, __es) { return function (id) { switch (id) {
default: throw Error('Requiring unknown module "' + id + '".');`;

const head = /^__d\(function ?\(global, require, [\w$]+, [\w$]+, module, exports, \w+\) \{/;
const mark =
  /^ {2}Object\.defineProperty\(exports, (['"])__esModule\1, \{\n {4}value: true\n {2}\}\);$/m;
/** `late_modules` has written it into each module that asks for a package's own export. */
const default_of = /^ {2}function _default_of\(module\) \{\n.*\n.*\n.*\n {2}\}$/m;
/** Metro adds the name of a module within `try`: code may do without it. */
const kept =
  /\((_kept_[\w$]+) \|\| \(\1 = require\(_dependencyMap\[(\d+)\](?:, "[^"]*")?\)\)\)\.([\w$]+)/g;
const handed_on = /_hand_on\d*\(require\(_dependencyMap\[(\d+)\]\)\);/g;
/** As `late_modules` writes what a module exports. */
const exported = /^ {2}exports\.([\w$]+) = ([\w$]+|void 0);$/gm;
const exported_getter =
  /^ {2}Object\.defineProperty\(exports, "([^"]+)", \{\n {4}enumerable: true,\n {4}get: function \(\) \{\n.*\n {4}\}\n {2}\}\);$/gm;
/** Whether a module makes its exports where it marks them. */
const is_es = (code) => {
  const place = code.search(mark);
  return (
    place > 0 &&
    !/\bexports\b/.test(code.slice(0, place).replace(head, '')) &&
    !/\bmodule\.exports\b/.test(code)
  );
};
/** Stands for a name that is only known while the app runs. */
const ANY = '*';
const own_function = /^ {2}(?:async )?function\*? ?([\w$]+)/gm;
const handed_on_here = /^ {2}_hand_on\d*\(require(?:\.whole)?\((\d+)\) *\);$/gm;
const handed_on_later = /^ {2}require\.hand_on\(.*\);$/gm;
/** `import './module'`, or a module of which all names are handed on. */
const is_unnamed = (before, after) =>
  /_hand_on\d*\($/.test(before) || (/(?:^|[;{}]\n)\s*$/.test(before) && after.startsWith(';'));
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

/**
 * What hardly any plugin ever asks for on a phone: Babel, whose work is kept, and what browsers draw with. An engine
 * takes in the names of all code of a bundle at each start, which takes as long as everything else that the bundle
 * does at first. So these packages, and what only they need, are texts: compiled when somebody asks for them.
 */
const rarities =
  /node_modules\/(?:@babel\/(?:core|plugin-[\w-]+)|react-dom|react-native-web|@sentry\/replay)\//;
const function_of_module =
  /^(__d\()(function \(exports(?:, module)?\) \{[\s\S]*\})(,\d+,\[1?\]\);return;)$/;
/** Phones compile code while the app runs without block scoping, and refuse async generators. */
const for_running_phones = {
  plugins: [
    '@babel/plugin-transform-block-scoping',
    '@babel/plugin-transform-async-generator-functions',
  ],
  configFile: false,
  babelrc: false,
  sourceType: 'script',
  compact: true,
  comments: false,
};
function as_text(code, path) {
  const [, start, made, end] = function_of_module.exec(code);
  const text = transformSync(`(${made})`, for_running_phones).code.replace(/;$/, '');
  const name = path.slice(path.lastIndexOf('node_modules/'));
  const body = JSON.stringify(`return ${text}\n//# sourceURL=${name}`);
  const lines = '\n'.repeat(code.split('\n').length - 1);
  return `${start}new Function('global', 'require', '_default_of', '__modules', '__es', ${body})(global, require, _default_of, __modules, __es)${lines}${end}`;
}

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

  const is_package = (path) => path.includes('node_modules');
  /** Those of packages that only hand on don't run others for their effects. */
  function is_quiet(path, asked_before = []) {
    const names = places.get(path)?.names;
    if (!names?.quiet || is_package(path)) return !!names?.quiet;
    const before = [...asked_before, path];
    return names.all.every((each) => {
      const behind = source(path, each);
      return before.includes(behind) || is_quiet(behind, before);
    });
  }
  const quiet = new Map();
  /** Whether a module needn't run where another one has what is asked of it. */
  function may_rest(path, { only_hands_on, all }) {
    if (only_hands_on && (is_package(path) || !all.length)) return true;
    if (!quiet.has(path)) quiet.set(path, is_quiet(path));
    return quiet.get(path);
  }

  /**
   * Where a name of a module is, and which modules have to run before; nothing when only the running module knows.
   */
  function find(path, name, before = [], asked_before = []) {
    if (!places.has(path)) return;
    const { names } = places.get(path);
    if (!names) return name === 'default' ? undefined : { path, name, before };
    if (names.own.includes(name)) return { path, name, before };
    if (asked_before.includes(path)) return;
    const first = may_rest(path, names) ? before : [...before, path];
    return find_behind(path, name, first, [...asked_before, path]);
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

  /** By path: the linked module, the modules that it may ask for, and what it uses of them. */
  const linked = new Map();
  function link({ path, output, dependencies }) {
    const asks_for = [...dependencies.values()].map(({ absolutePath }) => absolutePath);
    const may_ask = new Set();
    /** Pairs of a module and a name; without a name it is all of it. */
    const uses = [];
    const ask = (path) => {
      may_ask.add(path);
      return number(path);
    };
    const number_at = (place) => (asks_for[place] ? ask(asks_for[place]) : null);
    const link_text = (text) =>
      text
        .replace(told, '')
        .replace(default_of, '\n\n\n\n')
        .replace(kept, (all, _kept, place, name) => {
          const found = asks_for[place] && find(asks_for[place], name);
          if (!found || found.before.length) return all;
          const value = places.get(found.path)?.names?.values[found.name];
          const text = `(${JSON.stringify(value)})`;
          return value === undefined || text.length > all.length ? all : text.padEnd(all.length);
        })
        .replace(handed_on, (all, place) => {
          const names = path.includes('node_modules') && names_of(asks_for[place]);
          if (!names) return all;
          return `require.hand_on(exports, ${number(path)}, ${number_at(place)}, ${JSON.stringify(names)});`;
        })
        .replace(asked, (all, place, brackets, name, asked_whole, other, at, text) => {
          if (asked_whole) {
            if (!is_unnamed(text.slice(0, at), text.slice(at + all.length)))
              uses.push([asks_for[asked_whole]]);
            const call = places.get(asks_for[asked_whole])?.names?.all.length
              ? 'require.whole'
              : 'require';
            return `${call}(${number_at(asked_whole)})`.padEnd(all.length);
          }
          if (other) {
            uses.push([asks_for[other], ANY]);
            return String(number_at(other)).padEnd(all.length);
          }
          const found = asks_for[place] && find(asks_for[place], name);
          const end = `${brackets}.${found?.name ?? name}`;
          const call = found?.before.length
            ? `require.after(${[...found.before, found.path].map(number)})`
            : `require(${found ? number(found.path) : number_at(place)})`;
          // Who hands the name on has it, too.
          if (found?.before.length > 1 && call.length + end.length > all.length) {
            uses.push([asks_for[place], name]);
            const own_end = `${brackets}.${name}`;
            return `require(${number_at(place)})`.padEnd(all.length - own_end.length) + own_end;
          }
          uses.push(found ? [found.path, found.name] : [asks_for[place], ANY]);
          for (const each of found ? [...found.before, found.path] : []) may_ask.add(each);
          return call.padEnd(all.length - end.length) + end;
        });
    linked.set(path, { code: link_text(js_of({ output }).data.code), may_ask, uses });
  }
  modules.sort((a, b) => number(a.path) - number(b.path));
  modules.forEach(link);

  // An engine takes in the names of all modules before the first one runs. Nobody asks for a module any more
  // whose own names are all found elsewhere or stand where they are used: the app does without it.
  const first_asked = [entry, ...(options.runBeforeMainModule ?? [])];
  const asked_for = new Set(first_asked);
  for (const path of asked_for) {
    for (const each of linked.get(path)?.may_ask ?? []) asked_for.add(each);
  }
  const needed = modules.filter(({ path }) => asked_for.has(path));

  /** By path: the names that anybody uses of a module, or nothing when that may be any. */
  const used = new Map(needed.map(({ path }) => [path, new Set()]));
  /** Those whose names are asked for one by one while the app runs: they have to hand on all at once. */
  const asked_for_any = new Set();
  function use(path, name) {
    const { own = [], from = {}, all = [] } = places.get(path)?.names ?? {};
    if (own.includes(name) || Object.hasOwn(from, name)) return used.get(path)?.add(name);
    const is_known = name ? asked_for_any.has(path) : !used.has(path);
    if (is_known) return;
    if (name) asked_for_any.add(path);
    used.delete(path);
    for (const each of all) use(source(path, each), name && ANY);
  }
  use(entry);
  for (const { path } of needed) for (const [of, name] of linked.get(path).uses) use(of, name);

  const path_of = new Map(needed.map(({ path }) => [number(path), path]));
  /**
   * What a module exports is one record, made at once. A name that nobody uses isn't in it: the compiler leaves
   * out what only that name stood for.
   */
  function with_exports(path) {
    const { code } = linked.get(path);
    const id = number(path);
    const end = (kind) => `,${id},[${kind}]);return;`;
    if (!is_es(code))
      return code.replace(head, '__d(function (exports, module) {').replace(/\);$/, end(''));
    const names = places.get(path).names && used.get(path);
    const functions = new Set(Array.from(code.matchAll(own_function), ([, name]) => name));
    const members = ['__proto__: __es'];
    const leave_out = (text) => text.replace(/[^\n]+/g, '');
    return code
      .replace(exported_getter, (all, name) => (names && !names.has(name) ? leave_out(all) : all))
      .replace(exported, (all, name, value) => {
        if (!places.get(path).names) return all;
        if (names && !names.has(name)) return '';
        if (!functions.has(value)) return all;
        members.push(`${name}: ${value}`);
        // Whoever looks for an export in the bundle's text finds it.
        return all.replace('  ', '//');
      })
      .replace(handed_on_here, (all, id) => {
        const behind = path_of.get(Number(id));
        const handed_on = names ? [] : names_of(behind);
        if (!handed_on || asked_for_any.has(path)) return all;
        const run = is_quiet(behind) ? '' : `  require(${id});`;
        return handed_on.length
          ? `${run}  require.hand_on(exports, ${number(path)}, ${id}, ${JSON.stringify(handed_on)});`
          : run;
      })
      .replace(handed_on_later, (all) => {
        if (names) return '';
        return asked_for_any.has(path) ? all.replace(/\);$/, ', true);') : all;
      })
      .replace(mark, `  exports = __modules[${id}] = { ${members.join(', ')} };\n\n`)
      .replace(head, '__d(function (exports) {')
      .replace(/\);$/, end(1));
  }

  // All that can be reached without them is no rarity.
  const often = new Set(first_asked);
  for (const path of often) {
    for (const each of linked.get(path)?.may_ask ?? []) if (!rarities.test(each)) often.add(each);
  }
  const write = (path) =>
    often.has(path) ? with_exports(path) : as_text(with_exports(path), path);

  const written = needed.map((module, place) => {
    const next = needed[place + 1];
    const rest = next ? begin(next) : '}}}); //';
    // Metro adds the module's numbers before the last round bracket.
    const code = `${write(module.path)}${rest} )`;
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
