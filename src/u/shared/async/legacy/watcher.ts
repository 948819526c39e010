import { log, warn } from '@/logger';
import {
  ensure_kestro_error,
  type KestroError,
  NotReadyError,
  UnexpectedError,
} from '@/u/shared/errors';
import { LUID } from '@/u/shared/ids';
import * as k_object from '@/u/shared/k_object';
import { on_server, running_test } from '@/u/shared/run_environment';
import { type Condition, holds, type Status } from '../autorun_class';
import { Dependency, type DependencyClass } from '../dependency_legacy';
import type { Equality, Handler } from '../handler';
import {
  ensure_ready,
  type KeyBase,
  type KeyList,
  TransientKeyList,
  throw_not_ready,
} from '../k_async_legacy';
import { Audience } from '../listeners';
import { ReactiveGlobalState, type Reader, run_for } from '../reactive_state_legacy';
import { call } from '../telling';
import { register } from './effects';
import { schedule } from './scheduler';

interface Options<T> {
  /** In a test it waits for the queue, as it does elsewhere. */
  watcher_test?: boolean;
  /** Whether a new value, the first argument, counts as equal to the old one. */
  compare?: Equality<T> | null;
  /** Whether failures that nobody listens to are logged. */
  log_errors?: boolean;
}

/** How often in a row a function may wait for keys that have all turned by the time it ends. */
const MAX_ATTEMPTS = 100;

/**
 * Keeps an outcome that others read: a value, an error, or the keys that it waits for. Each run has a
 * record of its own, which stands for the watcher in the sources that the run has read.
 */
export class WatcherClass<T = unknown> {
  ready = false;
  value: T | undefined = undefined;
  error: KestroError | undefined = undefined;
  ready_keys: KeyList | undefined = undefined;
  _debug_turned_key: KeyBase | undefined = undefined;
  recomputing = false;
  _dont_track_scheduling = false;
  /** Of the last run. */
  _ar_object: RunRecord | undefined = undefined;
  /** The record that waits in the queue. */
  _is_scheduled: RunRecord | undefined = undefined;
  /** Through which others read. None for a watcher that can't change. */
  dependency: DependencyClass | undefined = undefined;
  readonly watcher_test: boolean;
  private fn: (() => T) | undefined;
  private readonly compare: Equality<T> | null | undefined;
  private readonly log_errors: boolean;
  private audience: Audience<T> | undefined = undefined;

  constructor(fn: () => T, { watcher_test = false, compare, log_errors = true }: Options<T> = {}) {
    this.fn = fn;
    this.watcher_test = watcher_test;
    this.compare = compare;
    this.log_errors = log_errors;
    this.evaluate();
    if (this._ar_object?._has_dependency || !this.ready) this.dependency = Dependency();
    else {
      this.fn = undefined;
      this._ar_object = undefined;
    }
  }

  get _dirty(): boolean {
    return !!this._is_scheduled;
  }

  evaluate(): void {
    for (let attempt = 1; this.fn && !this.recomputing; attempt++) {
      if (this.run(this.fn, attempt >= MAX_ATTEMPTS)) return;
    }
  }

  /** One run. It is void, and the answer false, when all that it waits for has turned meanwhile. */
  private run(fn: () => T, is_last_attempt: boolean): boolean {
    this._ar_object?.destroy();
    const record = new RunRecord(this as unknown as WatcherClass);
    this._ar_object = record;
    const awaited: KeyBase[] = [];
    let value: T | undefined;
    let failure: KestroError | undefined;
    this.recomputing = true;
    try {
      value = run_for(record, awaited, fn);
    } catch (thrown) {
      if (thrown instanceof NotReadyError && thrown.not_ready_key) {
        awaited.push(thrown.not_ready_key as KeyBase);
      } else failure = ensure_kestro_error(thrown);
    } finally {
      this.recomputing = false;
    }
    // By its own function.
    if (!this.fn) return true;
    if (failure) this.settle_error(failure);
    else if (!awaited.length) this.settle_value(value as T);
    else if (awaited.some((key) => !key.is_turned())) this.settle_not_ready(awaited);
    else if (!is_last_attempt) return false;
    else this.settle_error(new UnexpectedError('autorun keeps waiting for a key that has turned'));
    return true;
  }

  private settle_error(failure: KestroError): void {
    this.error = failure;
    this.value = undefined;
    this.ready = true;
    this.dependency?.invalidate();
    if (this.audience?.error.any()) this.audience.error.call(failure);
    else if (this.log_errors) log(failure);
  }

  private settle_value(value: T): void {
    const is_equal = this.ready && !this.error && this.equals(value, this.value as T);
    this.value = value;
    if (is_equal) return;
    this.ready = true;
    this.error = undefined;
    this._debug_turned_key = undefined;
    this.dependency?.invalidate();
    this.audience?.value.call(value);
  }

  /** A comparison that can't be made counts as a difference: readers run once too often. */
  private equals(value: T, old: T): boolean {
    const is_equal = this.compare ?? k_object.compare;
    try {
      return run_for(null, null, () => is_equal(value, old) === true);
    } catch (failure) {
      if (!(failure instanceof NotReadyError)) log(failure);
      return false;
    }
  }

  private settle_not_ready(awaited: KeyBase[]): void {
    if (this.ready) this.audience?.not_ready.call();
    this.ready = false;
    this.value = undefined;
    this.error = undefined;
    const keys = this.get_ready_key();
    keys.remove_all();
    for (const key of awaited) {
      if (key.is_turned()) this._debug_turned_key = key;
      else keys.add_key(key);
    }
  }

