/*
 * Puts the legacy core behind one set of exports and builds run_once and the page waits from the
 * shared factories. run_once passes its work to a legacy watcher, while both the function and the
 * callback are carried back into the evaluation that was current when they were handed over.
 */
import { create_with_original_eval_node } from '@/lang/evaluation/eval_node_state';
import { scheduled_key, wait_for_updates_keys } from './legacy/scheduler';
import { WatcherClass } from './legacy/watcher';
import { make_run_once } from './run_once';
import { make_waits } from './waits';

export { Box, BoxClass } from './box';
export { AlwaysErrorWatcher, FakeWatcher } from './fixed_watchers';
export {
  Autorun,
  autorun,
  autorun_once,
  autorun_return,
  autorun_watch,
  autotop,
  mock_auto_run,
} from './legacy/effects';
export {
  measure_flushes,
  run_scheduled,
  schedule,
  scheduled_key,
  wait_for_updates_keys,
} from './legacy/scheduler';
export { closes_ring, fixed_value, Watcher } from './legacy/watcher';
export { autorun_top, singleton } from './outside';
export { no_outstanding_run_once } from './run_once';

/**
 * Calls straight through and adds nothing around the function; the newer core exports autorun_top
 * under this name instead.
 */
export const autorun_warn = <T>(fn: () => T): T => fn();

/** What runs later still belongs to the evaluation that asked for it. */
const run_watched_once = make_run_once((fn) => {
  const in_evaluation = create_with_original_eval_node();
  return new WatcherClass(() => in_evaluation(fn));
});
export const run_once: typeof run_watched_once = (timeout_seconds, fn, callback, ...more) => {
  // Has to be taken before the call below: by the time the callback fires, another evaluation may
  // be current.
  const in_evaluation = create_with_original_eval_node();
  // A missing callback stays missing instead of becoming a wrapper around nothing; a given one
  // gets its arguments unchanged.
  const call_back =
    callback &&
    ((...outcome: Parameters<typeof callback>) => in_evaluation(() => callback(...outcome)));
  return run_watched_once(timeout_seconds, fn, call_back, ...more);
};

export const { wait_for_attached, wait_for_element, wait_for_updates, wait_for_visible } =
  make_waits(scheduled_key, wait_for_updates_keys);
