/*
 * Describes a call as plain data, posts it to the app's server and turns the reply into a result
 * with the properties it holds for. The context is serialized first, then the request is built,
 * and in_turn decides when it is sent. Streamed replies take their properties from the stream's
 * metadata; others carry them along and pass through check_timezone.
 */
import { dehydrate_tree } from '@/db/hydrate';
import type { ProxyCallReply, ProxyCallRequest } from '@/lang/contracts/api_call';
import type { AskedCall, CallOutcome } from '@/lang/contracts/service';
import type { AuthorValue } from '@/lang/contracts/values';
import { serialize_context } from '@/lang/evaluation/context_serializer';
import { or_throw } from '@/lib';
import { info } from '@/logger';
import { PromiseClass } from '@/u/shared/async/k_async';
import { UnexpectedError } from '@/u/shared/errors';
import { is_record } from '@/u/shared/k_object';
import { is_edit_mode, is_plugin_edit_mode } from '@/u/shared/run_environment';
import type { ExternalCall } from './ExternalCall';
import { in_turn } from './turns';

/**
 * Taken once, when the module is loaded, so all requests of a session carry the same value.
 */
const page_load_time = Date.now();

/** Has the app's server make the call, which holds the service's keys. */
export function proxy_request(call: ExternalCall, asked: AskedCall): PromiseClass<CallOutcome> {
  const { stream_client } = asked;
  return context_for_server(call, asked).then((context) => {
    // Built once, outside post: in_turn starts post when there is room, and a call sent again
    // carries the same description.
    const request = describe(call, asked, context);
    const post = (abort_signal: AbortSignal) =>
      or_throw().location.post('server://apiservice/doapicallfromserver', request, null, {
        stream_client,
        abort_signal,
      });
    return in_turn<AuthorValue>(call, post).then((reply) => {
      if (!stream_client?.is_streamed) {
        return check_timezone(typeof reply === 'string' ? JSON.parse(reply) : reply, request);
      }
      // Without other word from the server, these are the ones that it was given.
      const { properties = request.properties ?? {} } = stream_client.handler.metadata;
      return { ret: reply, properties };
    });
  });
}

function context_for_server(
  call: ExternalCall,
  { call_location, context = {} }: AskedCall,
): PromiseClass<ProxyCallRequest['serialized_context']> {
  // In these cases the server gets the bare flag instead of the context, and a missing _raw is no
  // error.
  if (call.get_property('skip_property_security') || call.generate_server_properties) {
    return new PromiseClass({ skip_property_security: true as const });
  }
  const { _raw, current_eval_node } = call_location ?? {};
  if (!_raw && !context.constraint_messsage) {
    throw new UnexpectedError('Missing _raw in proxy_request', {
      current_eval_node: current_eval_node?.json._path(),
    });
  }
  return serialize_context(context, current_eval_node);
}

function describe(
  call: ExternalCall,
  { prev, properties, authentication, call_location, context }: AskedCall,
  serialized_context?: ProxyCallRequest['serialized_context'],
): ProxyCallRequest {
  const { app, current_timezone, location } = or_throw();
  const { service } = call;
  // Live objects can't travel: trees are dehydrated, and the node being evaluated goes as its
  // path. If there is no serialized context, a mark says so in its place.
  return {
    timezone_string: current_timezone(),
    service_name: service.name,
    version: service.version,
    call_name: call.name,
    prev: dehydrate_tree(prev),
    properties: dehydrate_tree(properties),
    authentication,
    call_location: {
      _raw: call_location?._raw,
      current_eval_node: call_location?.current_eval_node?.json._path(),
      page_name: location.get_underlying_page(),
      page_id: context?.element?.root_instance()?.element_id(),
    },
    serialized_context: serialized_context ?? { error_serializing_context: true },
    page_load_time,
    app_last_change: is_edit_mode() || is_plugin_edit_mode() ? 'edit' : String(app().last_change()),
    ret_properties: true,
  };
}

const ZONE_ARRIVED = '__kestro_tz_string_in_body';

/** The server tells within the result whether it has got the time zone. Nobody else reads that. */
function check_timezone(reply: ProxyCallReply, request: ProxyCallRequest): ProxyCallReply {
  const { ret } = reply;
  // A ret that is null, a text or a record without the mark leaves the reply as it is.
  if (!is_record(ret) || !(ZONE_ARRIVED in ret)) return reply;
  // Only an explicit false is logged. Either way the mark is removed below.
  if (ret[ZONE_ARRIVED] === false) {
    const { service_name, call_name } = request;
    info('doapicall request made attempting to pass in tz string and failed!', {
      appname: or_throw().appname(),
      attempted_request: { service_name, call_name },
    });
  }
  // Changes the reply in place, so { title: 'Emma', __kestro_tz_string_in_body: true } is read as
  // { title: 'Emma' }.
  delete ret[ZONE_ARRIVED];
  return reply;
}
