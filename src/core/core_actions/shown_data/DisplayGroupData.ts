import type { ActionDefinition } from '@/lang/contracts/action';
import { send_to_target } from '../utilities/send_to_target';
import { _get_data_to_refresh_for_group_actions } from '../utilities/shown_data';

/** Shows a thing in a group, until the group is reset. */
export const DisplayGroupData: ActionDefinition = {
  field_names: { element_id: {}, data_source: {} },
  run: send_to_target('set_group_data', ({ data_source }) => data_source),
  data_to_refresh: (action, properties, element) =>
    _get_data_to_refresh_for_group_actions(action, properties, element, properties.data_source),
};
