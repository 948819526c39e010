import type { ActionDefinition } from '@/lang/contracts/action';
import { send_to_target } from '../utilities/send_to_target';
import { _get_data_to_refresh_for_repeating_group_actions } from '../utilities/shown_data';

/** Shows a list in place of the one that the element's data source gives, until it is cleared. */
export const DisplayListData: ActionDefinition = {
  field_names: { element_id: {}, data_source: {} },
  run(action, properties, context, callback) {
    show(action, properties, context, (error) => callback(error, null));
  },
  data_to_refresh: (action, properties, element) =>
    _get_data_to_refresh_for_repeating_group_actions(
      action,
      properties,
      element,
      properties.data_source,
    ),
};

const show = send_to_target('set_list_data', ({ data_source }) => data_source);
