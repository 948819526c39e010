/*
 * Finds the target and, once it is visible and pending updates are through, scrolls it into view
 * and sends it set_focus.
 */
import { find_target } from '@/core/core_actions/utilities/find_target';
import type { ActionDefinition } from '@/lang/contracts/action';
import { log } from '@/logger';
import { wait_for_updates } from '@/u/shared/async/autorun';
import { scroll_into_view } from '@/web/scrolling';

export const SetFocusToElement: Partial<ActionDefinition> = {
  run(_action, { element_id }, { element }, callback) {
    find_target(element, element_id).callback((error, found) => {
      if (error) log(error);
      if (found) {
        const { target } = found;
        const focus = () => scroll_into_view(target, () => target.message('set_focus'));
        target.wait_for_visible(() => wait_for_updates(focus));
      }
      // The workflow doesn't wait for the focus: an element that stays hidden holds nothing up.
      callback();
    });
  },
};
