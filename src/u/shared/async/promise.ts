import { error as log_error, warn } from '@/logger';
import { partition } from '@/u/shared/arrays';
import { ensure_kestro_error, NotReadyError, UnexpectedError } from '@/u/shared/errors';
import { inspect } from '@/u/shared/inspect';
import { on_client, on_native_app } from '@/u/shared/run_environment';
import type { Handler } from './handler';
import { Block, Fiber, suspend_fiber_timeout } from './k_fiber';
import { ensure_ready, Key, KeyBase, LONGEST_TIMER, WaitFor } from './keys';

// biome-ignore lint/suspicious/noExplicitAny: anything can be thrown, and each catcher knows its own.
type Anything = any;

type ErrorFirst<T> = { call_back(error: Anything, value?: T): void }['call_back'];

/** What a pending promise waits for: another promise, or something to name in its text. */
type Awaited = string | KeyBase | PromiseClass<Anything>;

export type Inspection<T> =
  { state: 'pending' } | { state: 'fulfilled'; value: T } | { state: 'rejected'; reason: Anything };

/** Milliseconds that a rejection may wait for somebody to handle it. */
const UNHANDLED_AFTER = 100;

/**
 * The system's own promise. Its handlers run within the call that settles it, and at once when it
 * is settled already: what is there can be used without waiting for another turn.
 */
export class PromiseClass<T = unknown> {
  prefetching = false;
  private settled = false;
  /** Without an error a settled promise is fulfilled, even if it was rejected for no reason. */
  private error: Anything;
  private value: T | undefined;
  private handled = false;
  private waiting_on: Awaited | undefined;
  private success_handlers: Handler<T>[] = [];
  private failure_handlers: Handler<Anything>[] = [];
  private key: Key | undefined;

  /** Pending when it is told what it waits for; else settled by the value or the function. */
  constructor(
    value_or_fn?: T | PromiseClass<T> | (() => T | PromiseClass<T>),
    waiting_on?: Awaited | null,
  ) {
    if (waiting_on != null) {
      this.waiting_on = waiting_on;
      return;
    }
    try {
      this.resolve(typeof value_or_fn === 'function' ? (value_or_fn as () => T)() : value_or_fn);
    } catch (failure) {
      this.reject(failure);
    }
  }

  get_prefetching(): boolean {
    let promise: PromiseClass<Anything> = this;
    while (!promise.prefetching && promise.waiting_on instanceof PromiseClass) {
      promise = promise.waiting_on;
    }
    return promise.prefetching;
  }

  toString(): string {
    let promise: PromiseClass<Anything> = this;
    while (promise.waiting_on instanceof PromiseClass) promise = promise.waiting_on;
    return promise.settled
      ? `Promise(${inspect(promise.error ?? promise.value)})`
      : `Promise(waiting on ${promise.waiting_on})`;
  }

  reject(error?: Anything): void {
    if (this.settled) return;
    if (error instanceof NotReadyError) {
      warn('Promise rejected with a not-ready key: use a autorun.run_once!');
    }
    this.error = error;
    const handlers = this.failure_handlers;
    this.settle();
    for (const handler of handlers) handler(error);
    if (!handlers.length && on_client()) this.expect_handler();
  }

  /** Another promise of this class is followed; every other value, a foreign promise too, is kept. */
  resolve(value?: T | PromiseClass<T>): void {
    if (this.settled) return;
    if ((value as unknown) === this) {
      this.reject(new UnexpectedError('promise resolved with itself'));
    } else if (value instanceof PromiseClass) {
      this.waiting_on = value;
      value.on_success((result) => this.resolve(result));
      value.on_failure((error) => this.reject(error));
    } else {
      this.value = value;
      const handlers = this.success_handlers;
      this.settle();
      for (const handler of handlers) handler(value as T);
    }
  }

  private settle(): void {
    this.settled = true;
    this.waiting_on = undefined;
    this.success_handlers = [];
    this.failure_handlers = [];
  }

  private expect_handler(): void {
    setTimeout(() => {
      if (this.handled) return;
      if (!on_native_app()) throw this.error;
      log_error('Unhandled promise rejection', { err: ensure_kestro_error(this.error) });
    }, UNHANDLED_AFTER);
  }

  private on_success(handler: Handler<T>): void {
    if (!this.settled) this.success_handlers.push(handler);
    else if (this.error == null) handler(this.value as T);
  }

  private on_failure(handler: Handler<Anything>): void {
    if (!this.settled) this.failure_handlers.push(handler);
    else if (this.error != null) {
      this.handled = true;
      handler(this.error);
    }
  }

