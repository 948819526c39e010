/*
 * Completes a request in place with the headers and fields its API shares. Headers are checked one
 * by one as they are added; the fields then go together into one part of the request, the first
 * that is there.
 */
import type { ApiDefinition, ApiParameter } from '@/lang/contracts/api_definition';
import type { CallRequest } from '@/lang/contracts/service';
import type { AuthorValue } from '@/lang/contracts/values';
import { is_plain_record, own } from '@/u/shared/k_object';
import { check_header_name, check_header_value } from './header_checks';

type ValueOfShared = (id: string, entry: ApiParameter) => AuthorValue;

/** Adds what all calls of an API send. What the request has itself stays. */
export function add_shared_params_and_headers(
  api: ApiDefinition,
  request: CallRequest,
  service_name: string,
  header_value_fn: ValueOfShared,
  param_value_fn: ValueOfShared,
): void {
  const owner = api.human || service_name;
  // Works on a copy that is assigned after the loop, so a check that throws leaves the request's
  // headers as they were.
  const headers = { ...request.headers };
  for (const [id, entry] of Object.entries(api.shared_headers ?? {})) {
    const { key } = entry;
    if (!key || Object.hasOwn(headers, key)) continue;
    check_header_name(key, owner);
    const value = header_value_fn(id, entry);
    check_header_value(entry, value, owner, 'Header Value not correct');
    headers[key] = value;
  }
  if (api.shared_headers) request.headers = headers;
  if (!api.shared_params) return;

  // The order decides: with both `body` and `qs`, the body is chosen, even if it is a text.
  const place = (['data', 'body', 'formData', 'qs'] as const).find((one) => request[one]) ?? 'data';
  const target = request[place] ?? {};
  // A text takes none.
  if (!is_plain_record(target)) return;
  // Null counts as missing, but 0 and an empty text stay.
  const added = Object.entries(api.shared_params).filter(
    ([, { key }]) => key && own<AuthorValue>(target, key) == null,
  );
  const values = added.map(([id, entry]) => [entry.key, param_value_fn(id, entry)]);
  request[place] = { ...target, ...Object.fromEntries(values) };
}
