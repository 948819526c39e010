import { ensure_ready, type Key, MakeKey } from '@/u/shared/async/k_async';
import { load_once } from './load_once';

/*
 * Modules that many pages do without. Each part has a file that names those that come together, and
 * `page_parts` tells which pages use it: they wait for it at their start. `platform/late_parts` keeps them
 * out of the main script.
 */

type Modules = Readonly<Record<string, unknown>>;

class LatePart {
  modules: Modules | undefined;
  readonly is_loaded: Key;
  readonly load: () => Promise<unknown>;
  private readonly attempt: () => Promise<unknown>;

  constructor(name: string, attempt: () => Promise<unknown>) {
    this.is_loaded = MakeKey(null, `part "${name}" of the page`);
    this.load = load_once(attempt);
    this.attempt = attempt;
  }

  /** While nobody waits for it: where that fails, whoever needs it loads it. */
  load_ahead(): void {
    if (!this.modules) this.attempt().catch(() => {});
  }
}

const parts = {
  icons: new LatePart('icons', () => import('./parts/icons')),
  inputs: new LatePart('inputs', () => import('./parts/inputs')),
  media: new LatePart('media', () => import('./parts/media')),
  offered: new LatePart('offered', () => import('./parts/offered')),
  panels: new LatePart('panels', () => import('./parts/panels')),
  previews: new LatePart('previews', () => import('./parts/previews')),
  tables: new LatePart('tables', () => import('./parts/tables')),
  zones: new LatePart('zones', () => import('./parts/zones')),
};

export type Part = keyof typeof parts;

/** Each part calls it when it has come, be it asked for here or by the document. */
export function add_part(name: Part, modules: Modules): void {
  parts[name].modules = modules;
  parts[name].is_loaded.turn();
}

export const has_parts = (names: readonly Part[]): boolean =>
  names.every((name) => parts[name].modules);

/** Those that the document names are on their way already: they are asked for once. */
export async function load_parts(names = Object.keys(parts) as Part[]): Promise<void> {
  await Promise.all(names.map((name) => parts[name].modules ?? parts[name].load()));
}

export function load_ahead(names: readonly Part[]): void {
  for (const name of names) parts[name].load_ahead();
}

/**
 * The modules of a part by their names: in the built page whoever uses one asks here. What a page doesn't
 * show may still be asked for, as by a workflow that began on another page, and has to wait.
 */
export function part(name: Part): Modules {
  const { modules, is_loaded, load } = parts[name];
  if (!modules) void load();
  ensure_ready(is_loaded, false);
  return modules as Modules;
}
