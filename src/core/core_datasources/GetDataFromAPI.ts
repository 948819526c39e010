/*
 * Turns a provider's name into a call and runs it with the evaluated properties. The type follows
 * from the provider alone, so it is known without calling.
 */
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import * as state_keys from '@/lang/evaluation/state_keys';
import { get_api_ktype_from_provider, get_call, run_call } from './utilities/core_ds_api_utilities';

/** What a call of an outside service or a plugin gives. */
export const GetDataFromAPI: DatasourcePlugin = {
  field_names: 'DETECT',
  get_ktype: (get_property) => get_api_ktype_from_provider(get_property('provider')),
  get_runmode_ktype: (_stored, _context, { provider }) => get_api_ktype_from_provider(provider),
  evaluate(properties, context, ktype, stored) {
    // In responsive_mode no call is even looked up, and the type's null is given.
    const call = context.responsive_mode ? undefined : get_call(properties.provider);
    return call ? run_call(call, null, properties, stored, context) : ktype.get_kestro_null();
  },
  get_unique_string: (properties) => state_keys.GetDataFromAPI(properties),
};
