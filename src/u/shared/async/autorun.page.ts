import * as older from './autorun_legacy';
import * as newer from './autorun_new';
import { enable_new_autorun } from './enable_new_autorun';

export type * from './autorun_new';
export { updateSources } from './dependency';

/** For web pages: the members of the core that the page runs on. */
export const {
  AlwaysErrorWatcher,
  Autorun,
  autorun,
  autorun_once,
  autorun_return,
  autorun_top,
  autorun_warn,
  autotop,
  Box,
  BoxClass,
  catch_up,
  closes_ring,
  FakeWatcher,
  fixed_value,
  measure_flushes,
  mock_auto_run,
  no_outstanding_run_once,
  run_anew,
  run_once,
  run_scheduled,
  scheduled_key,
  singleton,
  wait_for_attached,
  wait_for_element,
  wait_for_updates,
  wait_for_visible,
  Watcher,
} = enable_new_autorun ? newer : (older as unknown as typeof newer);
