import type { ActionDefinition } from '@/lang/contracts/action';
import { send_to_target } from '../utilities/send_to_target';

/** Gives a map the markers of its own data source back. */
export const ClearMapMarkers: ActionDefinition = {
  field_names: { element_id: {} },
  data_to_refresh: null,
  run: send_to_target('clear_marker_data'),
};
