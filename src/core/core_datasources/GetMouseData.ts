/*
 * Runs the call of one fixed provider with empty properties, much as GetDataFromAPI does for a
 * provider from its properties. If get_call finds nothing for it, the type's null is given.
 */
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import { get_api_ktype_from_provider, get_call, run_call } from './utilities/core_ds_api_utilities';

const PROVIDER = 'interactions.get_mouse_data';

/** Where the pointer is, in apps with the service that knows. */
export const GetMouseData: DatasourcePlugin = {
  field_names: {},
  get_ktype: () => get_api_ktype_from_provider(PROVIDER),
  get_runmode_ktype: () => get_api_ktype_from_provider(PROVIDER),
  evaluate(_properties, context, ktype, stored) {
    const call = get_call(PROVIDER);
    return call ? run_call(call, null, {}, stored, context) : ktype.get_kestro_null();
  },
  get_unique_string: () => null,
  is_client_state: () => true,
};
