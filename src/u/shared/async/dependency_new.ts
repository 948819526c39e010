import { type Link, ReactiveGlobalState, type Source, type Subscriber } from './reactive_state_new';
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
        fn();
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
