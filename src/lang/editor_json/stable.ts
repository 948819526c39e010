import { no_outstanding_run_once, scheduled_key } from '@/u/shared/async/autorun';
import { ensure_ready, type KeyList, MakeKeyList, WaitFor } from '@/u/shared/async/k_async';
import { ReactiveGlobalState } from '@/u/shared/async/reactive_state';

/** Turned while no edit is half done: here, and not yet in the definition or its index. */
export const open_modifications_key = MakeKeyList();

/** Turned while the server has answered every edit. */
export const unsaved_writes = MakeKeyList();

let stable_list: KeyList | undefined;

/** Turned while no edit is half done and nothing waits to be worked out from one. */
export function get_stable_list(): KeyList {
  stable_list ??= MakeKeyList([open_modifications_key, scheduled_key, no_outstanding_run_once]);
  return stable_list;
}

export function wait_for_stable(callback: () => void): void {
  if (get_stable_list().is_turned()) callback();
  // Others that waited for the same may have begun an edit by then.
  else WaitFor(get_stable_list(), () => void setTimeout(() => wait_for_stable(callback)));
}

/** For computations: runs them again when the tree is stable. Nobody waits for these re-runs. */
export function ensure_stable(): void {
  ReactiveGlobalState.CurrentAutoRun?.stop_tracking?.();
  ensure_ready(get_stable_list(), false);
}
