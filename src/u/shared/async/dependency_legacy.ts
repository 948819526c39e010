import { SECOND_MS } from '@/constants/time';
import { LUID } from '@/u/shared/ids';
import { ReactiveGlobalState, type Reader, run_outside } from './reactive_state_legacy';
import { call } from './telling';

const MANY = 50;
const CLEAN_UP_AFTER = 30 * SECOND_MS;

/** A source that is told who reads it at every run, and forgets all of them when it changes. */
export class DependencyClass {
  private runs = new Map<string, Reader>();
  /** Of registrations, since the map was last cleaned up. */
  private count = 0;
  private no_collection_scheduled = true;

  register(reader: Reader | null = ReactiveGlobalState.CurrentAutoRun): void {
    if (!reader) return;
    this.runs.set(reader.id, reader);
    this.count++;
    reader._has_dependency = true;
    if (this.count > MANY && this.no_collection_scheduled) this.schedule_collection();
  }

  is_registered(reader: Reader | null = ReactiveGlobalState.CurrentAutoRun): boolean {
    return !!reader && this.runs.has(reader.id);
  }

  /** Whether somebody reads it. */
  needed(): boolean {
    if (!this.count) return false;
    this.garbage_collect();
    return this.count > 0;
  }

  readers(): Iterable<Reader> {
    return this.runs.values();
  }

  garbage_collect(): void {
    for (const [id, { _is_destroyed }] of this.runs) if (_is_destroyed) this.runs.delete(id);
    this.count = this.runs.size;
  }

  schedule_collection(): void {
    this.no_collection_scheduled = false;
    setTimeout(() => {
      this.no_collection_scheduled = true;
      this.garbage_collect();
    }, CLEAN_UP_AFTER);
  }

  /** Runs the function once, within the next `invalidate`. */
  once_invalidate(fn: () => void): void {
    const once: Reader = {
      id: LUID(),
      _is_destroyed: false,
      invalidate() {
        once._is_destroyed = true;
        run_outside(fn);
      },
    };
    this.register(once);
  }

  invalidate(): void {
    const readers = this.runs;
    this.runs = new Map();
    this.count = 0;
    for (const reader of readers.values()) call(() => reader.invalidate(), undefined);
  }
}

export const Dependency = () => new DependencyClass();
