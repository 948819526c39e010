/*
 * Turns a call's definition and the values given at run time into the request to send. The head
 * (method, address, headers, limits) and the body are made first, both drawing on the same
 * value_of, and request_fields then adds the rest. A mandatory value that is missing is no failure
 * of the promise: it resolves to a request marked dont_do_call, with the message to show.
 */
import type { ApiCallDefinition, ApiParameter } from '@/lang/contracts/api_definition';
import type { CallRequest } from '@/lang/contracts/service';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { PromiseClass } from '@/u/shared/async/k_async';
import { is_blank, own } from '@/u/shared/k_object';
import { apply_template_params } from './apply_template_params';
import { fill_address } from './fill_address';
import { check_header_name, check_header_value } from './header_checks';
import { json_with } from './json_with';
import { type MissingValue, parameter_values, type ValueOf } from './parameter_values';
import { has_dynamic_body, method_uses_body, methods } from './parameters';
import { Missing, request_fields } from './request_fields';
import { sanitize_url } from './sanitize_url';

/** Milliseconds. */
const TIMEOUT = 150_000;
const RETRIES = 4;
/** From this runtime version on, a body without another type is told to be JSON. */
const VERSION_JSON_BODIES = 28;

/** Builds the request of a call from its definition; or says what is missing for it. */
export function generate_request_from_call_data(
  call: ApiCallDefinition,
  values?: Readonly<Record<string, AuthorValue>> | null,
  display_name?: string,
  missing_value_fn?: MissingValue,
  extra_headers: readonly ApiParameter[] = [],
): PromiseClass<CallRequest> {
  const given = values ?? {};
  const value_of = parameter_values(call, given, missing_value_fn);
  const request = new PromiseClass<CallRequest>(undefined, `the request of ${call.name}`);
  // The head and the body are made inside the promise's function, so that an error thrown there
  // reaches the callback below like one from request_fields. Where both have a member of the same
  // name, that of request_fields wins.
  new PromiseClass<CallRequest>(() => {
    const head = head_of(call, given, value_of, extra_headers);
    const body = body_of(call, given, value_of);
    return request_fields(call, value_of, body, display_name).then((fields) => ({
      ...head,
      ...fields,
    }));
  }).callback((error, built) => {
    // Callers have to look at dont_do_call before sending. Only errors other than Missing reject.
    if (error == null) request.resolve(built);
    else if (!(error instanceof Missing)) request.reject(error);
    else request.resolve({ dont_do_call: true, message: error.message });
  });
  return request;
}

function head_of(
  call: ApiCallDefinition,
  values: Readonly<Record<string, AuthorValue>>,
  value_of: ValueOf,
  extra_headers: readonly ApiParameter[],
): CallRequest {
  const { api_human = '', method = 'get', url_params, data_type } = call;
  // A url among the values goes before that of the definition. It is cleaned while its places are
  // still empty; the values put in afterwards are checked by fill_address.
  const path = fill_address(
    sanitize_url(String(values.url ?? call.url ?? '')),
    url_params,
    (id, entry) => value_of('url_params', id, entry),
    api_human,
  );
  let headers = headers_of(call, value_of);
  const is_json = method_uses_body(method) && (call.body_type ?? 'json') === 'json';
  // The default type must not compete with one that the author set, and header names ignore case,
  // so Content-Type counts as well. An optional header left blank is not among the names. The
  // extra headers matter only for this check and are not added to the request here.
  const names = [...Object.keys(headers ?? {}), ...extra_headers.map(({ key }) => key ?? '')];
  const has_type = names.some((name) => name.toLowerCase() === 'content-type');
  const version = or_throw().app().get_public_setting('kestro_version');
  if (is_json && !has_type && version >= VERSION_JSON_BODIES) {
    headers = { ...headers, 'content-type': 'application/json' };
  }
  return {
    method: own<string>(methods, method),
    path,
    headers,
    ...(['image', 'file'].includes(data_type ?? '') && { encoding: null }),
    timeout: TIMEOUT,
    max_retries: RETRIES,
    // Made twice, an order would be placed twice.
    ...(['post', 'patch'].includes(method) && { only_once: true }),
  };
}

function headers_of(
  { headers, api_human = '' }: ApiCallDefinition,
  value_of: ValueOf,
): Record<string, string> | undefined {
  if (!headers) return undefined;
  const made: Record<string, string> = {};
  // The name is checked even if the header is then left out. Of two entries with exactly the same
  // key the later one stays.
  for (const [id, entry] of Object.entries(headers)) {
    const { key = '', optional } = entry;
    check_header_name(key, api_human);
    const value = value_of('headers', id, entry);
    if (!is_blank(value)) {
      check_header_value(entry, value, api_human);
      made[key] = value;
    } else if (!optional) {
      throw new Missing(`${api_human} error: the header ${key} is empty and is mandatory`);
    }
  }
  return made;
}

/** The template with its values as they are: it supplies the quotes around them. */
function body_of(
  call: ApiCallDefinition,
  values: Readonly<Record<string, AuthorValue>>,
  value_of: ValueOf,
): string | undefined {
  const { body, body_params, body_type, data_type, method } = call;
  if (!method_uses_body(method) || body_type === 'form_data' || !body?.trim()) return undefined;
  // A dynamic body comes whole from the values, so no places are filled in it; without one the
  // text of the definition is sent as it stands.
  if (has_dynamic_body(call)) return values.body ?? body;
  const value = (id: string, entry: ApiParameter) => {
    const found = value_of('body_params', id, entry);
    // A blank value becomes the word null, so that a place without quotes around it is not left
    // empty.
    return is_blank(found) ? 'null' : String(found);
  };
  // Angle brackets are part of XML and may occur in plain text, so the places are marked there as
  // _*_name_*_ instead.
  if (data_type === 'XML' || body_type === 'plain_text') {
    return apply_template_params(body, '_*_', body_params, value);
  }
  return json_with((write) =>
    apply_template_params(body, 'less_than', body_params, (id, entry) =>
      write(value(id, entry), id),
    ),
  );
}
