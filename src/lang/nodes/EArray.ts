import type { AuthorValue } from '@/lang/contracts/values';
import { UnexpectedError } from '@/u/shared/errors';
import * as k_object from '@/u/shared/k_object';

type Callback<T, R> = (item: T, index: number, list: T[]) => R;

/** A list of nodes. What is derived from it is of the same class again. */
export class EArray<T = AuthorValue> extends Array<T> {
  // The phone's engine knows no species, so derived lists are made by hand on every engine.
  static override get [Symbol.species]() {
    return Array;
  }
  private like<R>(items: readonly R[]): EArray<R> {
    return (this.constructor as typeof EArray).from(items) as EArray<R>;
  }

  override filter(passes: Callback<T, unknown>, receiver?: unknown): this;
  override filter(...args: [Callback<T, unknown>, unknown]): unknown {
    return this.like(super.filter(...args));
  }
  override map<R>(fn: Callback<T, R>, receiver?: unknown): EArray<R> {
    return this.like(super.map(fn, receiver));
  }
  override flatMap<R>(fn: Callback<T, R | readonly R[]>, receiver?: unknown): EArray<R> {
    return this.like(this.to_array().flatMap(fn, receiver));
  }
  override slice(start?: number, end?: number): this;
  override slice(start?: number, end?: number): unknown {
    return this.like(super.slice(start, end));
  }
  /** Leaves the list itself in its order. */
  override sort(comparison?: (a: T, b: T) => number): this;
  override sort(comparison?: (a: T, b: T) => number): unknown {
    return this.like(this.to_array().sort(comparison));
  }

  to_array(): T[] {
    return Array.from<T>(this);
  }
  is_equal_to(other: unknown): boolean {
    return (
      Array.isArray(other) &&
      other.length === this.length &&
      this.every((item, index) => k_object.compare(item, other[index]))
    );
  }
  override toString(): string {
    return `Enhanced Array: ${this.join(',')}`;
  }
}

/** A list class on which each of the names calls the method of that name of every element. */
export function build_class(
  method_names: readonly string[],
  methods: Record<string, AuthorValue> = {},
): typeof EArray {
  class EnhancedArray<T = AuthorValue> extends EArray<T> {}
  const { prototype } = EnhancedArray;
  const offer = (name: string, value: unknown) =>
    Object.defineProperty(prototype, name, { value, configurable: true, writable: true });

  for (const [name, method] of Object.entries(methods)) offer(name, method);
  for (const name of method_names) {
    if (!(name in prototype)) offer(name, call_each(name));
  }
  return EnhancedArray;
}

function call_each(name: string) {
  return function (this: EArray, ...args: unknown[]) {
    return this.flatMap((item) => {
      if (item == null) return null;
      if (typeof item[name] !== 'function') {
        throw new UnexpectedError('EArray child missing', { name });
      }
      return item[name](...args);
    });
  };
}
