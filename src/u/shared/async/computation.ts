import { error, info } from '@/logger';
import { is_production } from '@/shared/environment_utilities';
import { batch, type Effect, schedule } from './autorun_scheduler';
import {
  forget_sources,
  type InvalidationLevel,
  type Link,
  type Source,
  type Subscriber,
  updateSources,
} from './dependency_new';
import { tell } from './telling';

/**
 * A node that both reads and is read. This class decides when it runs; a subclass says how.
 *
 * - Clean: neither `_check` nor `_dirty`. Its last run still holds.
 * - `_check`: something upstream changed. It runs only if one of its sources comes out different.
 * - `_dirty`: a source did change, or it never ran.
 *
 * What is marked stands on the effect queue, and everything that reads it is marked too. So a mark
 * is passed on only by a node that was clean, and one change costs one walk.
 */
export abstract class Computation implements Source, Subscriber, Effect {
  static _logged_autorun_cyclic = false;

  deps: Link | null = null;
  depsTail: Link | null = null;
  subs: Link | null = null;
  subsTail: Link | null = null;

  _dirty = true;
  _check = false;
  /** Its function runs: marks that reach it now are dropped when the run ends. */
  recomputing = false;
  _updatingIfNecessary = false;
  _is_destroyed = false;
  _is_paused = false;
  _is_ancestor_paused = false;

  /** Runs a single time, whatever changes. */
  readonly run_once: boolean;
  run_immediately = false;
  dont_track_scheduling = false;
  _queue_number = 0;
  /** Made by its current run: destroyed before the next one. */
  private _subs: Computation[] | undefined = undefined;

  constructor(run_once: boolean) {
    this.run_once = run_once;
  }

  /** Runs when dirty, unless it is paused. Never throws. */
  abstract evaluate(): void;

  alive(): boolean {
    return !this._is_destroyed;
  }

  set_run_immediately(value: boolean): void {
    this.run_immediately = value;
  }

  stop_tracking(): void {
    this.dont_track_scheduling = true;
  }

  _invalidate(level: InvalidationLevel): void {
    if (!this.mark(level)) return;
    schedule(this);
    mark_readers(this.subs);
  }

  /** Whether it was clean: then it has to be scheduled, and its readers marked. */
  mark(level: InvalidationLevel): boolean {
    if (this._is_destroyed || this.run_once) return false;
    const was_clean = !this._check && !this._dirty;
    if (level !== 1) {
      this._dirty = true;
      this._check = false;
    } else if (!this._dirty) this._check = true;

    if (this.recomputing && level !== 2 && !is_production()) {
      info(
        'Implicitly invalidated an Autorun, probably because a Box/Switch was mutated while running.',
      );
    }
    return was_clean && !this.recomputing;
  }

  invalidate(): void {
    if (!this._is_destroyed) batch(() => this._invalidate(2));
  }

  invalidate_observers(level: InvalidationLevel): void {
    if (this._is_destroyed) return;
    for (let link = this.subs; link; link = link.nextSub) tell(link.sub, level);
  }

  updateIfNecessary(): void {
    if (!this._check && !this._dirty) return;
    if (this._updatingIfNecessary) {
      if (!Computation._logged_autorun_cyclic) {
        Computation._logged_autorun_cyclic = true;
        error('Tried to update an autorun while it was already updating, cyclic');
      }
      return;
    }
    this._updatingIfNecessary = true;
    try {
      if (this._check) check_sources(this);
      if (this._dirty) this.evaluate();
    } finally {
      this._updatingIfNecessary = false;
    }
  }

  add_sub(child: Computation): void {
    this._subs ??= [];
    this._subs.push(child);
  }

  destroy_subs(): void {
    const children = this._subs;
    if (!children) return;
    this._subs = undefined;
    for (const child of children) child.destroy();
  }

  /** It is still marked and scheduled while paused, and runs when released. */
  pause(): void {
    this._is_paused = true;
    this.pause_subs();
  }

  private pause_subs(): void {
    for (const child of this._subs ?? []) {
      const was_paused = child._is_paused || child._is_ancestor_paused;
      child._is_ancestor_paused = true;
      if (!was_paused) child.pause_subs();
    }
  }

  unpause(): void {
    this._is_paused = false;
    batch(() => this.run_or_unpause_subs());
  }

  run_or_unpause_subs(): void {
    if (this._is_paused || this._is_ancestor_paused) return;
    if (this._dirty) {
      this.updateIfNecessary();
      return;
    }
    for (const child of this._subs ?? []) {
      child._is_ancestor_paused = false;
      child.run_or_unpause_subs();
    }
  }

  destroy(): void {
    this._is_destroyed = true;
    forget_sources(this);
    this.destroy_subs();
    this._check = false;
    this._dirty = false;
  }

  protected end_reading(): void {
    if (this._is_destroyed) {
      // By its own function, which may have read and made more since.
      forget_sources(this);
      this.destroy_subs();
    } else if (!this.run_once) updateSources(this);
  }
}

// Both walks below keep their way back in a list instead of on the stack: a chain of readers may
// be longer than the stack is deep. Walks nest, so each uses the part of the list above its start.

const branches: Link[] = [];

/** Marks everything downstream, each node before its readers, so that sources are queued first. */
function mark_readers(first: Link | null): void {
  const start = branches.length;
  let link = first;
  while (link) {
    let next = link.nextSub;
    const reader = link.sub;
    if (!(reader instanceof Computation)) tell(reader, 1);
    else if (reader.mark(1)) {
      schedule(reader);
      if (reader.subs) {
        if (next) branches.push(next);
        next = reader.subs;
      }
    }
    if (!next && branches.length > start) next = branches.pop() as Link;
    link = next;
  }
}

/** From each computation that is being checked the link to the source that is looked at. */
const path: Link[] = [];

/**
 * Brings the sources up to date in the order in which they were read, until one of them turns out
 * to have changed: it has then made its reader dirty, which ends the check.
 */
function check_sources(root: Computation): void {
  const start = path.length;
  let reader = root;
  let link = root.deps;
  try {
    while (true) {
      while (link && reader._check) {
        const source = link.dep;
        if (source instanceof Computation && source._check && !source._updatingIfNecessary) {
          source._updatingIfNecessary = true;
          path.push(link);
          reader = source;
          link = source.deps;
        } else {
          refresh(source, reader);
          link = link.nextDep;
        }
      }
      reader._check = false;
      if (path.length === start) return;

      reader.evaluate();
      reader._updatingIfNecessary = false;
      const back = path.pop() as Link;
      reader = back.sub as Computation;
      link = back.nextDep;
    }
  } finally {
    while (path.length > start) {
      (path.pop()?.dep as Computation)._updatingIfNecessary = false;
    }
  }
}

/** A source that can't be brought up to date is left to the reader, whose run meets the failure. */
function refresh(source: Source, reader: Computation): void {
  try {
    source.updateIfNecessary();
  } catch {
    reader.mark(2);
  }
}
