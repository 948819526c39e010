import { get_or_make } from '@/u/shared/get_or_make';

type Branch = Map<string, Branch> & { is_end?: boolean };

/**
 * Paths of the definition reduced to prefixes that cover them: a branch that splits up below its
 * second level is named as a whole. Backend workflows count as one level deeper.
 */
export function consolidate(paths: string[], { prefer_roots = false } = {}): string[] {
  if (!paths.length) return paths;
  const root: Branch = new Map();
  for (const path of paths) {
    let branch = root;
    for (const piece of path.split('.')) branch = get_or_make(branch, piece, () => new Map());
    branch.is_end = true;
  }

  const covers = (branch: Branch, level: number): boolean =>
    branch.is_end ||
    (level === 2 && (branch.size > 4 || (prefer_roots && branch.size > 0))) ||
    (level > 2 && branch.size > 1);

  const walk = (branch: Branch, depth: number, prefix: string): string[] => {
    if (covers(branch, prefix.startsWith('api') ? depth + 1 : depth)) return [prefix];
    return [...branch].flatMap(([piece, next]) =>
      walk(next, depth + 1, prefix ? `${prefix}.${piece}` : piece),
    );
  };
  return walk(root, 0, '');
}
