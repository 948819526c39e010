/*
 * Sends the thing in to_select to a map as its selected marker, through send_to_target.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { send_to_target } from '../utilities/send_to_target';

export const SetCurrentMapMarker: ActionDefinition = {
  field_names: { element_id: {}, to_select: {} },
  data_to_refresh: null,
  run: send_to_target('set_marker_selection', ({ to_select }) => to_select),
};
