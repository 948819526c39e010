/**
 * In the built app a module runs when something of it is first used. `import x from` and `import * as
 * x from` would run it at once, so they become a `require`, which Metro puts where `x` is used. This
 * reads the project's own modules, which have a real default export each, and the libraries below.
 */
const run_late = ({ template }) => {
  const whole = template.statement('const LOCAL = require(SOURCE);');
  const default_export = template.statement('const { default: LOCAL } = require(SOURCE);');
  /** Each is its own default export. */
  const libraries = ['fast-deep-equal', 'moment-timezone', 'ngeohash', 'seedrandom'];
  const is_own_module = (source) => /^(?:\.|@\/)(?!.*\.(?!tsx?$)\w+$)/.test(source);

  return {
    visitor: {
      Program(program, { filename }) {
        if (filename.includes('node_modules')) return;
        for (const path of program.get('body')) {
          if (!path.isImportDeclaration() || path.node.importKind === 'type') continue;
          const { source, specifiers } = path.node;
          const named = specifiers.filter(({ type }) => type === 'ImportSpecifier');
          const is_library = libraries.includes(source.value);
          if (!is_library && !is_own_module(source.value)) continue;
          if (named.length === specifiers.length) continue;
          const requires = specifiers
            .filter((specifier) => !named.includes(specifier))
            .map(({ type, local }) => {
              const make =
                type === 'ImportDefaultSpecifier' && !is_library ? default_export : whole;
              return make({ LOCAL: local.name, SOURCE: { ...source } });
            });
          path.insertAfter(requires);
          path.node.specifiers = named;
          if (!named.length) path.remove();
        }
        program.scope.crawl();
      },
    },
  };
};

module.exports = { presets: ['babel-preset-expo'], plugins: [run_late] };
