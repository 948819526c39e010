/*
 * Makes the function behind an operator that sends the value before it to a service and gives the
 * reply as a database object.
 */
import { convert_api_call_to_db_object } from '@/core/core_datasources/utilities/core_ds_db_ops_utilities';
import type { MessageSpec } from '@/lang/contracts/message';
import { UnexpectedError } from '@/u/shared/errors';
import type { ExternalCall } from './ExternalCall';

/** The operator that asks a service about the value that it follows. */
export const make_call_fn = (call: ExternalCall): NonNullable<MessageSpec['fn']> =>
  function (value, arg, properties, raw, context) {
    if (arg != null) throw new UnexpectedError('unreachable line: a call takes no argument');
    // The caller of the operator sets this, so an arrow function would not do here.
    if (value == null) return this.ret_ktype_null(raw);
    // Without authentication no request is made.
    if (!call.is_authenticated()) return undefined;
    const result = call.execute(value, properties, null, raw, context);
    return convert_api_call_to_db_object(result, call);
  };
