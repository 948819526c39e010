/*
 * Wraps the core pause and, if asked, hides the status bar for as long as it lasts; the bar comes
 * back after an error too.
 */
import { PauseWFClient as Pause } from '@/core/core_actions/workflows/PauseWFClient';
import { hide_run_mode, show_run_mode } from '@/core/status_bar';
import type { ActionDefinition } from '@/lang/contracts/action';

export const PauseWFClient: Partial<ActionDefinition> = {
  run(action, properties, context, callback) {
    const { hide_status_bar } = properties;
    if (hide_status_bar) hide_run_mode();
    Pause.run?.(action, properties, context, (error) => {
      if (hide_status_bar) show_run_mode();
      callback(error);
    });
  },
};
