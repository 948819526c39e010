import { error as log_error, warn } from '@/logger';
import { partition } from '@/u/shared/arrays';
import { ensure_kestro_error, NotReadyError, UnexpectedError } from '@/u/shared/errors';
import { inspect } from '@/u/shared/inspect';
import { on_client, on_native_app } from '@/u/shared/run_environment';
import { Block, Fiber, suspend_fiber_timeout } from './k_fiber';
import { Key, KeyBase, LONGEST_TIMER } from './keys';
import { ensure_ready } from './not_ready';
import { run_outside } from './reactive_state';
import { WaitFor } from './wait_for';

// biome-ignore lint/suspicious/noExplicitAny: anything can be thrown, and each catcher knows its own.
type Anything = any;

type ErrorFirst<T> = { call_back(error: Anything, value?: T): void }['call_back'];

/** Told how a promise settled: with a failure, or with a value. */
type Follower = (failed: boolean, outcome: Anything) => readonly Step[];

/** What a pending promise waits for: another promise, or something to name in its text. */
type Awaited = string | KeyBase | PromiseClass<Anything>;

export type Inspection<T> =
  { state: 'pending' } | { state: 'fulfilled'; value: T } | { state: 'rejected'; reason: Anything };

/** Something to do because a promise has settled, and what is to be done next because of that. */
type Step = () => readonly Step[];
const NOTHING: readonly Step[] = [];

/**
 * Each step is followed by its own consequences, as if it had called them. They come from a list,
 * since a chain of promises may be longer than the stack is deep.
 */
function run(steps: readonly Step[]): void {
  if (!steps.length) return;
  run_outside(() => {
    const left = [...steps].reverse();
    for (let step = left.pop(); step; step = left.pop()) {
      const next = step();
      for (let at = next.length; at--; ) left.push(next[at] as Step);
    }
  });
}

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
  private followers: Follower[] = [];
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

  /** This promise and those that it waits for. Two that wait for each other are named once. */
  private awaited(): PromiseClass<Anything>[] {
    const promises = new Set<PromiseClass<Anything>>([this]);
    for (const { waiting_on } of promises) {
      if (waiting_on instanceof PromiseClass) promises.add(waiting_on);
    }
    return [...promises];
  }

  get_prefetching(): boolean {
    return this.awaited().some((promise) => promise.prefetching);
  }

  toString(): string {
    const last = this.awaited().at(-1) as PromiseClass<Anything>;
    if (last.settled) return `Promise(${inspect(last.error ?? last.value)})`;
    const is_ring = last.waiting_on instanceof PromiseClass;
    return `Promise(waiting on ${is_ring ? 'itself' : last.waiting_on})`;
  }

  reject(error?: Anything): void {
    run(this.fail(error));
  }

  /** Another promise of this class is followed; every other value, a foreign promise too, is kept. */
  resolve(value?: T | PromiseClass<T>): void {
    run(this.take(value));
  }

  // These two settle the promise and leave it to the caller to tell its followers.

  private fail(error: Anything): readonly Step[] {
    if (this.settled) return NOTHING;
    if (error instanceof NotReadyError) {
      warn('Promise rejected with a not-ready key: use a autorun.run_once!');
    }
    this.error = error;
    if (!this.followers.length && on_client()) this.expect_handler();
    return this.settle(true, error);
  }

  private take(value: T | PromiseClass<T> | undefined): readonly Step[] {
    if (this.settled) return NOTHING;
    if ((value as unknown) === this) {
      return this.fail(new UnexpectedError('promise resolved with itself'));
    }
    if (value instanceof PromiseClass) {
      this.waiting_on = value;
      return value.follow((failed, outcome) => (failed ? this.fail(outcome) : this.take(outcome)));
    }
    this.value = value;
    return this.settle(false, value);
  }

  private settle(failed: boolean, outcome: Anything): readonly Step[] {
    const steps = this.followers.map((follower) => () => follower(failed, outcome));
    this.settled = true;
    this.waiting_on = undefined;
    this.followers = [];
    return steps;
  }

  private expect_handler(): void {
    setTimeout(() => {
      if (this.handled) return;
      if (!on_native_app()) throw this.error;
      log_error('Unhandled promise rejection', { err: ensure_kestro_error(this.error) });
    }, UNHANDLED_AFTER);
  }

  /** Whoever comes late is told at once, as a part of what runs now. */
  private follow(follower: Follower): readonly Step[] {
    if (!this.settled) {
      this.followers.push(follower);
      return NOTHING;
    }
    this.handled = true;
    const failed = this.error != null;
    return follower(failed, failed ? this.error : this.value);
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
    const pass_on: Follower = (failed, outcome) => {
      let reason = outcome;
      try {
        if (!failed) return next.take(on_ok ? on_ok(outcome) : outcome);
        if (on_fail) reason = on_fail(outcome);
      } catch (failure) {
        if (!failed) return next.fail(failure);
        reason = failure;
      }
      return reason == null ? next.take(undefined) : next.fail(reason);
    };
    run(this.follow(pass_on));
    return next;
  }

  callback(callback: ErrorFirst<T>): void {
    check_handler(callback);
    const call: Follower = (failed, outcome) => {
      try {
        if (failed) callback(outcome);
        else callback(null, outcome);
      } catch (failure) {
        new PromiseClass(undefined, 'a callback').reject(failure);
      }
      return NOTHING;
    };
    run(this.follow(call));
  }

  /** Ends a chain: what fails from here on reaches the global error handler. */
  done(handler?: ((value: T) => void) | null): void {
    check_handler(handler);
    this.then(handler).follow((failed, error) => {
      if (failed) {
        setTimeout(() => {
          throw error;
        }, 1);
      }
      return NOTHING;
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
      this.follow(() => {
        key.turn();
        return NOTHING;
      });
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
  wait(milliseconds, () => promise.resolve());
  return promise;
}

/** A longer wait takes several timers. */
function wait(milliseconds: number, done: () => void): void {
  const step = Math.min(milliseconds, LONGEST_TIMER);
  setTimeout(() => (milliseconds > step ? wait(milliseconds - step, done) : done()), step);
}
