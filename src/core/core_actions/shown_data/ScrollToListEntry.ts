import type { ActionDefinition } from '@/lang/contracts/action';
import { find_target } from '../utilities/find_target';

/** Milliseconds in which the list may take in what the workflow has changed before. */
const DELAY = 100;

/** Scrolls a list to one of its entries. The workflow does not wait for it. */
export const ScrollToListEntry: ActionDefinition = {
  field_names: { element_id: {}, entry: {}, animate: {}, offset: { default: 0 } },
  run(_action, properties, { element }, callback) {
    find_target(element, properties.element_id).callback((error, found) => {
      if (found && properties.entry) {
        const { target } = found;
        target.setTimeout(() => target.message('scroll_to', properties), DELAY);
      }
      callback(error);
    });
  },
};
