import type { KtypeBuilder, KtypePlugin, KtypeProvider } from '@/lang/contracts/ktype';
import * as logger from '@/logger';
import { own } from '@/u/shared/k_object';

type Definitions<Definition> = Record<string, () => Definition>;

/** Definitions by name, in the order they were added. Each is got when it is asked for. */
class Registry<Definition> {
  private definitions: Definitions<Definition> = {};

  get(name: string): Definition | undefined {
    return own(this.definitions, name)?.();
  }
  add(name: string, definition: Definition): void {
    if (own(this.definitions, name)) logger.warn('Adding duplicate ktype definition', { name });
    this.definitions[name] = () => definition;
  }
  /** Those that the platform brings: the record is the registry's from now on. */
  begin_with(definitions: Definitions<Definition>): void {
    this.definitions = Object.assign(definitions, this.definitions);
  }
  keys(): string[] {
    return Object.keys(this.definitions);
  }
  values(): Definition[] {
    return this.entries().map(([, definition]) => definition);
  }
  entries(): [string, Definition][] {
    return Object.entries(this.definitions).map(([name, get]) => [name, get()]);
  }
}

/** The types with a simple name: "text", "date". */
export const plugins = new Registry<KtypePlugin | KtypeBuilder>();

/** The namespaces of types, by what stands before the first "." of an id: "list.text". */
export const providers = new Registry<KtypeProvider>();
