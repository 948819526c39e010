import { createRoot } from 'solid-js';
import { ReactiveGlobalState, run_outside } from '@/u/shared/async/reactive_state';

/*
 * The editor's panels are made with Solid, and computations of the runtime make parts of them. Each run
 * has a root of its own: what it makes ends with it.
 */

const disposers = new WeakMap<object, () => void>();

function end(computation: object): void {
  const dispose = disposers.get(computation);
  disposers.delete(computation);
  if (dispose) run_outside(dispose);
}

type Outcome<T> = { value: T } | { thrown: unknown };

ReactiveGlobalState.foreign_roots = {
  end,
  run<T>(computation: object, fn: () => T): T {
    end(computation);
    // Solid would take what is thrown, also for data that still loads, to error boundaries.
    const outcome = createRoot<Outcome<T>>((dispose) => {
      disposers.set(computation, dispose);
      try {
        return { value: fn() };
      } catch (thrown) {
        return { thrown };
      }
    });
    if ('thrown' in outcome) throw outcome.thrown;
    return outcome.value;
  },
};
