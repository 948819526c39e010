import type { ActionDefinition } from '@/lang/contracts/action';
import { log } from '@/logger';
import { wait_for_updates } from '@/u/shared/async/autorun';
import { find_target } from '../utilities/find_target';

/** Gives an input the keyboard, as soon as it can be seen. The workflow does not wait for that. */
export const SetFocusToElement: ActionDefinition = {
  field_names: { element_id: {} },
  not_api: true,
  data_to_refresh: null,
  run(_action, { element_id }, { element }, callback) {
    find_target(element, element_id).callback((error, found) => {
      if (error) log(error);
      found?.target.wait_for_visible(() =>
        wait_for_updates(() => found.target.message('set_focus')),
      );
      callback();
    });
  },
};
