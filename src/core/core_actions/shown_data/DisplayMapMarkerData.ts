import type { ActionDefinition } from '@/lang/contracts/action';
import { send_to_target } from '../utilities/send_to_target';

/** Marks the given things on a map in place of those that its data source gives. */
export const DisplayMapMarkerData: ActionDefinition = {
  field_names: { element_id: {}, data_source: {} },
  data_to_refresh: null,
  run: send_to_target('set_marker_data', ({ data_source }) => data_source),
};
