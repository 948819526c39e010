/**
 * In the built app a module runs when something of it is first used, and whoever has asked for it keeps
 * it. `import` would run it at once, and Metro's own form of this asks the table of modules at each use:
 * an engine without a just-in-time compiler feels that. So each use of an imported name becomes
 * `(kept || (kept = require (source))).name`.
 */
const run_late = ({ template, types: t }) => {
  const keep = template.expression('KEPT || (KEPT = require(SOURCE))');
  /** Each is its own default export. */
  const libraries = ['fast-deep-equal', 'iso-639-1', 'moment-timezone', 'ngeohash', 'seedrandom'];
  /** Of about a hundred modules, and few first views need it. */
  const late_packages = ['react-native-svg'];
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

  return {
    visitor: {
      Program: {
        // Types are gone by then, and elements have become calls.
        exit(program, { filename }) {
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
            const uses = (specifier) =>
              program.scope.getBinding(specifier.local.name).referencePaths;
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
        },
      },
    },
  };
};

module.exports = { presets: ['babel-preset-expo'], plugins: [run_late] };
