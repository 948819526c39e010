/**
 * Metro puts a function behind each name that a module exports, since it may change what the
 * name stands for. Hardly any module does, and an engine without a just-in-time compiler feels so many
 * functions. So what never changes becomes a plain member of `exports` as soon as it is there.
 */
const export_values = ({ template, types: t }) => {
  const mark = template.statement("Object.defineProperty(exports, '__esModule', { value: true })");
  const set = template.statement('exports.NAME = VALUE');

  return (program) => {
    // A module's own names come before those that it hands on: Metro sees to that.
    if (program.node.body.some((statement) => t.isExportAllDeclaration(statement))) return;
    program.scope.crawl();
    // React Native writes the exports of a module anew that defines a view.
    if (program.scope.hasBinding('codegenNativeComponent')) return;
    const { scope } = program;
    const stays = ({ name }) => {
      const binding = scope.getOwnBinding(name);
      return binding?.constant && binding.kind !== 'module';
    };
    /** Pairs of a local and an exported name. */
    const pairs = [];
    for (const path of program.get('body')) {
      const { declaration, source, specifiers, exportKind } = path.node;
      if (path.isExportDefaultDeclaration() && t.isIdentifier(declaration)) {
        if (!stays(declaration)) continue;
        pairs.push([declaration, t.identifier('default')]);
        path.remove();
      } else if (path.isExportNamedDeclaration() && !source && exportKind !== 'type') {
        if (declaration) {
          const names = Object.values(t.getBindingIdentifiers(declaration, false, true));
          if (!names.every(stays)) continue;
          pairs.push(...names.map((name) => [name, name]));
          path.replaceWith(declaration);
        } else {
          const settled = specifiers.filter(
            ({ local, exported }) => stays(local) && t.isIdentifier(exported),
          );
          pairs.push(...settled.map(({ local, exported }) => [local, exported]));
          path.node.specifiers = specifiers.filter((specifier) => !settled.includes(specifier));
          if (settled.length && !path.node.specifiers.length) path.remove();
        }
      }
    }
    if (!pairs.length) return;

    scope.crawl();
    const first = [mark()];
    for (const [local, exported] of pairs) {
      const { kind, path } = scope.getOwnBinding(local.name);
      const value = set({ NAME: t.cloneNode(exported), VALUE: t.cloneNode(local) });
      if (kind === 'hoisted') first.push(value);
      else path.getStatementParent().insertAfter(value);
    }
    program.unshiftContainer('body', first);
  };
};

/**
 * React is no ES module, and Metro copies such a package, name by name, for each module that imports all of
 * it: a hundred times until the first view. Here they share the package itself.
 */
const share_react = ({ template, types: t }) => {
  const declare = template.statement('var NAME = require(SOURCE)');
  return (program) => {
    for (const path of program.get('body')) {
      const { source, specifiers } = path.node;
      if (!path.isImportDeclaration() || source.value !== 'react') continue;
      if (specifiers.length !== 1 || !t.isImportNamespaceSpecifier(specifiers[0])) continue;
      path.replaceWith(declare({ NAME: specifiers[0].local, SOURCE: source }));
    }
  };
};

/**
 * In the built app a module runs when something of it is first used, and whoever has asked for it keeps
 * it. `import` would run it at once, and Metro's own form of this asks the table of modules at each use:
 * an engine without a just-in-time compiler feels that. So each use of an imported name becomes
 * `(kept || (kept = require (source))).name`.
 */
const import_late = ({ template, types: t }) => {
  const keep = template.expression('KEPT || (KEPT = require(SOURCE))');
  /** Each is its own default export. */
  const libraries = ['fast-deep-equal', 'iso-639-1', 'moment-timezone', 'ngeohash', 'seedrandom'];
  /** Of about a hundred modules each, and few first views need them. */
  const late_packages = ['react-native-reanimated', 'react-native-svg'];
  /** What packages import without need for a first view: the navigation mixes colours for badges. */
  const late_in_packages = ['color'];
  const is_own_module = (source) => /^(?:\.|@\/)(?!.*\.(?!tsx?$)\w+$)/.test(source);

  /** What a name stands for, given its module. */
  const member = (module, { type, imported }, is_library) => {
    if (type === 'ImportNamespaceSpecifier') return module;
    if (type === 'ImportDefaultSpecifier' && is_library) return module;
    return t.memberExpression(module, imported ?? t.identifier('default'));
  };
  const is_called = ({ parent, key }) =>
    (key === 'callee' && t.isCallExpression(parent)) || key === 'tag';

  return (program, filename) => {
    const is_package = filename.includes('node_modules');
    const names_late = ({ source }) => late_in_packages.includes(source?.value);
    if (is_package && !program.node.body.some(names_late)) return;
    program.scope.crawl();
    for (const path of program.get('body')) {
      if (!path.isImportDeclaration() || path.node.importKind === 'type') continue;
      const { source, specifiers } = path.node;
      const is_library = [...libraries, ...late_in_packages].includes(source.value);
      const runs_late = is_package
        ? names_late(path.node)
        : is_library || late_packages.includes(source.value) || is_own_module(source.value);
      if (!specifiers.length || !runs_late) continue;
      const kept = program.scope.generateUidIdentifier(source.value);
      const uses = (specifier) => program.scope.getBinding(specifier.local.name).referencePaths;
      const is_handed_on = (specifier) =>
        uses(specifier).some(({ parentPath }) => parentPath.isExportSpecifier());
      for (const specifier of specifiers) {
        if (is_handed_on(specifier)) continue;
        for (const use of uses(specifier)) {
          const module = keep({ KEPT: t.cloneNode(kept), SOURCE: t.cloneNode(source) });
          const value = member(module, specifier, is_library);
          if (use.parentPath.isObjectProperty()) use.parent.shorthand = false;
          // A function is called without its module as `this`.
          use.replaceWith(
            is_called(use) && value !== module
              ? t.sequenceExpression([t.numericLiteral(0), value])
              : value,
          );
        }
      }
      path.insertAfter(t.variableDeclaration('var', [t.variableDeclarator(kept)]));
      path.node.specifiers = specifiers.filter(is_handed_on);
      if (!path.node.specifiers.length) path.remove();
    }
    program.scope.crawl();
  };
};

const run_late = (babel) => {
  const steps = [share_react, import_late, export_values].map((step) => step(babel));
  return {
    visitor: {
      Program: {
        // Types are gone by then, and elements have become calls.
        exit: (program, { filename }) => steps.forEach((step) => void step(program, filename)),
      },
    },
  };
};

module.exports = { presets: ['babel-preset-expo'], plugins: [run_late] };
