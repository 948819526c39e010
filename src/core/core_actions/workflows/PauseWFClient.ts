/*
 * Holds back its callback, and so the next action, for the given time.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { timeout_promise } from '@/u/shared/async/k_async';

/** Lets the workflow wait. */
export const PauseWFClient: ActionDefinition = {
  field_names: {
    /** In milliseconds. */
    length: { default: 1000 },
    hide_status_bar: {},
  },
  not_api: true,
  data_to_refresh: null,
  run(_action, { length }, _context, callback) {
    // An empty or negative length counts as 0, so -5 adds no wait.
    timeout_promise(Math.max(length || 0, 0)).callback((error) => callback(error));
  },
};
