/*
 * Puts the newer core behind one set of exports and builds run_once and the page waits from the
 * factories that the legacy core uses too. The function given to run_once is computed by a
 * watcher, but with no reader set, so a box that it reads doesn't make it run again.
 */
import { Autorun } from './autorun_class';
import { scheduled_key } from './autorun_scheduler';
import { ReactiveGlobalState, run_for } from './reactive_state_new';
import { make_run_once } from './run_once';
import { make_waits } from './waits';

export { Autorun, type AutorunOptions, type Status } from './autorun_class';
export {
  catch_up,
  measure_flushes,
  run_scheduled,
  scheduled_key,
  show_changes,
} from './autorun_scheduler';
export { autorun, autorun_once, autorun_return, autotop, Watcher } from './autoruns';
export { Box, BoxClass } from './box';
export { updateSources } from './dependency_new';
export { fixed_value } from './fixed_value';
export { AlwaysErrorWatcher, FakeWatcher } from './fixed_watchers';
export { mock_auto_run } from './mock_auto_run';
export { autorun_top, autorun_top as autorun_warn, singleton } from './outside';
export { closes_ring } from './rings';
export { run_anew } from './run_anew';
export { no_outstanding_run_once } from './run_once';

/** What the function reads is not followed: it runs again only when what it waits for is there. */
const without_links = <T>(fn: () => T): T =>
  run_for(null, ReactiveGlobalState.CurrentNotReadyCatcher, fn);

/**
 * The links are cut inside the watcher's own function, so the watcher has no sources from it,
 * while the current catcher for values that are not ready is handed on.
 */
export const run_once = make_run_once(
  (fn) => new Autorun(() => without_links(fn), { watcher: true }),
);
export const { wait_for_attached, wait_for_element, wait_for_updates, wait_for_visible } =
  make_waits(scheduled_key);
