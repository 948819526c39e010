const commonjs = require('@babel/plugin-transform-modules-commonjs').default;

/*
 * In the built app a module runs when something of it is first used, packages included. For this `import` becomes
 * `require`, by Babel's own plugin, and each use of what was imported asks for its module, which then is kept:
 *
 *     import { add } from './counter';        var _counter;
 *     add(1);                                 (0, (_counter || (_counter = require('./counter'))).add)(1);
 *
 * Metro has late modules, too, but asks its table of modules at each use, and puts a function behind each exported
 * name. An engine without a just-in-time compiler feels that.
 */
const run_late = (babel) => {
  const { template, types: t } = babel;
  const write_requires = commonjs(babel, {}).visitor.Program.exit;
  const keep = template.expression('NAME || (NAME = MODULE)');

  /** Every view needs React at once, and Babel's helpers are small. */
  const runs_at_once = /^(?:react(?:\/.*)?|@babel\/runtime\/.*)$/;

  /** The text in `require('source')`, also where Babel has wrapped it for what may be no ES module. */
  function source_of(value) {
    if (!t.isCallExpression(value) || !value.arguments.length) return;
    const {
      callee,
      arguments: [asked],
    } = value;
    if (callee.name === 'require') return asked.value;
    if (callee.name?.startsWith('_interopRequire')) return source_of(asked);
  }

  function ask_when_used({ node, parent, scope }) {
    const source = source_of(node.init);
    if (!source || runs_at_once.test(source) || !t.isIdentifier(node.id)) return;
    const { constant, referencePaths } = scope.getBinding(node.id.name);
    if (!constant) return;
    // By its place Metro knows what was an `import`: some packages have other files for `require`.
    node.init.loc ??= parent.loc;
    for (const use of referencePaths) {
      if (use.parentPath.isObjectProperty()) use.parent.shorthand = false;
      use.replaceWith(keep({ NAME: t.cloneNode(node.id), MODULE: t.cloneNode(node.init) }));
    }
    node.init = null;
    parent.kind = 'var';
  }

  return {
    visitor: {
      Program: {
        // Types are gone by then, and elements have become calls.
        exit(program, state) {
          // React Native still writes a module anew that defines a view.
          if (program.scope.hasBinding('codegenNativeComponent')) return;
          write_requires.call(this, program, state);
          program.scope.crawl();
          for (const path of program.get('body'))
            if (path.isVariableDeclaration()) path.get('declarations').forEach(ask_when_used);
        },
      },
    },
  };
};

module.exports = { presets: ['babel-preset-expo'], plugins: [run_late] };
