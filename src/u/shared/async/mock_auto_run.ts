/*
 * Runs a function once with a subscriber that keeps no hold on the function; will_run then gives
 * the answer, and destroy lets go of the sources.
 */
import { LUID } from '@/u/shared/ids';
import {
  forget_sources,
  type InvalidationLevel,
  type Link,
  type Subscriber,
} from './dependency_new';
import { run_for } from './reactive_state_new';

/** Only records what is read, and can tell whether any of it has changed since. */
class MockAutoRun implements Subscriber {
  readonly id = LUID();
  deps: Link | null = null;
  depsTail: Link | null = null;
  readonly recomputing = false;
  _check = false;
  _dirty = false;

  add_sub(): void {}
  stop_tracking(): void {}

  _invalidate(level: InvalidationLevel): void {
    if (level !== 1) this._dirty = true;
    this._check = !this._dirty;
  }

  will_run(): boolean {
    // A check mark alone proves no change: the sources are updated first, and the answer is true
    // only if one of them then invalidates with a level other than 1. Asking clears both marks.
    if (this._check) {
      for (let link = this.deps; link; link = link.nextDep) link.dep.updateIfNecessary();
    }
    const changed = this._dirty;
    this._check = false;
    this._dirty = false;
    return changed;
  }

  destroy(): void {
    forget_sources(this);
  }
}

export function mock_auto_run(fn: () => unknown): MockAutoRun {
  const mock = new MockAutoRun();
  run_for(mock, null, fn);
  return mock;
}
