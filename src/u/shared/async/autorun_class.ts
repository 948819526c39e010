import { error, log } from '@/logger';
import {
  ensure_kestro_error,
  type KestroError,
  NotReadyError,
  UnexpectedError,
} from '@/u/shared/errors';
import { LUID } from '@/u/shared/ids';
import * as k_object from '@/u/shared/k_object';
import { open_queue } from './autorun_scheduler';
import { Computation } from './computation';
import { register_dependency } from './dependency_new';
import type { Equality, Handler } from './handler';
import {
  ensure_ready,
  type KeyBase,
  type KeyList,
  TransientKeyList,
  throw_not_ready,
} from './k_async_new';
import { Audience } from './listeners';
import { ReactiveGlobalState, run_outside } from './reactive_state_new';
import { call } from './telling';

export interface AutorunOptions<T> {
  /** Called once, when the autorun is destroyed. */
  cleanup?: (() => void) | null;
  /** Whether a watcher's new value, the first argument, counts as equal to the old one. */
  compare?: Equality<T> | null;
  /** Runs a single time and keeps the links of that run. */
  run_once?: boolean;
  /** Keeps an outcome that others read: a value, an error, or the keys it waits for. */
  watcher?: boolean;
  /** Whether failures that nobody listens to are logged. */
  log_errors?: boolean;
  /** A watcher that belongs to the computation that makes it, as an effect does. */
  autorun_return?: boolean;
  /** Asked before a change is told: whether that may wait until all that is seen has been drawn. */
  may_wait?: () => boolean;
  debug?: boolean;
}

export type Status<T> =
  | { status: 'error'; error: KestroError }
  | { status: 'ready'; value: T }
  | { status: 'not_ready'; ready_keys: KeyList | undefined };

/** How often in a row a function may wait for keys that have all turned by the time it ends. */
const MAX_ATTEMPTS = 100;

/** An empty list for keys: nearly every run leaves its own empty, for the next one to take. */
let spare_list: KeyBase[] | undefined;

/**
 * The one computation of the system. A plain autorun is an effect, which runs again whenever
 * something it read has changed. A watcher has an outcome that others read.
 */
export class Autorun<T = unknown> extends Computation {
  readonly id: string | undefined;
  private _fn: (() => T) | undefined;
  private _cleanup: (() => void) | null | undefined;
  private readonly _compare: Equality<T> | null | undefined;
  private readonly _watcher: boolean;
  private readonly _log_errors: boolean;
  readonly may_wait: (() => boolean) | undefined;

  /** The last run ended with a value or an error. */
  ready = false;
  value: T | undefined = undefined;
  error: KestroError | undefined = undefined;
  /** What a watcher that isn't ready waits for. */
  ready_keys: KeyList | undefined = undefined;
  /** Of the last awaited keys one that had already turned when the run ended; for diagnosis. */
  _debug_turned_key: KeyBase | undefined = undefined;

  private audience: Audience<T> | undefined = undefined;

  /** Doesn't run yet. */
  constructor(fn: () => T, options: AutorunOptions<T> = {}) {
    super(!!options.run_once);
    this.id = options.debug ? LUID() : undefined;
    this._fn = fn;
    this._cleanup = options.cleanup;
    this._compare = options.compare;
    this._watcher = !!options.watcher;
    this._log_errors = options.log_errors !== false;
    this.may_wait = options.may_wait;
    if (!this._watcher || options.autorun_return)
      ReactiveGlobalState.CurrentAutoRun?.add_sub?.(this);
  }

  evaluate(): void {
    for (let attempt = 1; this.must_run(); attempt++) {
      if (this.inner_evaluate(attempt >= MAX_ATTEMPTS)) return;
    }
  }

  private must_run(): boolean {
    return this._dirty && !this.recomputing && !this._is_paused && !this._is_ancestor_paused;
  }

