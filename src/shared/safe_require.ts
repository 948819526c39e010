import type { AuthorValue } from '@/lang/contracts/values';

type Modules = Readonly<Record<string, () => AuthorValue>>;

const modules = new Map<string, () => AuthorValue>();
/** The last one first: it may offer something else by the same path. */
const tables: Array<() => Modules> = [];

/** Offers a module to code that is loaded at run time, by its source path. */
export function safe_register(path: string, module: AuthorValue): void {
  modules.set(path, () => module);
}

/** Offers many modules by their source paths; the table and each of them wait until somebody asks. */
export function safe_register_on_demand(table: () => Modules): void {
  tables.unshift(table);
}

function find_module(path: string): (() => AuthorValue) | undefined {
  const table = tables.find((offered) => Object.hasOwn(offered(), path));
  return table?.()[path];
}

/** Optional modules ("./optional/" and a name) may also come from the page or the host. */
export function safe_require(path: string): AuthorValue {
  const get = modules.get(path) ?? find_module(path);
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
