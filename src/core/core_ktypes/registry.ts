import type { KtypeBuilder, KtypePlugin, KtypeProvider } from '@/lang/contracts/ktype';
import * as logger from '@/logger';

/** Definitions by name, in the order they were added. */
class Registry<Definition> {
  private readonly definitions = new Map<string, Definition>();

  get(name: string): Definition | undefined {
    return this.definitions.get(name);
  }
  add(name: string, definition: Definition): void {
    if (this.definitions.has(name)) logger.warn('Adding duplicate ktype definition', { name });
    this.definitions.set(name, definition);
  }
  keys(): string[] {
    return [...this.definitions.keys()];
  }
  values(): Definition[] {
    return [...this.definitions.values()];
  }
  entries(): [string, Definition][] {
    return [...this.definitions];
  }
}

/** The types with a simple name: "text", "date". */
export const plugins = new Registry<KtypePlugin | KtypeBuilder>();

/** The namespaces of types, by what stands before the first "." of an id: "list.text". */
export const providers = new Registry<KtypeProvider>();