  /** One run. It is void, and the answer false, when all that it waits for has turned meanwhile. */
  private inner_evaluate(is_last_attempt: boolean): boolean {
    const state = ReactiveGlobalState;
    const { CurrentAutoRun, CurrentNotReadyCatcher } = state;
    const awaited = spare_list ?? [];
    spare_list = undefined;
    let result: T | undefined;
    let failure: KestroError | undefined;

    this.recomputing = true;
    this.depsTail = null;
    try {
      state.CurrentAutoRun = this;
      state.CurrentNotReadyCatcher = this._watcher ? awaited : null;
      try {
        this.destroy_subs();
        const fn = this._fn;
        result = fn && state.foreign_roots ? state.foreign_roots.run(this, fn) : fn?.();
      } catch (thrown) {
        if (thrown instanceof NotReadyError && thrown.not_ready_key) {
          awaited.push(thrown.not_ready_key as KeyBase);
        } else failure = ensure_kestro_error(thrown);
      } finally {
        state.CurrentAutoRun = CurrentAutoRun;
        state.CurrentNotReadyCatcher = CurrentNotReadyCatcher;
      }
      this.end_reading();

      if (this._is_destroyed) return true;
      if (failure) this.settle_error(failure);
      else if (!awaited.length) this.settle_value(result as T);
      else if (awaited.some((key) => !key.is_turned())) this.settle_not_ready(awaited, result);
      else if (is_last_attempt) this.settle_error(endless_wait(awaited));
      else {
        this.recomputing = false;
        return false;
      }
    } finally {
      if (!awaited.length) spare_list = awaited;
      // Value listeners are called after the marks are cleared: what they invalidate stays so.
      if (this.recomputing) this.clear_marks();
    }
    if (this.ready) this.release_waiting();
    return true;
  }

  private clear_marks(): void {
    this.recomputing = false;
    this._check = false;
    this._dirty = false;
  }

  private settle_error(failure: KestroError): void {
    if (this._watcher) {
      this.error = failure;
      this.value = undefined;
      this.ready = true;
      this._debug_turned_key = undefined;
      this.invalidate_observers(2);
    }
    if (this.audience?.error.any()) this.audience.error.call(failure);
    else if (this._log_errors) log(failure);
  }

  private settle_value(value: T): void {
    if (!this._watcher) return;
    const is_equal = this.ready && !this.error && this.equals(value, this.value as T);
    this.value = value;
    if (is_equal) return;
    this.ready = true;
    this.error = undefined;
    this._debug_turned_key = undefined;
    this.invalidate_observers(2);
    if (!this.audience) return;
    this.clear_marks();
    this.audience.value.call(value);
  }

  /**
   * A comparison may read, too. What it reads is nobody's source, and when some of it still loads it
   * can't be made, which counts as a difference: readers run once too often.
   */
  private equals(value: T, old: T): boolean {
    if (!this._compare) {
      if (value === old) return true;
      if (typeof value !== 'object' && typeof value !== 'function') return false;
    }
    const is_equal = this._compare ?? k_object.compare;
    try {
      return run_outside(() => is_equal(value, old) === true);
    } catch (failure) {
      if (!(failure instanceof NotReadyError)) log(failure);
      return false;
    }
  }

  /** Readers keep what they made of the last outcome, unless they run for another reason. */
  private settle_not_ready(awaited: KeyBase[], result: T | undefined): void {
    if (!this._watcher) {
      register_dependency((awaited[0] as KeyBase).turned_dependency(), this);
      return;
    }
    if (this.ready) this.audience?.not_ready.call();
    if (this._is_destroyed) return;
    this.ready = false;
    this.value = result;
    this.error = undefined;
    const keys = this.get_ready_key();
    keys.batch_notifications();
    keys.remove_all();
    for (const key of awaited) {
      if (key.is_turned()) this._debug_turned_key = key;
      else keys.add_key(key);
    }
    register_dependency(keys.turned_dependency(), this);
    // Before others hear of the list: they may turn a key, which must reach this watcher.
    this.clear_marks();
    keys.notify_batch();
    // Whoever heard that it isn't ready may have turned them all.
    if (keys.is_turned()) this.invalidate();
  }

  /** For readers that wait for keys on which the outcome no longer depends. */
  private release_waiting(): void {
    if (!this.ready_keys || this.ready_keys.is_turned()) return;
    this.ready_keys.batch_notifications();
    this.ready_keys.remove_all();
    this.ready_keys.notify_batch();
  }

  override destroy(): void {
    const cleanup = this._cleanup;
    this._cleanup = undefined;
    super.destroy();
    try {
      ReactiveGlobalState.foreign_roots?.end(this);
      if (cleanup) run_outside(cleanup);
    } catch (failure) {
      error('Error while cleaning up autorun', { error: ensure_kestro_error(failure) });
    }
    this.audience = undefined;
    this.ready_keys?.destroy();
    this.ready_keys = undefined;
    this._fn = undefined;
  }