  /**
   * A failure handler that returns nothing recovers the chain; whatever else it returns becomes the
   * reason for which the new promise is rejected.
   */
  // biome-ignore lint/suspicious/noThenProperty: asynchronous functions await these promises.
  then<R = T>(
    on_ok?: ((value: T) => R | PromiseClass<R>) | null,
    on_fail?: ((error: Anything) => unknown) | null,
  ): PromiseClass<R> {
    check_handler(on_ok);
    check_handler(on_fail);
    const next = new PromiseClass<R>(undefined, this);
    this.on_success((value) => {
      let result: R | PromiseClass<R>;
      try {
        result = on_ok ? on_ok(value) : (value as unknown as R);
      } catch (failure) {
        next.reject(failure);
        return;
      }
      next.resolve(result);
    });
    this.on_failure((error) => {
      let reason: Anything;
      try {
        reason = on_fail ? on_fail(error) : error;
      } catch (failure) {
        reason = failure;
      }
      if (reason == null) next.resolve();
      else next.reject(reason);
    });
    return next;
  }

  callback(callback: ErrorFirst<T>): void {
    check_handler(callback);
    this.then(
      (value) => callback(null, value),
      (error) => {
        callback(error);
      },
    );
  }

  /** Ends a chain: what fails from here on reaches the global error handler. */
  done(handler?: ((value: T) => void) | null): void {
    check_handler(handler);
    this.then(handler).on_failure((error) => {
      setTimeout(() => {
        throw error;
      }, 1);
    });
  }

  /** Holds the current server fiber until the promise is settled. */
  block(): T {
    const block = Block(this.toString(), this.get_prefetching());
    this.callback((error, value) => (error == null ? block.success(value) : block.fail(error)));
    return block.wait() as T;
  }

  block_promise(timeout: number): this {
    if (Fiber) suspend_fiber_timeout(timeout, () => this.block());
    return this;
  }

  /** The value, for a computation that runs again when it is there. */
  sync(): T {
    ensure_ready(this.ready_key(), false);
    if (this.error != null) throw this.error;
    return this.value as T;
  }

  /** Turned when the promise settles, either way. Whoever asks for it handles the rejection. */
  ready_key(): Key {
    if (!this.key) {
      const key = new Key(null, () => this.toString());
      this.key = key;
      this.on_success(() => key.turn());
      this.on_failure(() => key.turn());
    }
    return this.key;
  }

  inspect(): Inspection<T> {
    if (!this.settled) return { state: 'pending' };
    if (this.error != null) return { state: 'rejected', reason: this.error };
    return { state: 'fulfilled', value: this.value as T };
  }

  make_cb(): ErrorFirst<T> {
    return (error, value) => (error == null ? this.resolve(value) : this.reject(error));
  }
}

function check_handler(handler: unknown): void {
  if (handler != null && typeof handler !== 'function') throw new UnexpectedError('not a function');
}

declare module './keys' {
  interface KeyBase {
    to_promise(): PromiseClass<void>;
  }
}

KeyBase.prototype.to_promise = function (this: KeyBase) {
  const promise = new PromiseClass<void>(undefined, this);
  WaitFor(this, () => promise.resolve());
  return promise;
};

/** Gives a promise of any kind back as it is, and makes one of everything else. */
function promise_of<T>(
  value_or_fn?: T | PromiseClass<T> | (() => T | PromiseClass<T>) | null,
  waiting_on?: string | KeyBase | null,
): PromiseClass<T> {
  const then = (value_or_fn as { then?: unknown } | null | undefined)?.then;
  if (typeof then === 'function') return value_or_fn as PromiseClass<T>;
  return new PromiseClass(value_or_fn as T, waiting_on);
}

export { promise_of as Promise };

/** The values of all the promises, in the order of the list. */
export function promise_array<T>(promises: readonly PromiseClass<T>[]): PromiseClass<T[]> {
  const [first, ...others] = promises;
  if (!first) return new PromiseClass<T[]>([]);
  if (!others.length) return first.then<T[]>((value) => [value]);
  const [left, right] = partition(promises);
  return promise_array(left).then<T[]>((values) =>
    promise_array(right).then((more) => values.concat(more)),
  );
}

export function timeout_promise(milliseconds: number): PromiseClass<void> {
  const promise = new PromiseClass<void>(undefined, `k_async.timeout_promise:${milliseconds}`);
  setTimeout(() => promise.resolve(), Math.min(milliseconds, LONGEST_TIMER));
  return promise;
}
