export { Autorun, type AutorunOptions, type Status } from './autorun_class';
export { scheduled_key } from './autorun_scheduler';
export {
  autorun,
  autorun_once,
  autorun_return,
  autorun_top,
  autorun_warn,
  autotop,
  singleton,
  Watcher,
} from './autoruns';
export { Box, BoxClass } from './box';
export { updateSources } from './dependency_new';
export { AlwaysErrorWatcher, FakeWatcher } from './fixed_watchers';
export { mock_auto_run } from './mock_auto_run';
export { run_anew } from './run_anew';
export { no_outstanding_run_once, run_once } from './run_once';
export {
  wait_for_attached,
  wait_for_element,
  wait_for_updates,
  wait_for_visible,
} from './waits';
