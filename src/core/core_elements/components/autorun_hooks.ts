import {
  createContext,
  createEffect,
  createSignal,
  getOwner,
  onCleanup,
  runWithOwner,
  untrack,
  useContext,
} from 'solid-js';
import { autorun, fixed_value, Watcher } from '@/u/shared/async/autorun';
import { UnexpectedError } from '@/u/shared/errors';
import { running_test } from '@/u/shared/run_environment';

/*
 * How components follow the app's data. Solid knows its own signals alone, and the reactive core its
 * own boxes: only these functions carry a value across. What they start ends with the component.
 */

type Getter<T> = () => T;
type Inputs = readonly Getter<unknown>[];
// biome-ignore lint/suspicious/noExplicitAny: each caller knows its own inputs.
type Values = any[];

/** In tests nothing runs by itself: whoever supplies this calls what waits in it. */
const AfterMountContext = createContext<{ after_mount: (() => void)[] }>();

/**
 * Runs the function once the component stands in the document, and again when an input has changed.
 * A function that it gives back ends its work.
 */
export function onAfterMount(fn: (...values: Values) => unknown, inputs: Inputs = []): void {
  const tests = running_test() ? useContext(AfterMountContext) : undefined;
  if (running_test() && !tests) throw new UnexpectedError('onAfterMount without AfterMountContext');
  createEffect(() => {
    const values = inputs.map((input) => input());
    let end: unknown;
    let is_cancelled = false;
    const run = () => {
      if (!is_cancelled) end = fn(...values);
    };
    onCleanup(() => {
      is_cancelled = true;
      if (typeof end === 'function') end();
    });
    if (!tests) return queueMicrotask(run);
    const owner = getOwner();
    tests.after_mount.push(() => runWithOwner(owner, run));
  });
}

export function createAutorun(fn: () => unknown): void {
  onAfterMount(() => {
    const started = autorun(fn);
    return () => started.destroy();
  });
}

interface WatcherOptions<T> {
  /** The value until there is one. */
  fallback?: T;
  /** Are handed to the function, which begins anew when one of them changes. */
  inputs?: Inputs;
}

export function createWatcher<T>(
  fn: (...values: Values) => T,
  options: WatcherOptions<T> & { fallback: T },
): Getter<T>;
export function createWatcher<T>(
  fn: (...values: Values) => T,
  options?: WatcherOptions<T>,
): Getter<T | undefined>;
export function createWatcher<T>(fn: (...values: Values) => T, options: WatcherOptions<T> = {}) {
  const [value, set_value] = createSignal(options.fallback);
  onAfterMount((...values) => {
    const watcher = Watcher(() => fn(...values));
    watcher.on_value((next) => void set_value(() => next));
    return () => watcher.destroy();
  }, options.inputs);
  return value;
}

interface FollowOptions<T> {
  /** Nothing is worked out before this holds. */
  may_begin?: Getter<boolean>;
  /** Is given a value that will never change, for others that would work out the same. */
  keep?: (value: T) => void;
}

/**
 * The function's value, worked out while the component is drawn, and followed from then on. When it
 * read nothing that can change, neither watcher nor signal is left of it. `otherwise` stands in while
 * there is no value.
 */
export function follow<T>(fn: () => T, otherwise: T, options: FollowOptions<T> = {}): Getter<T> {
  const { may_begin, keep } = options;
  if (!may_begin || untrack(may_begin)) return follow_now(fn, otherwise, keep);
  const [current, begin] = createSignal<Getter<T>>(() => otherwise);
  createEffect(() => {
    if (may_begin()) begin(() => follow_now(fn, otherwise, keep));
  });
  return () => current()();
}

function follow_now<T>(fn: () => T, otherwise: T, keep?: (value: T) => void): Getter<T> {
  const fixed = fixed_value(fn);
  if (fixed) {
    keep?.(fixed.value);
    return () => fixed.value;
  }
  const watcher = Watcher(fn);
  const [is_ready, first] = watcher.get_current(true);
  const [value, set_value] = createSignal(is_ready ? (first as T) : otherwise);
  watcher.on_change((next) => void set_value(() => next));
  onCleanup(() => watcher.destroy());
  return value;
}
