import { readdirSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { type NodePath, template, transformAsync, types } from '@babel/core';
import type { Plugin } from 'vite';

/*
 * Web pages load some modules only where they need them. The files of a folder name these modules, each
 * file those that come together: `export * as checkbox from '@/core/core_elements/checkbox'`. Whoever else
 * imports such a module would have it in the page's main script, so each use of an imported name becomes
 * `part ("inputs").checkbox.name`. Like on a phone, where a module runs when something of it is first used, a
 * name may not be used while its user loads. A part tells that it is there.
 */

const MEMBERS = /^export \* as (\w+) from '(.+)';$/gm;

const use = template.expression('PART(NAME).MODULE');

interface Member {
  part: string;
  name: string;
}

export function late_parts(folder: string, registry: string): Plugin {
  const members = new Map<string, Member>();
  return {
    name: 'late-parts',
    enforce: 'post',
    async buildStart() {
      for (const file of readdirSync(folder)) {
        const path = join(folder, file);
        for (const [, name = '', source = ''] of readFileSync(path, 'utf8').matchAll(MEMBERS)) {
          const module = await this.resolve(source, path);
          if (!module) this.error(`${path} names ${source}, which is not there`);
          members.set(module.id, { part: basename(file, '.ts'), name });
        }
      }
    },
    async transform(code, id) {
      if (id.startsWith(`${folder}/`)) return tell(id, code, registry);
      if (!id.includes('/src/')) return null;
      const own_part = members.get(id)?.part;
      const late = new Map<string, Member>();
      for (const [, source = ''] of code.matchAll(/^import .* from ["'](.+)["'];?$/gm)) {
        const module = await this.resolve(source, id);
        const member = module && members.get(module.id);
        if (member && member.part !== own_part) late.set(source, member);
      }
      if (!late.size) return null;
      const result = await transformAsync(code, {
        configFile: false,
        babelrc: false,
        sourceMaps: true,
        filename: id,
        plugins: [{ visitor: { Program: (program) => ask_late(program, late, registry) } }],
      });
      return result?.code ? { code: result.code, map: result.map } : null;
    },
  };
}

function tell(file: string, code: string, registry: string): string {
  const name = basename(file, '.ts');
  return `
    import * as modules from './${name}';
    import { add_part } from '${registry}';
    ${code}
    add_part('${name}', modules);
  `;
}

type Import = types.ImportDeclaration['specifiers'][number];

/** What an imported name stands for, given its module. */
function value_of(module: types.Expression, specifier: Import): types.Expression {
  if (specifier.type === 'ImportNamespaceSpecifier') return module;
  if (specifier.type === 'ImportDefaultSpecifier') {
    return types.memberExpression(module, types.identifier('default'));
  }
  const { imported } = specifier;
  return types.memberExpression(module, imported, imported.type === 'StringLiteral');
}

function ask_late(program: NodePath<types.Program>, late: Map<string, Member>, registry: string) {
  program.scope.crawl();
  const part = program.scope.generateUidIdentifier('part');
  for (const path of program.get('body')) {
    const member = path.isImportDeclaration() && late.get(path.node.source.value);
    if (!member) continue;
    for (const specifier of path.node.specifiers) {
      const { name } = specifier.local;
      for (const place of program.scope.getBinding(name)?.referencePaths ?? []) {
        if (place.parentPath?.isExportSpecifier()) {
          throw place.buildCodeFrameError(`${name} comes late, so it can't be handed on`);
        }
        const module = use({
          PART: types.cloneNode(part),
          NAME: types.stringLiteral(member.part),
          MODULE: types.identifier(member.name),
        });
        const value = value_of(module, specifier);
        if (place.parentPath?.isObjectProperty()) place.parentPath.node.shorthand = false;
        // A function is called without its module as `this`.
        const is_called = place.key === 'callee' && value !== module;
        place.replaceWith(
          is_called ? types.sequenceExpression([types.numericLiteral(0), value]) : value,
        );
      }
    }
    path.remove();
  }
  program.unshiftContainer(
    'body',
    types.importDeclaration(
      [types.importSpecifier(part, types.identifier('part'))],
      types.stringLiteral(registry),
    ),
  );
}
