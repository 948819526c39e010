import type { KtypeBuilder, KtypePlugin, KtypeProvider } from '@/lang/contracts/ktype';
import * as logger from '@/logger';

/** Definitions by name, in the order they were added. */
class Registry<Definition> {
  private readonly definitions = new Map<string, () => Definition>();

  get(name: string): Definition | undefined {
    return this.definitions.get(name)?.();
  }
  add(name: string, definition: Definition): void {
    this.add_on_demand({ [name]: () => definition });
  }
  /** Gets each definition when it is asked for. */
  add_on_demand(definitions: Record<string, () => Definition>): void {
    for (const [name, get] of Object.entries(definitions)) {
      if (this.definitions.has(name)) logger.warn('Adding duplicate ktype definition', { name });
      this.definitions.set(name, get);
    }
  }
  keys(): string[] {
    return [...this.definitions.keys()];
  }
  values(): Definition[] {
    return [...this.definitions.values()].map((get) => get());
  }
  entries(): [string, Definition][] {
    return [...this.definitions].map(([name, get]) => [name, get()]);
  }
}

/** The types with a simple name: "text", "date". */
export const plugins = new Registry<KtypePlugin | KtypeBuilder>();

/** The namespaces of types, by what stands before the first "." of an id: "list.text". */
export const providers = new Registry<KtypeProvider>();
