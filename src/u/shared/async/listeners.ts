import type { Handler } from './handler';
import { call } from './telling';

/** Those who want to hear of something. A listener that fails is logged, and the others hear it. */
export class Listeners<T> {
  private readonly listeners = new Set<Handler<T>>();

  any(): boolean {
    return this.listeners.size > 0;
  }

  add(listener: Handler<T>): void {
    this.listeners.add(listener);
  }

  delete(listener: Handler<T>): void {
    this.listeners.delete(listener);
  }

  /** Leaves out who goes meanwhile, and who comes. */
  call(argument: T): void {
    for (const listener of [...this.listeners]) {
      if (this.listeners.has(listener)) call(listener, argument);
    }
  }
}
