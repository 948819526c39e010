/*
 * Sends clear_list to the target and names what to refresh.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { send_to_target } from '../utilities/send_to_target';
import { _get_data_to_refresh_for_repeating_group_actions } from '../utilities/shown_data';

/** Gives a list its own data source back. */
export const ListClear: ActionDefinition = {
  field_names: { element_id: {} },
  run: send_to_target('clear_list'),
  // Null stands where DisplayListData passes its data source, as no list is given here.
  data_to_refresh: (action, properties, element) =>
    _get_data_to_refresh_for_repeating_group_actions(action, properties, element, null),
};
