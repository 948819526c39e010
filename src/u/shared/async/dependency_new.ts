/*
 * The graph of sources and their readers.
 *
 * One link joins one source to one reader, as a member of two chains: the reader's `deps`, in the
 * order of its reads, and the source's `subs`, in the order in which the links were made.
 *
 * - While a reader runs, `depsTail` is the last link that the run has confirmed. What follows it is
 *   left from the run before: the next read either finds its link there or puts a new one in front.
 *   A run that reads the same sources in the same order thus changes nothing and makes nothing.
 * - `updateSources` ends a run: it unlinks what follows `depsTail`, the sources no longer read.
 * - A source read again right away has one link, read again later in the run a second one.
 * - An unlinked link keeps its own fields, so a walk that stands on it finds its way on.
 * - A change only marks and queues readers. None of them runs inside the walk that tells them.
 */

import {
  type InvalidationLevel,
  type Link,
  ReactiveGlobalState,
  run_outside,
  type Source,
  type Subscriber,
} from './reactive_state_new';
import { tell } from './telling';

export type { InvalidationLevel, Link, Source, Subscriber } from './reactive_state_new';

/** Records that the subscriber reads the source. Outside every computation it leaves no trace. */
export function register_dependency(
  dep: Source,
  sub: Subscriber | null = ReactiveGlobalState.CurrentAutoRun,
): void {
  if (!sub) return;
  const tail = sub.depsTail;
  if (tail?.dep === dep) return;

  let old: Link | null = null;
  if (sub.recomputing) {
    old = tail ? tail.nextDep : sub.deps;
    if (old?.dep === dep) {
      sub.depsTail = old;
      return;
    }
  }

  // The rest of the last run's chain hangs behind the new link, where later reads find it.
  const last = dep.subsTail;
  const link: Link = { dep, sub, nextDep: old, prevSub: last, nextSub: null };
  if (tail) tail.nextDep = link;
  else sub.deps = link;
  sub.depsTail = link;
  if (last) last.nextSub = link;
  else dep.subs = link;
  dep.subsTail = link;
}

/**
 * Takes the link out of its source's chain and gives the subscriber's next one. The link keeps its
 * own fields, so a walk that stands on it goes on.
 */
export function unlinkSub(link: Link | null): Link | null {
  if (!link) return null;
  const { dep, prevSub, nextSub } = link;
  if (nextSub) nextSub.prevSub = prevSub;
  else dep.subsTail = prevSub;
  if (prevSub) prevSub.nextSub = nextSub;
  else dep.subs = nextSub;
  return link.nextDep;
}

/** Ends a run of the subscriber: unlinks the sources that it didn't read again. */
export function updateSources(sub: Subscriber | null = ReactiveGlobalState.CurrentAutoRun): void {
  if (!sub) return;
  const tail = sub.depsTail;
  let unread = tail ? tail.nextDep : sub.deps;
  if (tail) tail.nextDep = null;
  else sub.deps = null;
  while (unread) unread = unlinkSub(unread);
}

/** The subscriber hears of nothing any more that it has read. */
export function forget_sources(sub: Subscriber): void {
  sub.depsTail = null;
  updateSources(sub);
}

/** Tells whoever has read the source. None of them runs before the walk is over. */
export function tell_readers(source: Source, level: InvalidationLevel): void {
  if (!source.subs) return;
  ReactiveGlobalState.batch(() => {
    for (let link = source.subs; link; link = link.nextSub) tell(link.sub, level);
  });
}

/** Whether somebody wants to know of changes. Who can't tell whether he is needed counts as needed. */
export function has_needed_reader({ subs }: Source): boolean {
  for (let link = subs; link; link = link.nextSub) {
    const reader: Subscriber & { needed?: unknown } = link.sub;
    if (typeof reader.needed !== 'function' || reader.needed()) return true;
  }
  return false;
}

/** Orders walks and one-time subscribers: a walk passes by those that were made after it began. */
let moment = 0;
let walk_began = 0;

/** A plain source: it knows who read it, and nothing else. */
export class DependencyClass implements Source {
  subs: Link | null = null;
  subsTail: Link | null = null;

  /** For debugging: who reads this, in the order in which they are told. */
  get _observers(): Subscriber[] {
    const observers: Subscriber[] = [];
    for (let link = this.subs; link; link = link.nextSub) observers.push(link.sub);
    return observers;
  }

  register(): void {
    register_dependency(this);
  }

  updateIfNecessary(): void {}

  needed(): boolean {
    return this.subs !== null;
  }

  /** Runs the function once, within the next `invalidate`. */
  once_invalidate(fn: () => void): void {
    const made = ++moment;
    const once: Subscriber = {
      deps: null,
      depsTail: null,
      recomputing: false,
      _invalidate() {
        if (made > walk_began) return;
        unlinkSub(once.deps);
        run_outside(fn);
      },
    };
    register_dependency(this, once);
  }

  /** Tells every reader to run again. They do so later, from the effect queue. */
  invalidate(): void {
    if (!this.subs) return;
    ReactiveGlobalState.batch(() => {
      const outer = walk_began;
      walk_began = ++moment;
      for (let link = this.subs; link; link = link.nextSub) tell(link.sub, 3);
      walk_began = outer;
    });
  }
}

export const Dependency = () => new DependencyClass();
