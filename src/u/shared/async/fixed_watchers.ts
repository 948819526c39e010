/*
 * Provides watchers whose outcome is settled beforehand: one that is ready with a constant, and
 * one whose computation throws. The constant one calls value listeners within the subscribing call
 * and ignores listeners for errors and changes, as neither can occur. `WatcherFace` takes its
 * member names from the constant class but their types from `Autorun`, so a member added to the
 * class must exist there too.
 */
import { UnexpectedError } from '@/u/shared/errors';
import { Autorun, type Condition, holds, type Status } from './autorun_class';
import { FakeKey, type Key, type KeyBase } from './k_async';

/** What a watcher offers to those who read it. */
export type WatcherFace<T> = Pick<
  Autorun<T>,
  Exclude<keyof FakeWatcherClass<T>, 'data' | 'get_ready_key'>
> & { get_ready_key(): KeyBase };

/** Stands where a watcher is expected, and always has the same value. */
export class FakeWatcherClass<T> {
  readonly data: T;
  readonly recomputing = false;

  constructor(data: T) {
    this.data = data;
  }

  get(): T {
    return this.data;
  }

  get_current(): [true, T] {
    return [true, this.data];
  }

  get_current_status(): Status<T> {
    return { status: 'ready', value: this.data };
  }

  get_current_status_array(): [null, true, T] {
    return [null, true, this.data];
  }

  on_value(listener: (value: T) => void): void {
    listener(this.data);
  }

  once_value(listener: (value: T) => void): void {
    listener(this.data);
  }

  /**
   * The condition is tested once, now. A listener for which it doesn't hold is dropped, not kept
   * for later.
   */
  on_condition(condition: Condition<T>, listener: (value: T) => void): void {
    if (holds(condition, this.data)) listener(this.data);
  }

  once_condition(condition: Condition<T>, listener: (value: T) => void): void {
    // Enough for "once" as well, since `on_condition` calls the listener at most one time.
    this.on_condition(condition, listener);
  }

  get_ready_key(): Key {
    return FakeKey();
  }

  max_expected_time(): null {
    return null;
  }

  stop_track_scheduling(): void {}
  invalidate(): void {}
  on_error(_listener?: unknown): void {}
  on_not_ready(_listener?: unknown): void {}
  once_error(_listener?: unknown): void {}
  once_change(_listener?: unknown): void {}
  destroy(): void {}
}

export const FakeWatcher = <T>(value: T) => new FakeWatcherClass(value);

/** For what must not be read. */
export const AlwaysErrorWatcher = new Autorun<never>(
  () => {
    throw new UnexpectedError('This watcher cannot be accessed');
  },
  { watcher: true, log_errors: false },
);
