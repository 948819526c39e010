import type { AuthorValue } from '@/lang/contracts/values';
import { error, log } from '@/logger';
import { type Autorun, autorun } from '@/u/shared/async/autorun';
import { LONGEST_TIMER } from '@/u/shared/async/keys';
import { ensure_kestro_error } from '@/u/shared/errors';
import { get_or_make } from '@/u/shared/get_or_make';
import type { ElementInstance } from '.';
import { leave_namespaces } from './namespaces';

/** Everything that an instance started ends with it. */

type TimerId = ReturnType<typeof setTimeout>;
/** By the id that was given out: the timer that runs now. A long wait takes several. */
export type ActiveTimers = Map<TimerId, TimerId>;

export function start_autorun(
  instance: ElementInstance,
  fn: () => unknown,
  final?: (() => void) | null,
): Autorun {
  const end = () => made?.destroy();
  let made: Autorun | undefined;
  made = autorun(
    () => instance._run_if_not_destroying(fn),
    () => {
      forget(instance, end);
      final?.();
    },
  );
  if (made.alive()) instance.on_destroy(end);
  return made;
}

function forget(instance: ElementInstance, fn: () => void): void {
  // While they run, the functions keep their places.
  if (instance.destroy_started()) return;
  const at = instance._destroy_fns?.lastIndexOf(fn) ?? -1;
  if (at >= 0) instance._destroy_fns?.splice(at, 1);
}

export function start_grouped_autorun(
  instance: ElementInstance,
  group: string,
  fn: () => unknown,
): Autorun {
  const made = instance.autorun(fn);
  instance._grouped_autoruns ??= new Map();
  get_or_make(instance._grouped_autoruns, group, () => []).push(made);
  return made;
}

export function destroy_grouped_autoruns(instance: ElementInstance, group: string): void {
  const autoruns = instance._grouped_autoruns?.get(group) ?? [];
  instance._grouped_autoruns?.delete(group);
  for (const made of autoruns) made.destroy();
}

export function start_timeout(instance: ElementInstance, fn: () => void, wait: number): TimerId {
  const active = timers_of(instance);
  return run_after(active, wait, (id) => {
    active.delete(id);
    fn();
  });
}

export function start_interval(instance: ElementInstance, fn: () => void, period: number): TimerId {
  const active = timers_of(instance);
  if (period > LONGEST_TIMER) {
    return run_after(active, period, function fire(id) {
      run_after(active, period, fire, id);
      fn();
    });
  }
  const id = setInterval(fn, period);
  active.set(id, id);
  return id;
}

const timers_of = (instance: ElementInstance): ActiveTimers => {
  instance.activeTimeouts ??= new Map();
  return instance.activeTimeouts;
};

/** A platform's timer that is set for longer than it can count fires at once. */
function run_after(
  active: ActiveTimers,
  wait: number,
  fire: (id: TimerId) => void,
  given_id?: TimerId,
): TimerId {
  const step = Math.min(wait, LONGEST_TIMER);
  const timer = setTimeout(() => {
    if (wait > step) run_after(active, wait - step, fire, id);
    else fire(id);
  }, step);
  const id = given_id ?? timer;
  active.set(id, timer);
  return id;
}

export function stop_timer(instance: ElementInstance, id: TimerId | null | undefined): void {
  if (id == null) return;
  const timer = instance.activeTimeouts?.get(id) ?? id;
  instance.activeTimeouts?.delete(id);
  // One call ends timeouts and intervals alike.
  clearTimeout(timer);
}

/** An event that can't be registered leaves those after it their chance. */
export function register_workflows(instance: ElementInstance, events: Iterable<AuthorValue>): void {
  for (const event of events) {
    try {
      const unregister = event.register?.(instance);
      if (typeof unregister === 'function') instance.on_destroy(unregister);
    } catch (failure) {
      log(failure);
    }
  }
}

/** Children first, so that what they still ask of their parent is there. */
export function destroy(instance: ElementInstance): void {
  if (instance._destroy_started) return;
  instance._destroy_started = true;
  for (const timer of instance.activeTimeouts?.values() ?? []) clearTimeout(timer);
  instance.activeTimeouts = undefined;
  for (const child of instance.current_children) child.destroy();

  // More may be added while they run.
  for (const fn of instance._destroy_fns ?? []) run(instance, fn);
  instance._destroy_fns = undefined;
  instance._is_destroyed = true;
  instance.reactAnimatedRef = undefined;
  instance._msg_handlers = undefined;
  instance._watchers = undefined;
  instance._is_visible_cbs = undefined;
  instance.children = undefined;
  leave_namespaces(instance);
}

function run(instance: ElementInstance, fn: () => void): void {
  try {
    fn();
  } catch (failure) {
    const details = { error: ensure_kestro_error(failure), element_id: instance.element_id() };
    error('Error running destroy function', details);
  }
}
