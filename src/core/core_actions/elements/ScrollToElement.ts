/*
 * Finds the element and, once it is laid out, tells it to scroll to itself with the given offset.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { log } from '@/logger';
import { find_target } from '../utilities/find_target';
import { when_laid_out } from '../utilities/when_laid_out';

/** Scrolls the view until the element is at its top. */
export const ScrollToElement: ActionDefinition = {
  field_names: { element_id: {}, offset: { optional: true, default: 0 } },
  not_api: true,
  data_to_refresh: null,
  // A mobile view must be scrollable; other roots always pass.
  condition: (root) => !root.is_mobile() || root.get_static_property('view_type') === 'scrollable',
  run(_action, { element_id, offset }, { element }, callback) {
    find_target(element, element_id).callback((error, found) => {
      if (error) log(error);
      // The workflow goes on before the scrolling, and without an error even if the element is
      // missing.
      callback();
      if (!found) return;
      const { target } = found;
      when_laid_out(target, () => target.message('scroll_to_self', offset));
    });
  },
};
