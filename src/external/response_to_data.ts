/*
 * Turns a service's reply into the value its call gives, or into the error that it means. A status
 * outside 200 to 299, or a service with errors_on_200, sends the reply through read_refusal first;
 * what isn't refused there is decoded by data_type. When the call wraps errors, refusals and
 * unreadable bodies come back as records marked returned_an_error; otherwise they are thrown.
 */
import type { Call, CallReply, CallRequest } from '@/lang/contracts/service';
import type { AuthorValue } from '@/lang/contracts/values';
import { not_critical_retry_failure } from '@/shared/external_api_utilities';
import { is_retryable } from '@/shared/is_retryable';
import { type KestroError, OwnerError, UnexpectedError } from '@/u/shared/errors';
import { parse_exactly } from '@/u/shared/exact_json';
import { is_plain_record } from '@/u/shared/k_object';
import type { ExternalService } from './ExternalService';
import { hide_secrets, SHORTEST_KEY } from './hide_secrets';

interface Asked {
  request: CallRequest;
  reply: CallReply;
  data_type?: string | null;
  call?: Call;
  wraps_errors?: boolean;
}

/** So many characters of a body stand in errors. */
const QUOTED = 10000;

/**
 * A blank JSON text counts as null instead of failing to parse. A query string keeps the last of
 * repeated names: "a=1&a=2" gives { a: '2' }. "raw" has no entry here, and response_to_data passes
 * such bodies on undecoded.
 */
const readers = new Map<string, (text: string) => AuthorValue>([
  ['json', (text) => (text.trim() ? parse_exactly(text) : null)],
  ['querystring', (text) => Object.fromEntries(new URLSearchParams(text))],
]);

/** What a reply says; or the error that it means, as a record when the call wants to see it as data. */
export function response_to_data(service: ExternalService, asked: Asked): AuthorValue {
  const { reply, wraps_errors } = asked;
  // Comes before the check for an empty body, so that a 500 with nothing in it is still a failure
  // and not null.
  const error = is_refusal(service, reply) ? read_refusal(service, asked) : undefined;
  const { body, statusCode, statusMessage } = reply;
  if (!error && (!body || body.length === 0)) return null;

  const data_type = asked.data_type ?? 'json';
  const read = readers.get(data_type.toLowerCase());
  // A misspelt type throws even when the reply was a refusal, since this stands before the error
  // record is returned.
  if (!read && data_type.toLowerCase() !== 'raw') {
    throw new UnexpectedError(`unrecognized data_type:${data_type}`);
  }
  if ((body as unknown) instanceof Error) {
    const { message, stack } = body as unknown as Error;
    throw new UnexpectedError('Error executing call', {
      inner_message: message,
      inner_stack: stack,
    });
  }
  if (error) {
    return { body: body || null, statusCode, statusMessage, error, returned_an_error: true };
  }
  try {
    const result = read ? read(text_of(body)) : body;
    // The flag lets an author test one property for success and failure alike; a list, number or
    // text can't carry it.
    if (wraps_errors && is_plain_record(result)) result.returned_an_error = false;
    return result;
  } catch {
    return unreadable(service, asked);
  }
}

/**
 * Status 0 is below 200 and so a refusal; 204 is none unless the service has errors_on_200.
 */
const is_refusal = ({ errors_on_200 }: ExternalService, { statusCode }: CallReply): boolean =>
  statusCode < 200 || statusCode > 299 || !!errors_on_200;

/** Gives the error as data, or throws it. Some services refuse with status 200, by their own words. */
function read_refusal(service: ExternalService, { request, reply, call, wraps_errors }: Asked) {
  const { statusCode, statusMessage, body } = reply;
  if (wraps_errors) {
    return {
      status_code: statusCode,
      status_message: statusMessage,
      body: body ? hide_secrets(text_of(body), call, SHORTEST_KEY) : null,
    };
  }
  // The service's own wording comes first; the general error below is only for replies that it has
  // no words for.
  const display = service.get_error_message?.(reply, call as Call);
  if (display)
    throw new OwnerError('Received error from api', { display, statusCode, is_for_owner: true });
  if (!service.errors_on_200) throw unexplained(service, request, reply, call);
  // Tells response_to_data that no error was found, so it goes on to read the body as data.
  return undefined;
}

/** The error reaches phones and logs: neither may see the service's keys, which are in the request. */
function unexplained(
  service: ExternalService,
  { path, method }: CallRequest,
  reply: CallReply,
  call?: Call,
): KestroError {
  const { statusCode } = reply;
  // Secrets are hidden in the whole text before it is cut to QUOTED: cutting first could leave
  // part of a key that is no longer recognised.
  const body = hide_secrets(text_of(reply.body), call);
  if (service.not_production_critical && is_retryable(null, reply)) {
    const reason = `${statusCode}: ${body}`;
    return not_critical_retry_failure(name_of(service), reason).extend({ statusCode });
  }
  return new UnexpectedError(`Error connecting to ${name_of(service)} (${statusCode})`, {
    body: body.slice(0, QUOTED),
    path,
    method,
    statusCode,
  });
}

function unreadable(service: ExternalService, { reply, call, wraps_errors }: Asked): AuthorValue {
  // Quoted before it is cut, so a long body loses its closing quote mark.
  const body = JSON.stringify(hide_secrets(text_of(reply.body), call)).slice(0, QUOTED);
  // An author has all his services under one name: there the call tells which it is.
  const sender = (service.dynamic_calls && call?.human) || name_of(service);
  const display = `Error parsing data from ${sender}: ${body}`;
  const text = 'Error parsing response data';
  // The status given is 500 whatever the service sent: a 200 with broken JSON is reported as 500.
  if (!wraps_errors) throw new OwnerError(text, { display, statusCode: 500, is_for_owner: true });
  return {
    body,
    statusCode: 500,
    statusMessage: text,
    error: { status_code: 500, status_message: text, body: display },
    returned_an_error: true,
  };
}

const name_of = (service: ExternalService): string => service.human || service.name;

/**
 * Bytes are read as UTF-8. An undefined body gives an empty text, because JSON.stringify returns
 * undefined for it, while null gives "null".
 */
export function text_of(body: unknown): string {
  if (typeof body === 'string') return body;
  if (body instanceof Uint8Array) return new TextDecoder().decode(body);
  return JSON.stringify(body) ?? '';
}
