import Lib from '@/lib';
import { autorun_cache } from './async/autorun_cache';
import { UnexpectedError } from './errors';
import { is_edit_mode, on_client } from './run_environment';

// biome-ignore lint/suspicious/noExplicitAny: any method can be cached.
type Method = (this: any, ...args: any[]) => any;

/** Where a method's result can't change under the running program: the client, but no editor. */
export const RUN_MODE = 'run';
export const ALL_MODES = 'all';
/** Kept up to date as the data changes that the method reads. */
export const AUTORUN = 'autorun';

export interface CacheOptions {
  type: typeof RUN_MODE | typeof ALL_MODES | typeof AUTORUN;
  /** Of the arguments, how many the result depends on; only "run" asks. */
  parameters?: number;
  compare_fn?: (a: unknown, b: unknown) => boolean;
}

/** The first result of each object is its result. What fails is tried again. */
export function all_cache<M extends Method>(name: string, method: M): M {
  const result = Symbol(name);
  return function (this: Record<symbol, unknown>) {
    const known = this[result];
    if (known !== undefined || result in this) return known;
    this[result] = method.call(this);
    return this[result];
  } as M;
}

export function run_cache<M extends Method>(name: string, method: M): M {
  return on_client() && !is_edit_mode() ? all_cache(name, method) : method;
}

/** One result per object and first argument; null and absent results are not kept. */
export function run_cache_1_param<M extends Method>(name: string, method: M): M {
  if (!on_client()) return method;
  const memo_name = `${name}_run_cache_1_param`;
  return function (this: Record<string, Method>, argument: unknown) {
    this[memo_name] ??= Lib()?.is_edit_mode() ? method : memoised(method);
    return this[memo_name](argument);
  } as M;
}

function memoised(method: Method): Method {
  const results = new Map<string, unknown>();
  return function (argument) {
    const key = String(argument);
    let result = results.get(key) ?? null;
    if (result === null) {
      result = method.call(this, argument);
      results.set(key, result);
    }
    return result;
  };
}

/** Has the methods of a class remember, in one of the ways above. */
export function cache_methods<T extends object>(
  { prototype }: { prototype: T },
  cache: typeof all_cache,
  names: (keyof T & string)[],
): void {
  const methods = prototype as Record<string, Method>;
  for (const name of names) methods[name] = cache(name, methods[name] as Method);
}

const wrappers: Record<string, typeof all_cache> = {
  'all 0': all_cache,
  'run 0': run_cache,
  'run 1': run_cache_1_param,
};

/** Gives what turns a class's method, by its name, into one that remembers. */
export function cached({ type, parameters = 0, ...options }: CacheOptions) {
  const wrap = wrappers[`${type} ${type === ALL_MODES ? 0 : parameters}`];
  if (!wrap && type !== AUTORUN) {
    throw new UnexpectedError('Unsupported cache options', { type, parameters });
  }
  return <M extends Method>(name: string, method: M): M =>
    wrap ? wrap(name, method) : (autorun_cache({ ...options, fn: method }) as M);
}

/** A function that caches as the method of one object would. */
export function standalone<M extends Method>(options: CacheOptions, fn: M): M {
  const object = {};
  const method = cached(options)(fn.name || 'fn', fn);
  return ((...args: unknown[]) => method.apply(object, args)) as M;
}
