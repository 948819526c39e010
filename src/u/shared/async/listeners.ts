import type { KestroError } from '@/u/shared/errors';
import type { Handler } from './handler';
import { run_outside } from './reactive_state';
import { call } from './telling';

/** Those who want to hear of something. A listener that fails is logged, and the others hear it. */
class Listeners<T> {
  private readonly listeners = new Set<Handler<T>>();

  any(): boolean {
    return this.listeners.size > 0;
  }

  add(listener: Handler<T>): void {
    this.listeners.add(listener);
  }

  /** The listener in a form that leaves when it is called, with the first value that applies. */
  once(listener: Handler<T>, applies: (argument: T) => boolean = () => true): Handler<T> {
    const once = (argument: T) => {
      if (!applies(argument)) return;
      this.listeners.delete(once);
      listener(argument);
    };
    return once;
  }

  /** Leaves out who goes meanwhile, and who comes. */
  call(argument: T): void {
    run_outside(() => {
      for (const listener of [...this.listeners]) {
        if (this.listeners.has(listener)) call(listener, argument);
      }
    });
  }
}

/** Everyone who listens to one watcher. Most watchers have nobody, only readers. */
export class Audience<T> {
  readonly value = new Listeners<T>();
  readonly error = new Listeners<KestroError>();
  readonly not_ready = new Listeners<void>();
}