  /** Turned while there is an outcome. It stays the same, so its holder learns of every wait. */
  get_ready_key(): KeyList {
    this.ready_keys ??= TransientKeyList([]);
    return this.ready_keys;
  }

  is_marked(): boolean {
    return this._check || this._dirty;
  }

  serves_readers(): boolean {
    return this._watcher && !!this.subs && !this.audience?.value.any();
  }

  stop_track_scheduling(): void {
    this.stop_tracking();
  }

  max_expected_time(): number | null {
    return this.ready_keys?.max_expected_time() ?? null;
  }

  /** The value, for the current computation, which runs again when the outcome changes. */
  get(): T {
    if (this._is_destroyed) return this.get_last();
    this.refresh();
    // Before it may throw: whoever waits is then up to date as soon as the wait ends.
    register_dependency(this);
    if (!this.ready) this.require_ready();
    if (this.error) throw this.error;
    return this.value as T;
  }

  /** What the pull queues is flushed after it, never inside. */
  private refresh(): void {
    if (!this._check && !this._dirty) return;
    open_queue();
    this.updateIfNecessary();
  }

  private require_ready(): void {
    ensure_ready(this.get_ready_key(), false);
    this.refresh();
    if (!this.ready && !this.recomputing) throw_not_ready(this.get_ready_key(), false);
  }

  private get_last(): T {
    console.warn('reading from destroyed autorun');
    if (this.error) throw this.error;
    return (this.ready ? this.value : undefined) as T;
  }

  /** The outcome as it is, without waiting. The reader runs again when it changes. */
  get_current(): [true, T] | [false, KeyList | undefined];
  get_current(
    tolerate_errors: boolean,
  ): [true, T] | [false, KeyList | undefined] | [null, null, KestroError];
  get_current(tolerate_errors = false) {
    this.refresh();
    register_dependency(this);
    if (this.error && !tolerate_errors) throw this.error;
    if (this.error) return [null, null, this.error];
    return this.ready ? [true, this.value] : [false, this.ready_keys];
  }

  get_current_status(): Status<T> {
    if (this.error) return { status: 'error', error: this.error };
    if (this.ready) return { status: 'ready', value: this.value as T };
    return { status: 'not_ready', ready_keys: this.ready_keys };
  }

  get_current_status_array(): [KestroError] | [null, true, T] | [null, false, KeyList | undefined] {
    if (this.error) return [this.error];
    return this.ready ? [null, true, this.value as T] : [null, false, this.ready_keys];
  }

  private listeners(): Audience<T> {
    this.audience ??= new Audience();
    return this.audience;
  }

  on_value(listener: Handler<T>): void {
    this.refresh();
    this.listeners().value.add(listener);
    if (this.error) log(this.error);
    else if (this.ready) call(listener, this.value as T);
  }

  on_condition(condition: Condition<T>, listener: Handler<T>): void {
    this.on_value((value) => {
      if (holds(condition, value)) listener(value);
    });
  }

  on_error(listener: Handler<KestroError>): void {
    this.refresh();
    this.listeners().error.add(listener);
    if (this.error) call(listener, this.error);
  }

  on_not_ready(listener: () => void): void {
    this.listeners().not_ready.add(listener);
    if (!this.ready) call(listener, undefined);
  }

  once_value(listener: Handler<T>): void {
    this.on_value(this.listeners().value.once(listener));
  }

  once_condition(condition: Condition<T>, listener: Handler<T>): void {
    const applies = (value: T) => holds(condition, value);
    this.on_value(this.listeners().value.once(listener, applies));
  }

  once_error(listener: Handler<KestroError>): void {
    this.on_error(this.listeners().error.once(listener));
  }

  /** Called with every later value, not with the present one. */
  on_change(listener: Handler<T>): void {
    this.listeners().value.add(listener);
  }

  /** Called with the next value, not with the present one. */
  once_change(listener: Handler<T>): void {
    const { value } = this.listeners();
    value.add(value.once(listener));
  }
}

/** A function that is asked, or the very value to wait for. */
export type Condition<T> = T | { holds(value: T): unknown }['holds'];

export const holds = <T>(condition: Condition<T>, value: T): boolean =>
  typeof condition === 'function'
    ? !!(condition as (value: T) => unknown)(value)
    : condition === value;

const endless_wait = (awaited: KeyBase[]) =>
  new UnexpectedError('autorun keeps waiting for a key that has turned', {
    key: String(awaited.at(-1)),
  });
