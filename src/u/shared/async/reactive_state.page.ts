import { enable_new_autorun } from './enable_new_autorun';
import * as older from './reactive_state_legacy';
import * as newer from './reactive_state_new';

export type * from './reactive_state_new';

/** For web pages: the members of the core that the page runs on. */
export const { ReactiveGlobalState, run_for, run_outside } = enable_new_autorun
  ? newer
  : (older as unknown as typeof newer);
