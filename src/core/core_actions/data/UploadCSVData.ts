import type { ActionDefinition } from '@/lang/contracts/action';
import { list_type } from '@/lang/ktype_ids';
import { take_server_outcome } from '../utilities/server_work';

/** Makes things of the rows of a file, on the server. */
export const UploadCSVData: ActionDefinition = {
  field_names: { data_type: {}, file: {}, separator: { default: 'comma' } },
  server_method: 'upload_csv_data',
  return_ktype(action) {
    const type = action.get_static_property('data_type');
    return type && list_type(type);
  },
  run: take_server_outcome,
};
