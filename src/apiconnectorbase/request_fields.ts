/*
 * Sorts the values of a call's parameters into the query and the body of a request. The method,
 * the body type and the entry's querystring flag decide where each goes. Files meant for the body
 * are fetched first, so the result is a promise, but a required value that is blank throws at once
 * and not through that promise.
 */
import type { ApiCallDefinition } from '@/lang/contracts/api_definition';
import type { CallRequest } from '@/lang/contracts/service';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { masker } from '@/shared/secrets';
import { PromiseClass, promise_array } from '@/u/shared/async/k_async';
import { OwnerError } from '@/u/shared/errors';
import { is_blank, is_empty } from '@/u/shared/k_object';
import { decode_uri_component } from '@/u/shared/uri';
import { in_json, type ValueOf } from './parameter_values';
import { is_secret, method_uses_body } from './parameters';

type Fields = Record<string, AuthorValue>;

/** What ends the building of a request: something is missing, which the message tells. */
export class Missing extends Error {}

/** The part of a request that the call's parameters make, together with the text of its body. */
export function request_fields(
  call: ApiCallDefinition,
  value_of: ValueOf,
  body: string | undefined,
  display_name?: string,
): PromiseClass<Partial<CallRequest>> {
  const uses_body = method_uses_body(call.method);
  const is_form = uses_body && call.body_type === 'form_data';
  const query: Fields = {};
  const in_body: PromiseClass<[name: string, value: AuthorValue]>[] = [];
  for (const [id, entry] of Object.entries(call.params ?? {})) {
    if (entry.key == null) continue;
    const { binary_file, optional, querystring } = entry;
    const name = entry.key.trim();
    const value = value_of('params', id, entry);
    // In a form even entries marked querystring go into the body.
    const in_address = !uses_body || (querystring && !is_form);
    if (is_blank(value)) {
      // In the address a blank value is simply left out, required or not, unless the entry is a
      // file.
      if (optional || (in_address && !binary_file)) continue;
      throw new Missing(`${call.api_human} error: the parameter ${name} cannot be empty`);
    }
    if (in_address) query[name] = value;
    else {
      const sent = binary_file ? fetch_file(value, name, display_name) : value;
      in_body.push(new PromiseClass(sent).then((given) => [name, given]));
    }
  }
  // Without a body the query is given even when empty; further down an empty one becomes
  // undefined.
  if (!uses_body) return new PromiseClass({ qs: query });
  const qs = is_empty(query) ? undefined : query;
  return promise_array(in_body).then((entries) => {
    const fields: Fields = Object.fromEntries(entries);
    if (is_form) return { formData: is_empty(fields) ? undefined : fields };
    // The body goes out untouched here and need not be JSON.
    if (call.body_type === 'plain_text' || is_empty(fields)) return { body, qs };
    if (body === undefined) return { data: fields, qs };
    // Fields win over members of the same name: a body of {"a":1,"b":2} with a field a of 3 is
    // sent as {"a":3,"b":2}.
    return { body: JSON.stringify({ ...read_body(call, body), ...fields }), qs };
  });
}

function read_body({ api_human, body_params }: ApiCallDefinition, body: string): Fields {
  try {
    return JSON.parse(body);
  } catch {
    const secrets = Object.values(body_params ?? {}).filter(is_secret);
    // Secrets are searched for with their line breaks written as \n, the form that in_json gives
    // them in a body.
    const shown = masker(secrets.map(({ value }) => in_json(String(value ?? ''))))(body);
    throw new OwnerError('Body could not be parsed', {
      display: `${api_human} error: this body could not be parsed as JSON ${shown}`,
      is_for_owner: true,
    });
  }
}

function fetch_file(
  address: string,
  name: string,
  display_name = '',
): PromiseClass<{ value: AuthorValue; options: { filename: string } }> {
  // An address without a scheme gets http, since the request needs a full one.
  const url = address.startsWith('//') ? `http:${address}` : address;
  const filename = decode_uri_component(url.split('/').at(-1) ?? '');
  return or_throw()
    .http_request({ url, encoding: null })
    .then(({ statusCode, body }) => {
      // Other statuses end in Missing, even 204; with status 0 the body is told as the reason.
      if (statusCode === 200) return { value: body, options: { filename } };
      throw new Missing(
        statusCode === 0
          ? `Error trying to fetch file at URL '${url}': ${body}`
          : `${display_name} error: the parameter ${name} is not a valid file`,
      );
    });
}
