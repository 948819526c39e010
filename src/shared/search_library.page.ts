import type * as Library from 'algoliasearch';
import { ensure_ready, MakeKey } from '@/u/shared/async/k_async';

/*
 * Few apps have an outside index, so a web page loads this library late: those that have one wait for it
 * at their start. Who asks earlier, as in the editor, is told that it isn't ready yet.
 */

const is_loaded = MakeKey(null, 'search library');
let library: typeof Library | undefined;
let loading: Promise<void> | undefined;

async function load(): Promise<void> {
  try {
    library = await import('algoliasearch');
    is_loaded.turn();
  } catch {
    // Whoever asks next tries again.
    loading = undefined;
  }
}

export function load_search_library(): Promise<void> {
  loading ??= load();
  return loading;
}

export const algoliasearch: typeof Library.algoliasearch = (...given) => {
  if (!library) void load_search_library();
  ensure_ready(is_loaded);
  return (library as typeof Library).algoliasearch(...given);
};
