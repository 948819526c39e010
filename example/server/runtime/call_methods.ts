/*
 * Makes a step's outside call and turns the answer into a database object; the step's `condition`
 * is taken out, so it isn't sent as a parameter.
 */
import { convert_api_call_to_db_object } from '@/core/core_datasources/utilities/core_ds_db_ops_utilities';
import type { ServerMethods } from './methods.ts';

export const call_methods: ServerMethods = {
  /** Later steps read the result as the phone does. */
  external_call_server_action({ action, properties, context, call_outside }) {
    const call = action.get_call();
    const { condition: _, ...given } = properties;
    const { ret } = call_outside(call, { prev: null, properties: given, context });
    return convert_api_call_to_db_object(ret, call);
  },
};
