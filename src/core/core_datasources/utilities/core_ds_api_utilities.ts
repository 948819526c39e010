import type { AuthorValue } from '@/lang/contracts/values';
import { get_plugin } from '@/services/shared/plugin_getter';

/** A call of an outside service or a plugin, by "service.call". */
export function get_call(provider: string | null | undefined): AuthorValue {
  const [, service, call] = /^([^.]*)\.(.*)$/s.exec(provider ?? '') ?? [];
  return service ? get_plugin(service)?.get_call(call) : undefined;
}

export const get_api_ktype_from_provider = (provider: string | null | undefined): string =>
  get_call(provider)?.get_ktype_id() ?? 'null';
