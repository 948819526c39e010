import type { ActionDefinition } from '@/lang/contracts/action';
import { log } from '@/logger';
import { send_to_target } from '../utilities/send_to_target';

/** Moves a map, or lets it follow its own settings again. The workflow goes on without the map. */
export const MapAdjustZoom: ActionDefinition = {
  field_names: {
    element_id: {},
    manual_setting: {},
    center: {},
    initial_zoom: { default: 10 },
  },
  data_to_refresh: null,
  run(action, properties, context, callback) {
    adjust(action, properties, context, (error) => {
      if (error) log(error);
      callback();
    });
  },
};

const adjust = send_to_target('map_adjust_zoom', (properties) => properties);
