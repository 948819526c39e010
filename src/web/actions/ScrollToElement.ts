/*
 * Finds the target and scrolls to it once it is laid out, with an offset of 0 if none is given.
 */
import { find_target } from '@/core/core_actions/utilities/find_target';
import { when_laid_out } from '@/core/core_actions/utilities/when_laid_out';
import type { ActionDefinition } from '@/lang/contracts/action';
import { log } from '@/logger';
import { scroll_to_element } from '@/web/scrolling';

export const ScrollToElement: Partial<ActionDefinition> = {
  run(_action, { element_id, offset }, { element }, callback) {
    find_target(element, element_id).callback((error, found) => {
      if (error) log(error);
      if (found) when_laid_out(found.target, () => scroll_to_element(found.target, offset ?? 0));
      // Called without waiting for the scroll, and also if nothing was found.
      callback();
    });
  },
};
