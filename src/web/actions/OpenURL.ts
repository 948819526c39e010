/*
 * Sends the browser to the address made from url, in a window of its own, a new tab or this page;
 * without an address the workflow just goes on.
 */
import { address_to_open } from '@/core/core_actions/navigation/OpenURL';
import type { ActionDefinition } from '@/lang/contracts/action';
import { or_throw } from '@/lib';
import { on_wrapped_web_app } from '@/u/shared/run_environment';
import { open_tab } from './open_tab';

export const OpenURL: Partial<ActionDefinition> = {
  run(_action, { url, open_in_new_tab }, context, callback) {
    const address = address_to_open(url);
    if (!address) callback();
    else if (on_wrapped_web_app()) {
      window.open(address, '_blank', 'location=yes,enableViewportScale=yes');
      callback();
    } else if (open_in_new_tab) {
      open_tab(address);
      callback();
    } else {
      or_throw().workflow.wait_for_safe(context, () => {
        // The run is ended before this page is left for the address.
        callback('aborted');
        window.location.href = address;
      });
    }
  },
};
