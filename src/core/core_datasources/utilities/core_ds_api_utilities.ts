import type { EvalContext } from '@/lang/contracts/context';
import type { AuthorValue, StoredJSON } from '@/lang/contracts/values';
import { get_plugin } from '@/services/shared/plugin_getter';
import { convert_api_call_to_db_object } from './core_ds_db_ops_utilities';

/** A call of an outside service or a plugin, by "service.call". */
export function get_call(provider: string | null | undefined): AuthorValue {
  const [, service, call] = /^([^.]*)\.(.*)$/s.exec(provider ?? '') ?? [];
  return service ? get_plugin(service)?.get_call(call) : undefined;
}

export const get_api_ktype_from_provider = (provider: string | null | undefined): string =>
  get_call(provider)?.get_ktype_id() ?? 'null';

/**
 * What the call gives, `input` being the value that it is asked about; nothing while its service
 * lacks the credentials.
 */
export function run_call(
  call: AuthorValue,
  input: AuthorValue,
  properties: Record<string, AuthorValue>,
  stored: StoredJSON,
  context: EvalContext,
): AuthorValue {
  if (!call.is_authenticated()) return undefined;
  const result = call.execute(input, properties, null, stored, context);
  return convert_api_call_to_db_object(result, call);
}
