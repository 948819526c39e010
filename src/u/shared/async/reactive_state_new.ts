import type { KeyBase } from './keys';
import { make_run_for } from './run_for';

/** Joins a source to a subscriber that reads it, as a member of both their chains. */
export interface Link {
  readonly dep: Source;
  readonly sub: Subscriber;
  nextDep: Link | null;
  prevSub: Link | null;
  nextSub: Link | null;
}

export interface Source {
  subs: Link | null;
  subsTail: Link | null;
  /** Asked by a subscriber that checks its sources before it decides to run again. */
  updateIfNecessary(): void;
}

/** 1: check your sources; 2: the value of a computation changed; 3: a plain source changed. */
export type InvalidationLevel = 1 | 2 | 3;

export interface Subscriber {
  deps: Link | null;
  /** During a run the last link that it confirmed, afterwards the last link of the chain. */
  depsTail: Link | null;
  recomputing: boolean;
  _invalidate(level: InvalidationLevel, stack?: unknown): void;
  /** Takes over a computation that is made while this one runs. */
  add_sub?(child: { destroy(): void }): void;
  /** From now on nobody waits for the re-runs of this one. */
  stop_tracking?(): void;
  /** Hears at once of a key that it misses, also when its function takes no notice. */
  misses?(key: KeyBase): void;
}

/** Holds what runs make with another library of signals, which knows nothing of computations. */
export interface ForeignRoots {
  /** Ends what the computation's last run made, and runs the function. */
  run<T>(computation: object, fn: () => T): T;
  end(computation: object): void;
}

/**
 * In which computation every reactive operation runs. Whoever sets one of the first two fields
 * puts the old value back when it ends, by an exception too.
 */
export const ReactiveGlobalState: {
  CurrentAutoRun: Subscriber | null;
  /** While it is set, a read of a value that is still loading adds its key here and goes on. */
  CurrentNotReadyCatcher: KeyBase[] | null;
  /** The last request to the platform's servers got no answer. */
  server_connection_problems: boolean;
  /** Runs the function so that all re-runs it causes land in one flush of the effect queue. */
  batch: <T>(fn: () => T) => T;
  /** Only the editor has them. */
  foreign_roots: ForeignRoots | null;
} = {
  CurrentAutoRun: null,
  CurrentNotReadyCatcher: null,
  server_connection_problems: false,
  batch: (fn) => fn(),
  foreign_roots: null,
};

/** Runs the function as a part of the given computation, or of none. */
export const run_for = make_run_for<Subscriber>(ReactiveGlobalState);

/**
 * For callbacks: the computation that happens to cause one neither depends on what it reads nor
 * owns what it makes.
 */
export const run_outside = <T>(fn: () => T): T => run_for(null, null, fn);
