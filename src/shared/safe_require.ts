import type { AuthorValue } from '@/lang/contracts/values';

const modules = new Map<string, () => AuthorValue>();

/** Offers a module to code that is loaded at run time, by its source path. */
export function safe_register(path: string, module: AuthorValue): void {
  modules.set(path, () => module);
}

/** Offers many modules by their source paths; each is loaded when it is first asked for. */
export function safe_register_on_demand(offered: Record<string, () => AuthorValue>): void {
  for (const [path, get] of Object.entries(offered)) modules.set(path, get);
}

/** Optional modules ("./optional/" and a name) may also come from the page or the host. */
export function safe_require(path: string): AuthorValue {
  const get = modules.get(path);
  if (get) return get();
  const pieces = path.split('/');
  if (pieces[1] !== 'optional') throw new Error(`could not find module: ${path}`);
  const name = pieces.at(-1) as string;
  const optional = globalThis.optional_modules;
  if (!optional || !Object.hasOwn(optional, name)) {
    throw new Error(`could not find optional module: ${path}`);
  }
  return optional[name];
}

// Plugin code finds the two here.
globalThis.safe_require = { safe_require, safe_register };
