import { Autorun, type AutorunOptions } from './autorun_class';
import { batch, open_queue, schedule } from './autorun_scheduler';
import type { WatcherFace } from './fixed_watchers';
import { autorun_top } from './outside';

export interface Conditional {
  do: () => unknown;
  /** The effect pauses, with everything that it made, while this is false. */
  while?: (() => unknown) | null;
  /** Called once, when the effect is destroyed. */
  finally?: (() => void) | null;
}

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
  return started(new Autorun(given.do, { cleanup: given.finally }));
}

function started<T>(made: Autorun<T>): Autorun<T> {
  batch(() => made.evaluate());
  return made;
}

function conditional_autorun(
  effect: () => unknown,
  condition: () => unknown,
  cleanup?: (() => void) | null,
): Autorun {
  return batch(() => {
    const body = new Autorun(effect, {
      cleanup: () => {
        try {
          cleanup?.();
        } finally {
          gate.destroy();
        }
      },
    });
    const gate = new Autorun(() => {
      if (condition()) body.unpause();
      else body.pause();
    });
    // Until the condition is known, it doesn't hold.
    body.pause();
    gate.evaluate();
    return body;
  });
}

/** Runs once, and keeps what it makes until the current computation runs again. */
export const autorun_once = (fn: () => unknown): Autorun =>
  started(new Autorun(fn, { run_once: true }));

/**
 * Computes a part of the current computation, which runs again only when this part's value changes,
 * not whenever something changes that it read.
 */
export function autorun_return<T>(fn: () => T): T {
  const watcher = new Autorun(fn, { watcher: true, autorun_return: true });
  const value = watcher.get();
  watcher.once_change(() => watcher.destroy());
  return value;
}

/** An effect that belongs to no other. */
export const autotop = (fn: () => unknown): Autorun => autorun_top(() => autorun(fn));

export type Watcher<T> = WatcherFace<T>;

const plain_watcher = { watcher: true };

/**
 * Keeps the function's value up to date for everyone who reads it. It first runs when it is read,
 * or else after the current task, and belongs to its maker, who destroys it.
 */
export function Watcher<T>(
  source: (() => T) | ({ fn: () => T } & Pick<AutorunOptions<T>, 'compare' | 'may_wait'>),
): Autorun<T> {
  const watcher =
    typeof source === 'function'
      ? new Autorun(source, plain_watcher)
      : new Autorun(source.fn, { ...source, watcher: true });
  open_queue();
  schedule(watcher);
  return watcher;
}
