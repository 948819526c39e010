import { error, log } from '@/logger';
import { ensure_kestro_error, NotReadyError, UnexpectedError } from '@/u/shared/errors';
import { LUID } from '@/u/shared/ids';
import * as k_object from '@/u/shared/k_object';
import { on_server } from '@/u/shared/run_environment';
import type { Conditional } from '../autoruns';
import { Dependency } from '../dependency_legacy';
import type { KeyBase } from '../keys';
import { autorun_top } from '../outside';
import { ReactiveGlobalState, type Reader, run_for } from '../reactive_state_legacy';
import { schedule } from './scheduler';

/** How often in a row an effect that runs at once may cause its own next run. */
const MOST_IN_A_ROW = 20;

let watched: Reader | null = null;

/** For debugging: tells when what the running effect has read changes. */
export function autorun_watch(): void {
  watched = ReactiveGlobalState.CurrentAutoRun;
}

/** An effect, which runs again when something that it read has changed. Watchers are another class. */
export class Autorun implements Reader {
  readonly id = LUID();
  fn: () => unknown;
  cleanup: (() => void) | null | undefined;
  readonly run_once: boolean;
  run_immediately = false;
  dont_track_scheduling = false;
  _is_destroyed = false;
  _is_paused = false;
  _is_ancestor_paused = false;
  /** Something has changed while it was paused. */
  _run_on_unpause = false;
  private _subs: Autorun[] = [];
  private _is_running = false;
  private _do_another_run = false;
  private _recursive_runs = 0;

  /** Doesn't run yet. */
  constructor(fn: () => unknown, cleanup?: (() => void) | null, run_once = false) {
    this.fn = fn;
    this.cleanup = cleanup;
    this.run_once = run_once;
    ReactiveGlobalState.CurrentAutoRun?.add_sub?.(this);
  }

  alive(): boolean {
    return !this._is_destroyed;
  }
  set_run_immediately(value: boolean): void {
    this.run_immediately = value;
  }
  stop_tracking(): void {
    this.dont_track_scheduling = true;
  }
  misses(key: KeyBase): void {
    register(key, this);
  }

  invalidate(): void {
    if (this._is_destroyed || this.run_once) return;
    if (watched === this) error('Watched autorun just got invalidated');
    if (this.is_held()) this._run_on_unpause = true;
    else if (!this.run_immediately && !on_server()) schedule(this);
    else if (!this._is_running) this.run_me();
    else if (this._recursive_runs <= MOST_IN_A_ROW) this._do_another_run = true;
    else throw new UnexpectedError('recursive autorun run immediately loop');
  }
  private is_held(): boolean {
    return this._is_paused || this._is_ancestor_paused;
  }

  run_me(): this {
    if (this._is_destroyed) return this;
    if (this.is_held()) {
      this._run_on_unpause = true;
      return this;
    }
    this._recursive_runs = 0;
    do {
      this._do_another_run = false;
      this.run();
      this._recursive_runs++;
    } while (this._do_another_run && !this._is_destroyed);
    this._recursive_runs = 0;
    return this;
  }
  private run(): void {
    this.destroy_subs();
    this._is_running = true;
    try {
      run_for(this, null, this.fn);
    } catch (failure) {
      if (!(failure instanceof NotReadyError)) log(ensure_kestro_error(failure));
    } finally {
      this._is_running = false;
    }
  }

  add_sub(child: { destroy(): void }): void {
    this._subs.push(child as Autorun);
  }
  destroy_subs(): void {
    const children = this._subs;
    this._subs = [];
    for (const child of children) child.destroy();
  }
  destroy(): void {
    this._is_destroyed = true;
    this.destroy_subs();
    this.fn = () => console.warn('Destroyed autorun called no-op function');
    const { cleanup } = this;
    this.cleanup = undefined;
    try {
      cleanup?.();
    } catch (failure) {
      error('Error while cleaning up autorun', { error: ensure_kestro_error(failure) });
    }
  }

  pause(): void {
    this._is_paused = true;
    this.pause_subs();
  }
  private pause_subs(): void {
    for (const child of this._subs) {
      const was_held = child.is_held();
      child._is_ancestor_paused = true;
      if (!was_held) child.pause_subs();
    }
  }
  unpause(): void {
    this._is_paused = false;
    this.release();
  }
  private release(): void {
    if (this.is_held()) return;
    if (this._run_on_unpause) {
      this._run_on_unpause = false;
      this.invalidate();
      return;
    }
    for (const child of this._subs) {
      child._is_ancestor_paused = false;
      child.release();
    }
  }
}

/** The reader hears when the key turns. */
export const register = (key: KeyBase, reader: Reader): void =>
  (key.turned_dependency() as unknown as { register(reader: Reader): void }).register(reader);

/**
 * Runs the function now, and again whenever something that it read has changed, until the
 * computation that is current now runs again, or until it is destroyed.
 */
export function autorun(
  effect: (() => unknown) | Conditional,
  cleanup?: (() => void) | null,
): Autorun {
  const given = typeof effect === 'function' ? { do: effect, finally: cleanup } : effect;
  if (given.while) return conditional_autorun(given.do, given.while, given.finally);
  return new Autorun(given.do, given.finally).run_me();
}

function conditional_autorun(
  effect: () => unknown,
  condition: () => unknown,
  cleanup?: (() => void) | null,
): Autorun {
  let has_run = false;
  const body = new Autorun(effect, () => {
    try {
      cleanup?.();
    } finally {
      gate.destroy();
    }
  });
  // Until the condition is known, it doesn't hold.
  body.pause();
  const gate = new Autorun(() => {
    if (!condition()) {
      body.pause();
      return;
    }
    body.unpause();
    if (!has_run) body.run_me();
    has_run = true;
  });
  gate.run_me();
  return body;
}

/** Runs once, and keeps what it makes until the current computation runs again. */
export const autorun_once = (fn: () => unknown): Autorun => new Autorun(fn, null, true).run_me();

/** An effect that belongs to no other. */
export const autotop = (fn: () => unknown): Autorun => autorun_top(() => autorun(fn));

/**
 * Computes a part of the current computation, which runs again only when this part's value changes,
 * not whenever something changes that it read.
 */
export function autorun_return<T>(fn: () => T): T {
  const changed = Dependency();
  let value: T | undefined;
  let failure: unknown;
  autorun(() => {
    try {
      const next = fn();
      const is_same = failure === undefined && k_object.compare(next, value);
      value = next;
      failure = undefined;
      if (!is_same) changed.invalidate();
    } catch (thrown) {
      failure = thrown;
      changed.invalidate();
    }
  });
  changed.register();
  if (failure !== undefined) throw failure;
  return value as T;
}

/** Only records what is read, and can tell whether any of it has changed since. */
class MockAutoRun implements Reader {
  readonly id = LUID();
  _is_destroyed = false;
  wr = false;

  add_sub(): void {}
  stop_tracking(): void {}
  misses(key: KeyBase): void {
    register(key, this);
  }
  invalidate(): void {
    this.wr = true;
  }
  will_run(): boolean {
    return this.wr;
  }
  destroy(): void {}
}

export function mock_auto_run(fn: () => unknown): MockAutoRun {
  const mock = new MockAutoRun();
  run_for(mock, null, fn);
  return mock;
}
