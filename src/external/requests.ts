import type {
  AskedCall,
  BuiltRequest,
  CallReply,
  CallRequest,
  OnChunk,
} from '@/lang/contracts/service';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { add_query } from '@/shared/url_parts';
import { PromiseClass } from '@/u/shared/async/k_async';
import { UnexpectedError, UserError } from '@/u/shared/errors';
import { round_all } from '@/u/shared/numbers';
import type { ExternalCall } from './ExternalCall';

/* For whoever makes calls himself: how a request is built, signed and sent. */

/** Gives the whole request; or what its call has built when there is nothing to send. */
export function build_request(
  call: ExternalCall,
  { prev, properties = {}, authentication }: AskedCall,
): PromiseClass<CallRequest> {
  // A call may have to fetch a file first.
  return new PromiseClass<CallRequest>(() => call.build(prev, properties)).then((built) => {
    if (built.dont_do_call || built.override_output) return built;
    const request = complete_request(call, built);
    const authenticator = call.get_authenticator();
    authenticator.add_shared_params_and_headers?.(request);
    const signed = authenticator.add_authentication(request, authentication);
    return new PromiseClass<CallRequest>(signed).then(data_into_address);
  });
}

/** With the address, and what the call says of all its requests. */
export function complete_request(call: ExternalCall, built: CallRequest): BuiltRequest {
  const { path, ...others } = built;
  const request = { ...others, url: others.url ?? '' };
  if (request.url && path) {
    throw new UnexpectedError(
      `call ${call.name} @build() call returned an object with both a url and a path: do one or the other`,
    );
  }
  request.url ||= `${call.get_property('base_url')}${path ?? ''}`;
  const data_type = call.get_property('data_type_for_ajax_call');
  if (data_type) request.dataType = data_type;
  const { custom_retry_handler = call.service.custom_retry_handler } = call;
  if (custom_retry_handler) request.custom_retry_handler = custom_retry_handler;
  if (call.get_property('return_type', true) === 'raw') request.encoding = null;
  request.method = (request.method ?? 'get').toLowerCase();
  return request;
}

function data_into_address(request: CallRequest): CallRequest {
  const { data, ...others } = request;
  if (!data || !/^(get|delete)$/i.test(request.method ?? 'get')) return request;
  return { ...others, url: add_query(request.url ?? '', data) };
}

/** Without a server between, a text comes as a JSON text, unless it tells of a failure. */
function as_received(reply: CallReply): CallReply {
  const { statusCode = 0, body } = reply;
  const is_granted = statusCode >= 200 && statusCode < 300;
  return is_granted ? { ...reply, body: JSON.parse(String(body)) } : reply;
}

/** Gives what the call makes of the reply. */
export function execute_built_request(
  call: ExternalCall,
  request: CallRequest,
  asked: AskedCall,
  stream_cb?: OnChunk,
  is_renewed = false,
): PromiseClass<AuthorValue> {
  if (request.dont_do_call) return new PromiseClass(() => refuse(call, request));
  if (request.override_output) {
    return new PromiseClass(() => {
      call.notify_value(request.results);
      return request.results;
    });
  }
  round_all(request);
  const sent = or_throw().http_request(request as BuiltRequest, stream_cb);
  return sent.then((received: CallReply) => {
    const reply = request.dataType === 'text' ? as_received(received) : received;
    const other_request = call.modify_and_retry?.(request, reply);
    if (other_request) return execute_built_request(call, other_request, asked, stream_cb);
    if (reply.statusCode !== UNAUTHORIZED || is_renewed) return read(call, asked, request, reply);
    // Refused, it has done nothing yet.
    return sign_anew(call, asked, request).then((signed) =>
      signed
        ? execute_built_request(call, signed, asked, stream_cb, true)
        : read(call, asked, request, reply),
    );
  });
}

const UNAUTHORIZED = 401;

/** Credentials may end at any time. Gives nothing when there are no others. */
function sign_anew(
  call: ExternalCall,
  { prev, properties = {}, authentication }: AskedCall,
  refused: CallRequest,
): PromiseClass<CallRequest | undefined> {
  const renewal = new PromiseClass(() => call.get_authenticator().renew?.(refused, authentication));
  return (
    renewal
      // Such a call wants to see how the service has refused it.
      .then(null, (error) => (call.wrap_error ? undefined : error))
      .then((is_renewed) =>
        is_renewed ? call.build_request(prev, properties, authentication) : undefined,
      )
  );
}

function read(
  call: ExternalCall,
  { properties = {} }: AskedCall,
  request: CallRequest,
  reply: CallReply,
): AuthorValue {
  if (!reply.statusCode && reply.code?.startsWith('E')) {
    throw new UnexpectedError(String(reply.body), { code: reply.code });
  }
  const return_type = call.get_property('return_type', true);
  const result = call.service.response_to_data(request, reply, return_type, call);
  const processed = call.extract_data(result, properties, reply, request);
  call.notify_value(processed);
  return processed;
}

/** A workflow fails for what is missing; data is absent, unless the request says otherwise. */
function refuse(call: ExternalCall, request: CallRequest): null {
  const is_action = call.service.get_action_calls().includes(call.name);
  if (!request.force_error_message && (!is_action || request.no_error)) return null;
  const text = `${or_throw().get_text('CORE', 'MISSING_INFO') ?? ''}${call.human}`;
  throw new UserError('MISSING_INFO', request.message ?? text);
}
