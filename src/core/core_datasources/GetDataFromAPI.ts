import type { EvalContext } from '@/lang/contracts/context';
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import type { AuthorValue, StoredJSON } from '@/lang/contracts/values';
import * as state_keys from '@/lang/evaluation/state_keys';
import { get_api_ktype_from_provider, get_call } from './utilities/core_ds_api_utilities';
import { convert_api_call_to_db_object } from './utilities/core_ds_db_ops_utilities';

/** What a call of an outside service or a plugin gives. */
export const GetDataFromAPI: DatasourcePlugin = {
  field_names: 'DETECT',
  get_ktype: (get_property) => get_api_ktype_from_provider(get_property('provider')),
  get_runmode_ktype: (_stored, _context, { provider }) => get_api_ktype_from_provider(provider),
  evaluate(properties, context, ktype, stored) {
    const call = context.responsive_mode ? undefined : get_call(properties.provider);
    return call ? result_of(call, properties, stored, context) : ktype.get_kestro_null();
  },
  get_unique_string: (properties) => state_keys.GetDataFromAPI(properties),
};

/** Nothing while the service lacks the credentials that the call needs. */
export function result_of(
  call: AuthorValue,
  properties: Record<string, AuthorValue>,
  stored: StoredJSON,
  context: EvalContext,
): AuthorValue {
  if (!call.is_authenticated()) return undefined;
  const result = call.execute(null, properties, null, stored, context);
  return convert_api_call_to_db_object(result, call);
}
