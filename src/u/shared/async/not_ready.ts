import { NotReadyError } from '@/u/shared/errors';
import { running_test } from '@/u/shared/run_environment';
import { Fiber } from './k_fiber';
import type { KeyBase } from './keys';
import { ReactiveGlobalState } from './reactive_state';
import { SyncWait } from './wait_for';

/**
 * Whether the key is turned. When it isn't, the computation that runs now will run again as soon
 * as it is: the key is either left with the collector of that computation, and the answer is
 * false, or it is thrown.
 */
export function ensure_ready(key: KeyBase, may_collect = true): boolean {
  if (key.is_turned()) return true;
  if (Fiber && !running_test()) {
    SyncWait(key);
    return true;
  }
  throw_not_ready(key, may_collect);
  return false;
}

/** Whether the computation that runs now has read something that is still loading, as nothing. It will run again. */
export const misses_something = (): boolean => !!ReactiveGlobalState.CurrentNotReadyCatcher?.length;

let collecting = true;

export function throw_not_ready(key: KeyBase, may_collect = true): void {
  const { CurrentAutoRun, CurrentNotReadyCatcher: catcher } = ReactiveGlobalState;
  CurrentAutoRun?.misses?.(key);
  if (!(may_collect && collecting && catcher)) throw not_ready_signal(key);
  catcher.push(key);
}

/** Nobody asks for the signal's call stack, and to take one costs more than the whole wait. */
function not_ready_signal(key: KeyBase): NotReadyError {
  const limit = Error.stackTraceLimit;
  Error.stackTraceLimit = 0;
  const signal = new NotReadyError(key);
  Error.stackTraceLimit = limit;
  return signal;
}

/** For code that must stop at a value still loading, and not go on without it. */
export function run_without_catching_not_ready(fn: () => unknown): void {
  const outer = collecting;
  collecting = false;
  try {
    fn();
  } finally {
    collecting = outer;
  }
}
