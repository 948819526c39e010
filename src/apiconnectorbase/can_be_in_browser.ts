import type {
  ApiCallDefinition,
  ApiDefinition,
  ApiParameterGroups,
} from '@/lang/contracts/api_definition';
import { is_secret, PARAMETER_GROUPS } from './parameters';

/** How a browser reads the replies that it may ask for itself. */
export const BROWSER_DATA_TYPES: ReadonlyMap<unknown, 'json' | 'text'> = new Map([
  [undefined, 'json'],
  [null, 'json'],
  ['JSON', 'json'],
  ['none', 'text'],
  ['text', 'text'],
  ['number', 'text'],
]);

const has_secrets = (groups: ApiParameterGroups): boolean =>
  PARAMETER_GROUPS.some((group) =>
    Object.values(groups[group] ?? {}).some((entry) => entry && is_secret(entry)),
  );
/** A browser asks the service for its consent to headers, which most don't give. */
const has_headers = ({ headers, shared_headers }: ApiParameterGroups): boolean =>
  [headers, shared_headers].some((group) =>
    Object.values(group ?? {}).some((entry) => Object.keys(entry ?? {}).length > 0),
  );

/** Whether a web page could make the call without the app's server. */
export function can_be_in_browser(
  api?: ApiDefinition | null,
  call?: ApiCallDefinition | null,
): boolean {
  if (!call || !BROWSER_DATA_TYPES.has(call.data_type)) return false;
  if (call.get_headers || call.publish_as === 'action' || call.url_private) return false;
  if (has_headers(call) || has_secrets(call)) return false;
  if (!api) return true;
  return (api.auth ?? 'none') === 'none' && !has_headers(api) && !has_secrets(api);
}
