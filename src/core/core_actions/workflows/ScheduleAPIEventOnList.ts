import { DETECT_FIELD_NAMES } from '@/constants/lang';
import type { ActionDefinition } from '@/lang/contracts/action';
import { list_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import type { Action } from '@/lang/workflow/Action';
import { APIEvent_param_prefix } from '../utilities/generic_actions_utilities';
import { take_server_outcome } from '../utilities/server_work';

const type_of_items = (action: Action): string => action.get_static_property('type_of_list');

/** Lets the server run a backend workflow for each item of a list. */
export const ScheduleAPIEventOnList: ActionDefinition = {
  field_names: DETECT_FIELD_NAMES,
  server_method: 'schedule_api_event_on_list',
  fall_back_to_server: true,
  return_ktype: () => list_type('text'),
  run: take_server_outcome,
  /** What the workflow is given may speak of the item. */
  use_injected_datasource(_action, expression) {
    const is_parameter = expression.path().includes(`.${APIEvent_param_prefix}`);
    return [is_parameter, is_parameter];
  },
  get_injected_ktype: type_of_items,
  get_injected_display: (action) => `This ${ktypes.get(type_of_items(action)).display()}`,
};