  /** Turned while there is an outcome. */
  get_ready_key(): KeyList {
    this.ready_keys ??= TransientKeyList([]);
    return this.ready_keys;
  }
  max_expected_time(): number | null {
    return this.ready_keys?.max_expected_time() ?? null;
  }
  stop_track_scheduling(): void {
    this._dont_track_scheduling = true;
    if (this._ar_object) this._ar_object.dont_track_scheduling = true;
  }
  invalidate(): void {
    this._ar_object?.invalidate();
  }

  /** The value, for the current computation, which runs again when the outcome changes. */
  get(): T {
    this.refresh();
    if (!this.ready && ensure_ready(this.get_ready_key(), false)) {
      this.evaluate();
      if (!this.ready) throw_not_ready(this.get_ready_key(), false);
    }
    this.dependency?.register();
    if (this.error) throw this.error;
    return this.value as T;
  }
  private refresh(): void {
    this._is_scheduled?.run_me();
  }

  /** The outcome as it is, without waiting. The reader runs again when it changes. */
  get_current(
    tolerate_errors = false,
  ): [true, T] | [false, KeyList | undefined] | [null, null, KestroError] {
    this.refresh();
    this.dependency?.register();
    if (this.error && !tolerate_errors) throw this.error;
    if (this.error) return [null, null, this.error];
    return this.ready ? [true, this.value as T] : [false, this.ready_keys];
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
    this.listeners().error.add(listener);
    if (this.error) call(listener, this.error);
  }
  on_not_ready(listener: () => void): void {
    this.listeners().not_ready.add(listener);
    if (!this.ready) call(listener, undefined);
  }
  on_change(listener: Handler<T>): void {
    this.listeners().value.add(listener);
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
  once_change(listener: Handler<T>): void {
    const { value } = this.listeners();
    value.add(value.once(listener));
  }

  destroy(): void {
    this.fn = undefined;
    this.audience = undefined;
    this.dependency = undefined;
    this.ready_keys?.destroy();
    this.ready_keys = undefined;
    this._is_scheduled = undefined;
    this._ar_object?.destroy();
    this._ar_object = undefined;
  }
}

/** Stands for one run of a watcher as the current computation. */
export class RunRecord implements Reader {
  readonly id = LUID();
  readonly watcher: WatcherClass;
  _is_destroyed = false;
  _has_dependency = false;
  dont_track_scheduling: boolean;
  private has_run = false;
  private _subs: { destroy(): void }[] = [];

  constructor(watcher: WatcherClass) {
    this.watcher = watcher;
    this.dont_track_scheduling = watcher._dont_track_scheduling;
  }

  misses(key: KeyBase): void {
    register(key, this);
  }
  stop_tracking(): void {
    this.dont_track_scheduling = true;
  }
  add_sub(child: { destroy(): void }): void {
    this._subs.push(child);
  }
  destroy_subs(): void {
    const children = this._subs;
    this._subs = [];
    for (const child of children) child.destroy();
  }
  destroy(): void {
    this._is_destroyed = true;
    this.destroy_subs();
  }

  /** One that waits for keys hears of nothing else until all have turned. */
  invalidate(): void {
    if (this._is_destroyed) return;
    const { watcher } = this;
    const { ready_keys } = watcher;
    if (ready_keys && !ready_keys.is_turned()) {
      register(ready_keys, this);
      return;
    }
    this.destroy();
    if (running_test() && !watcher.watcher_test) {
      this.run_me();
      return;
    }
    if (on_server()) warn('invalidating watcher on server', { keys: String(ready_keys) });
    watcher._is_scheduled = this;
    schedule(this);
  }
  run_me(): void {
    if (this.has_run) return;
    this.has_run = true;
    const { watcher } = this;
    if (watcher._is_scheduled === this) watcher._is_scheduled = undefined;
    if (watcher._ar_object === this) watcher.evaluate();
  }
}

export const Watcher = <T>(
  source: (() => T) | { fn: () => T; compare?: Equality<T> | null },
  watcher_test = false,
): WatcherClass<T> =>
  typeof source === 'function'
    ? new WatcherClass(source, { watcher_test })
    : new WatcherClass(source.fn, { watcher_test, compare: source.compare });

/**
 * Whether the running watcher, were it to read the source, would depend on itself: each of the two
 * would then have the other evaluated again, without end.
 */
export function closes_ring(source: unknown): boolean {
  const reader = ReactiveGlobalState.CurrentAutoRun;
  if (!(source instanceof WatcherClass && reader instanceof RunRecord)) return false;
  const found = new Set([reader.watcher]);
  for (const watcher of found) {
    if (watcher === source) return true;
    for (const record of watcher.dependency?.readers() ?? []) {
      if (record instanceof RunRecord && record.watcher._ar_object === record)
        found.add(record.watcher);
    }
  }
  return false;
}

/** The function's value in a record, when it read nothing that can change. */
export function fixed_value<T>(fn: () => T): { value: T } | undefined {
  const reader: Reader = { id: LUID(), _is_destroyed: false, invalidate() {} };
  const awaited: KeyBase[] = [];
  try {
    const value = run_for(reader, awaited, fn);
    if (!reader._has_dependency && !awaited.length) return { value };
  } catch {
    // Whoever follows the function then meets the failure again, and reports it.
  }
  reader._is_destroyed = true;
  return undefined;
}
