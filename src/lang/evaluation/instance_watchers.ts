import type { AuthorValue } from '@/lang/contracts/values';
import type { State } from '@/lang/elements/State';
import { closes_ring, FakeWatcher, Watcher } from '@/u/shared/async/autorun';
import { misses_something } from '@/u/shared/async/k_async';
import { NotReadyError, OwnerError } from '@/u/shared/errors';
import type { Instance } from './instance';
import { evaluate_state_condition } from './node_eval';

/**
 * The instance's watcher under the key, made when it is first asked for. Nothing, when its own
 * evaluation asks for it, in whatever way. A destroyed instance has no values.
 */
export function find_watcher(
  instance: Instance,
  key: string,
  make: () => Watcher<AuthorValue>,
): Watcher<AuthorValue> | undefined {
  if (instance.is_destroyed()) return FakeWatcher(null);
  // Without a prototype: their keys differ from element to element, which makes ordinary ones slow.
  instance._watchers ??= Object.create(null) as NonNullable<Instance['_watchers']>;
  instance._created_watchers ??= Object.create(null) as NonNullable<Instance['_created_watchers']>;
  const { _watchers, _created_watchers } = instance;
  const known = _watchers[key];
  if (known) return known.recomputing || closes_ring(known) ? undefined : known;
  if (_created_watchers[key]) return undefined;
  _created_watchers[key] = true;
  try {
    const made = make();
    _watchers[key] = made;
    return closes_ring(made) ? undefined : made;
  } finally {
    if (!_watchers[key]) delete _created_watchers[key];
  }
}

/** Dies with the instance. */
export function owned_watcher<T>(instance: Instance, source: Parameters<typeof Watcher<T>>[0]) {
  const watcher = Watcher(source);
  instance.on_destroy(() => watcher.destroy());
  return watcher;
}

/**
 * An evaluation in the instance's context at a moment of its own, so that "now" is when it runs. While
 * it waits for data the moment stays: a search that compares with it would else be a new one at each
 * try, and never come.
 */
export function at_its_moment<T>(instance: Instance, evaluate: () => T): () => T {
  let moment: Date | undefined;
  return () => {
    const context = instance.prop_eval_context();
    const around = context._current_date_time;
    context._current_date_time = moment;
    let waits = false;
    try {
      const value = evaluate();
      waits = misses_something();
      return value;
    } catch (error) {
      waits = error instanceof NotReadyError;
      throw error;
    } finally {
      moment = waits ? context._current_date_time : undefined;
      context._current_date_time = around;
    }
  };
}

/** Off while the condition is loading: whoever asks is evaluated again when it is known. */
export function is_state_on(instance: Instance, state: State): AuthorValue {
  const watcher = find_watcher(instance, state.condition_key(), () =>
    owned_watcher(
      instance,
      at_its_moment(instance, () => evaluate_state_condition(state, instance.prop_eval_context())),
    ),
  );
  if (!watcher) {
    const name = instance.element.get_name(true);
    throw new OwnerError(`Recursion when evaluating a condition on element "${name}"`);
  }
  const [is_ready, value] = watcher.get_current();
  return is_ready ? value : false;
}
