/*
 * How modules name one another in the built app, packages included.
 *
 * A module runs when something of it is first used, and whoever has asked for it keeps it: each use of an
 * imported name becomes `(kept || (kept = require(source))).name`. `import` would run all modules at once,
 * and Metro's own late form asks the table of modules at each use.
 *
 * What a module exports is a plain member of `exports` as soon as it is there. Metro puts a function
 * behind each name, since it may change what the name stands for. Hardly any module does.
 *
 * An engine without a just-in-time compiler feels all of this.
 */

/** Every view needs it. */
const is_react = (source) => /^react(?:\/|$)/.test(source);
const is_own_module = (source) => /^(?:\.|@\/)(?!.*\.(?!tsx?$)\w+$)/.test(source);

/** A line in which a module of a phone's app tells the one who links it what it exports. */
const told = /^ {2}'names (\{.*\})';$/m;
const told_names = (code) => {
  const [, names] = told.exec(code) ?? [];
  return names && JSON.parse(names);
};

const write_module = ({ template, types: t, caller }) => {
  const mark = template.statement("Object.defineProperty(exports, '__esModule', { value: true })");
  const set = template.statement('exports.NAME = VALUE');
  const hand_on = template.statement(
    'Object.defineProperty(exports, NAME, { enumerable: true, get: function () { return VALUE; } })',
  );
  const hand_on_all = template.statement('HAND_ON(ASKED)');
  const hand_on_function = template.statement(`function NAME(module) {
    Object.keys(module).forEach(function (name) {
      if (name === 'default' || Object.prototype.hasOwnProperty.call(exports, name)) return;
      Object.defineProperty(exports, name, { enumerable: true, get: function () { return module[name]; } });
    });
  }`);
  const keep = template.expression('KEPT || (KEPT = ASKED)');
  const keep_package = template.expression('KEPT || (KEPT = DEFAULT_OF(ASKED))');
  /** A package that is no ES module is its own default export. */
  const default_of = template.statement(`function NAME(module) {
    return module && module.__esModule ? module : { default: module };
  }`);
  /** Metro would copy React, which is no ES module, for each module that imports all of it. */
  const share = template.statement('var NAME = ASKED');

  const copy = (node) => t.cloneNode(node);
  /** Metro knows by its place that this was an `import`: some packages have other files for `require`. */
  const ask = ({ source, loc }) =>
    Object.assign(t.callExpression(t.identifier('require'), [copy(source)]), { loc });
  const text_of = (name) => name.name ?? name.value;
  const is_default = (name) => text_of(name) === 'default';
  const is_called = ({ parent, key }) =>
    (key === 'callee' && t.isCallExpression(parent)) || key === 'tag';
  const names_member = ({ parent, key }) =>
    t.isMemberExpression(parent) && key === 'object' && !parent.computed;
  const hands_on = (node) =>
    t.isExportAllDeclaration(node) ||
    (t.isImportDeclaration(node) && node.specifiers.length) ||
    (t.isExportNamedDeclaration(node) && !node.declaration);

  const is_marked = ({ leadingComments }) =>
    leadingComments?.some(({ value }) => /[@#]__PURE__/.test(value));
  const makes_only_itself = (node) =>
    t.isNewExpression(node) && ['Map', 'Set', 'WeakMap', 'WeakSet'].includes(node.callee.name);
  /** Whether a module only makes what it exports: nobody can tell whether it has run. */
  function is_quiet({ node, scope }) {
    const is_pure = (value) =>
      !value ||
      is_marked(value) ||
      scope.isPure(value) ||
      (makes_only_itself(value) && value.arguments.every((each) => scope.isPure(each)));
    if (t.isImportDeclaration(node)) return node.specifiers.length > 0;
    if (t.isExportAllDeclaration(node) || t.isFunctionDeclaration(node)) return true;
    if (t.isExportDefaultDeclaration(node))
      return t.isFunctionDeclaration(node.declaration) || is_pure(node.declaration);
    const made = t.isExportNamedDeclaration(node) ? node.declaration : node;
    if (t.isVariableDeclaration(made))
      return made.declarations.every(({ id, init }) => t.isIdentifier(id) && is_pure(init));
    return !made || t.isFunctionDeclaration(made) || (t.isClass(made) && is_pure(made));
  }

  /** `export { a as b } from 'source'` becomes an import and an export. */
  function part(program) {
    for (const path of program.get('body')) {
      const { source, specifiers } = path.node;
      if (!path.isExportNamedDeclaration() || !source || !specifiers.length) continue;
      if (!specifiers.every((one) => t.isExportSpecifier(one))) continue;
      const names = specifiers.map(() => program.scope.generateUidIdentifier('handed_on'));
      const imported = specifiers.map(({ local }, at) => t.importSpecifier(names[at], local));
      const exported = specifiers.map(({ exported }, at) =>
        t.exportSpecifier(copy(names[at]), exported),
      );
      path.replaceWithMultiple([
        Object.assign(t.importDeclaration(imported, source), { loc: path.node.loc }),
        t.exportNamedDeclaration(null, exported),
      ]);
    }
    program.scope.crawl();
  }

  /** Gives the exported names that stand for something of another module. */
  function write_imports(program, is_package) {
    const { scope } = program;
    const kept = new Map();
    let DEFAULT_OF;
    /** Each name has a variable of its own: who links the modules may find it elsewhere. */
    function value(imported, is_own, name) {
      const { source } = imported;
      const key = `${source.value} ${name ? text_of(name) : ''}`;
      if (!kept.has(key))
        kept.set(key, scope.generateUidIdentifier(name ? `kept_${text_of(name)}` : source.value));
      const KEPT = copy(kept.get(key));
      const ASKED = ask(imported);
      if (!name) return keep({ KEPT, ASKED });
      if (!is_default(name) || is_own)
        return t.memberExpression(keep({ KEPT, ASKED }), copy(name), t.isStringLiteral(name));
      DEFAULT_OF ??= scope.generateUidIdentifier('default_of');
      return t.memberExpression(
        keep_package({ KEPT, DEFAULT_OF: copy(DEFAULT_OF), ASKED }),
        copy(name),
      );
    }

    const handed_on = [];
    for (const path of program.get('body')) {
      if (!path.isImportDeclaration() || path.node.importKind === 'type') continue;
      const { source, specifiers } = path.node;
      if (is_react(source.value)) {
        if (specifiers.length === 1 && t.isImportNamespaceSpecifier(specifiers[0]))
          path.replaceWith(share({ NAME: specifiers[0].local, ASKED: ask(path.node) }));
        continue;
      }
      if (!specifiers.length) continue;
      const is_own = !is_package && is_own_module(source.value);
      path.node.specifiers = specifiers.filter((specifier) => {
        const uses = scope.getBinding(specifier.local.name).referencePaths;
        const is_all = t.isImportNamespaceSpecifier(specifier);
        if (is_all && !is_own && !uses.every(names_member)) return true;
        const name = is_all ? undefined : (specifier.imported ?? t.identifier('default'));
        for (const use of uses) {
          if (use.parentPath.isExportSpecifier()) {
            const { exported } = use.parent;
            handed_on.push({ exported, source, name, VALUE: value(path.node, is_own, name) });
            use.parentPath.remove();
          } else if (is_all && names_member(use)) {
            use.parentPath.replaceWith(value(path.node, is_own, use.parent.property));
          } else {
            if (use.parentPath.isObjectProperty()) use.parent.shorthand = false;
            const found = value(path.node, is_own, name);
            // A function is called without its module as `this`.
            use.replaceWith(
              is_called(use) && name ? t.sequenceExpression([t.numericLiteral(0), found]) : found,
            );
          }
        }
        return false;
      });
      if (!path.node.specifiers.length) path.remove();
    }
    if (kept.size) {
      const names = Array.from(kept.values(), (name) => t.variableDeclarator(name));
      program.unshiftContainer('body', t.variableDeclaration('var', names));
    }
    if (DEFAULT_OF) program.unshiftContainer('body', default_of({ NAME: DEFAULT_OF }));
    return handed_on;
  }

  /** Gives each exported name with the variable that it stands for. */
  function take_exports(program) {
    const pairs = [];
    for (const path of program.get('body')) {
      const { declaration, source, specifiers } = path.node;
      if (path.isExportDefaultDeclaration()) {
        const exported = t.identifier('default');
        if (t.isIdentifier(declaration)) {
          pairs.push([declaration, exported]);
          path.remove();
        } else if (t.isDeclaration(declaration)) {
          declaration.id ??= program.scope.generateUidIdentifier('default');
          pairs.push([declaration.id, exported]);
          path.replaceWith(declaration);
        } else {
          const name = program.scope.generateUidIdentifier('default');
          pairs.push([name, exported]);
          path.replaceWith(t.variableDeclaration('var', [t.variableDeclarator(name, declaration)]));
        }
      } else if (path.isExportNamedDeclaration() && !source) {
        const names = declaration
          ? Object.values(t.getBindingIdentifiers(declaration, false, true))
          : [];
        pairs.push(...names.map((name) => [name, name]));
        pairs.push(...specifiers.map(({ local, exported }) => [local, exported]));
        if (declaration) path.replaceWith(declaration);
        else path.remove();
      }
    }
    return pairs;
  }

  const may_be_told = (value) =>
    typeof value === 'string'
      ? /^[^'"\\\n]{0,80}$/.test(value)
      : typeof value === 'boolean' || Number.isFinite(value);
  /** The short text, number or truth value for which a variable always stands. */
  function known_value({ constant, path }) {
    const { init } = path.node;
    if (!constant || !path.isVariableDeclarator() || !t.isIdentifier(path.node.id)) return;
    if (!t.isLiteral(init) && !t.isBinaryExpression(init) && !t.isUnaryExpression(init)) return;
    const { confident, value } = path.get('init').evaluate();
    return confident && may_be_told(value) ? value : undefined;
  }

  function write_exports(program, handed_on, names) {
    const { scope } = program;
    const as_text = (name) => t.stringLiteral(text_of(name));
    const alls = program.get('body').filter((path) => path.isExportAllDeclaration());
    const pairs = take_exports(program);
    if (!pairs.length && !handed_on.length && !alls.length) return;
    names.own = pairs.map(([, exported]) => text_of(exported));
    names.all = alls.map(({ node }) => node.source.value);
    scope.crawl();
    const first = [mark()];
    for (const { exported, VALUE } of handed_on)
      first.push(hand_on({ NAME: as_text(exported), VALUE }));
    for (const [local, exported] of pairs) {
      const binding = scope.getOwnBinding(local.name);
      const { kind, path, constant } = binding;
      names.values[text_of(exported)] = known_value(binding);
      const member = { NAME: copy(exported), VALUE: copy(local) };
      if (!constant || kind === 'module' || t.isStringLiteral(exported))
        first.push(hand_on({ NAME: as_text(exported), VALUE: copy(local) }));
      else if (kind === 'hoisted') first.push(set(member));
      else {
        // A module's own names come before those that it hands on.
        if (alls.length)
          first.push(set({ NAME: copy(exported), VALUE: scope.buildUndefinedNode() }));
        path.getStatementParent().insertAfter(set(member));
      }
    }
    if (alls.length) {
      const HAND_ON = scope.generateUidIdentifier('hand_on');
      first.push(hand_on_function({ NAME: HAND_ON }));
      for (const path of alls) {
        first.push(hand_on_all({ HAND_ON: copy(HAND_ON), ASKED: ask(path.node) }));
        path.remove();
      }
    }
    program.unshiftContainer('body', first);
  }

  const is_linked = caller((by) => ['android', 'ios'].includes(by?.platform) && !by.isDev);

  return (program, filename) => {
    // React Native still writes a module anew that defines a view.
    if (program.scope.hasBinding('codegenNativeComponent')) return;
    program.scope.crawl();
    const only_hands_on = program.node.body.every(hands_on);
    const quiet = program.get('body').every(is_quiet);
    const names = { own: [], values: {}, from: {}, all: [], only_hands_on, quiet };
    part(program);
    const handed_on = write_imports(program, filename.includes('node_modules'));
    write_exports(program, handed_on, names);
    for (const { exported, source, name } of handed_on) {
      if (name) names.from[text_of(exported)] = [source.value, text_of(name)];
      else names.own.push(text_of(exported));
    }
    if (is_linked && program.node.sourceType === 'module')
      program.pushContainer(
        'directives',
        t.directive(t.directiveLiteral(`names ${JSON.stringify(names)}`)),
      );
    program.scope.crawl();
  };
};

module.exports = { told, told_names, write_module };
