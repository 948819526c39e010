import type { ActionDefinition } from '@/lang/contracts/action';
import { log } from '@/logger';
import { wait_for_updates } from '@/u/shared/async/autorun';
import { find_target } from './utilities/find_target';

/**
 * Scrolls the view until the element is at its top. What the workflow has shown before gets its place
 * with the next draw; what stays hidden has none.
 */
export const ScrollToElement: ActionDefinition = {
  field_names: { element_id: {}, offset: { optional: true, default: 0 } },
  not_api: true,
  data_to_refresh: null,
  condition: (root) => !root.is_mobile() || root.get_static_property('view_type') === 'scrollable',
  run(_action, { element_id, offset }, { element }, callback) {
    find_target(element, element_id).callback((error, found) => {
      if (error) log(error);
      callback();
      if (!found) return;
      const { target } = found;
      const scroll = () => target.message('scroll_to_self', offset);
      wait_for_updates(() => {
        if (target.is_visible(true)) target.wait_for_visible(() => wait_for_updates(scroll));
      });
    });
  },
};
