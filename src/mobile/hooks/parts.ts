import { is_refusal } from '@/lang/evaluation/element_eval';
import { log } from '@/logger';
import { Dependency } from '@/u/shared/async/dependency';
import { ReactiveGlobalState } from '@/u/shared/async/reactive_state';
import { NotReadyError } from '@/u/shared/errors';

/** Never tells of a change. Who reads it counts as one that may change. */
const uncertain = Dependency();

/** A key that waits may turn while it is read: then it is read again, so many times at most. */
const ATTEMPTS = 10;

/**
 * One part of what a watcher computes. While it loads, or when it fails, the watcher goes on with
 * `otherwise`; it runs again once the part has loaded.
 */
export function read_part<T>(fn: () => T, otherwise: T | undefined): T | undefined {
  const awaited = ReactiveGlobalState.CurrentNotReadyCatcher ?? [];
  const before = awaited.length;
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    let value = otherwise;
    try {
      value = fn();
    } catch (failure) {
      if (is_refusal(failure)) throw failure;
      if (!(failure instanceof NotReadyError && failure.not_ready_key)) {
        log(failure);
        uncertain.register();
        return otherwise;
      }
      awaited.push(failure.not_ready_key as (typeof awaited)[number]);
    }
    if (awaited.length === before) return value;
    const keys = awaited.splice(before);
    if (keys.some((key) => !key.is_turned())) {
      for (const key of keys) key.turned_dependency().register();
      return otherwise;
    }
  }
  return otherwise;
}

/** Whether the computation that runs has read anything that can change. */
export const has_read = (): boolean => !!ReactiveGlobalState.CurrentAutoRun?.depsTail;
