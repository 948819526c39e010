/*
 * Sends reset_group to the target and names what to refresh.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { send_to_target } from '../utilities/send_to_target';
import { _get_data_to_refresh_for_group_actions } from '../utilities/shown_data';

/** Gives a group its own data back. */
export const ResetGroup: ActionDefinition = {
  field_names: { element_id: {} },
  run: send_to_target('reset_group'),
  // Null takes the place of DisplayGroupData's source, as nothing new is shown.
  data_to_refresh: (action, properties, element) =>
    _get_data_to_refresh_for_group_actions(action, properties, element, null),
};
