/*
 * Turns the stored definition of a call into a class that the service can instantiate. What
 * depends only on the definition, such as the type of the result and whether a browser may make
 * the call, is worked out once in make_class and closed over by the class. An instance then builds
 * its request with generate_request_from_call_data and hands the reply to post_processing. The
 * presence of a base decides between the API connector and a plugin, which changes the ids and
 * where absent values are looked up.
 */
import { IGNORE_FIELD } from '@/constants/apiconnectorbase';
import { TEXT_STREAM_KTYPE } from '@/constants/streams';
import { ExternalCall } from '@/external/ExternalCall';
import { hide_secrets, SHORTEST_KEY } from '@/external/hide_secrets';
import { getPlainStreamDef } from '@/external/streams/stream_defs';
import type { ApiCallDefinition } from '@/lang/contracts/api_definition';
import type { Authenticator, CallReply, CallRequest } from '@/lang/contracts/service';
import type { StreamProcessorDef } from '@/lang/contracts/stream';
import type { AuthorValue } from '@/lang/contracts/values';
import { api_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import type { PromiseClass } from '@/u/shared/async/k_async';
import { on_client, on_native_app } from '@/u/shared/run_environment';
import { BROWSER_DATA_TYPES, can_be_in_browser } from './can_be_in_browser';
import { generate_request_from_call_data } from './generate_request';
import type { MissingValue } from './parameter_values';
import { PARAMETER_GROUPS, parameters_of } from './parameters';
import post_processing from './post_processing';

/** A call counts from the time when its author has seen a reply, or said that there is none to see. */
export const is_call_initialized = ({ initialized, no_types }: ApiCallDefinition): boolean =>
  !!initialized || !!no_types;

/** The ids of those of a kind, in the order that their author gave them. */
export const ids_in_order = (
  calls: ReadonlyArray<readonly [id: string, call: ApiCallDefinition]>,
  kind: 'data' | 'action',
): string[] =>
  calls
    .filter(([, call]) => call.publish_as === kind && is_call_initialized(call))
    .map(([id, { rank }], position) => ({ id, rank: rank ?? position }))
    .sort((a, b) => a.rank - b.rank)
    .map(({ id }) => id);

/**
 * Replies of these data types are handed on unparsed. The ones in SIMPLE also name a type of their
 * own, which serves as the result's type when the author keeps no types; XML has none and gives
 * 'null'.
 */
const RAW: readonly unknown[] = ['XML', 'image', 'file', 'text', 'stream', 'number'];
const SIMPLE: readonly unknown[] = ['image', 'text', 'number', 'file'];

/**
 * The class of a call that its definition describes. With a base it belongs to the API connector,
 * without one to a plugin.
 */
export function get_call_from_raw(
  call_id: string,
  call?: ApiCallDefinition | null,
  display_name?: string,
  base?: string,
) {
  return call ? make_class(call_id, call, display_name, base) : undefined;
}

function make_class(
  call_id: string,
  call: ApiCallDefinition,
  display_name?: string,
  base?: string,
) {
  const { api_id, data_type, no_types } = call;
  const key = base ? `${api_id}.${call_id}` : call_id;
  // The id must differ between the two owners: for API A and call B it is made from base.A.B in
  // the connector and from A.plugin_api.B in a plugin.
  const own_type = api_type(base ? `${base}.${key}` : `${api_id}.plugin_api.${key}`);
  // The author's wish is not enough: the call must also qualify by its data type, headers and
  // secrets. Null stands for the API here, so only the call's own definition is judged. In the
  // native app the call is proxied in any case.
  const in_browser = !!call.in_browser && can_be_in_browser(null, call) && !on_native_app();
  const result_type = type_of_result(call, own_type);
  const stored_stream = no_types ? undefined : call.types?.[key];

  return class extends ExternalCall {
    /** Two calls with the same definition are one. */
    readonly call_raw_data = call;
    override readonly human = `${call.api_human} - ${call.name}`;
    override readonly _must_proxy = !in_browser;
    override readonly ktype_id = result_type;
    /**
     * A result of type 'null' has no items, so it is not a list even if the definition says so.
     */
    override readonly is_list = !!call.is_list && result_type !== 'null';
    readonly category = 'plugins';
    override readonly doc_link = call.doc_link;
    override readonly get_headers = call.get_headers;
    override readonly wrap_error = call.wrap_error;
    readonly return_type = no_types || RAW.includes(data_type) ? 'raw' : 'json';
    override readonly is_stream = data_type === 'stream';
    override readonly stream_processor_def = (stored_stream ??
      getPlainStreamDef()) as StreamProcessorDef;
    /**
     * The class can be made on the server too, where no browser reads the reply; there this stays
     * undefined.
     */
    readonly data_type_for_ajax_call =
      in_browser && on_client() ? BROWSER_DATA_TYPES.get(data_type) : undefined;

    override get can_be_used_as_action(): boolean {
      return call.publish_as === 'action';
    }
    get parameters() {
      return parameters_of(call, !!base);
    }
    /** What an error must not show. */
    get_values_to_sanitize(): unknown[] {
      // Private entries are gathered from all parameter groups, and their values join those that
      // the authenticator names. A group that the definition lacks counts as empty.
      const entries = PARAMETER_GROUPS.flatMap((group) => Object.values(call[group] ?? {}));
      const secrets = entries.filter((entry) => entry.private).map(({ value }) => value);
      return [...this.get_authenticator().get_values_to_sanitize(), ...secrets];
    }
    override get_authenticator(): Authenticator {
      return this.service.get_authenticator(api_id);
    }
    override build(_prev?: AuthorValue, values?: AuthorValue): PromiseClass<CallRequest> {
      const from_plugin: MissingValue = ({ param_id, type, miss_ok }) => {
        // Shared settings belong to the whole API, so their names leave out the call's id:
        // shared_headers with the parameter k gives shared_headers_k, while headers in call B
        // gives B_headers_k.
        const setting = type.startsWith('shared_') ? type : `${call_id}_${type}`;
        return this.get_key(`${setting}_${param_id}`, null, miss_ok);
      };
      const missing_value = base ? undefined : from_plugin;
      return generate_request_from_call_data(call, values, display_name, missing_value);
    }
    override post_processing(
      result: AuthorValue,
      properties: AuthorValue,
      reply: CallReply,
      request: CallRequest,
    ): AuthorValue {
      const { url: passed_url, api_human, name, get_headers, wrap_error } = call;
      return post_processing(properties, reply, request, {
        data_type,
        passed_url,
        api_human,
        name,
        get_headers,
        wrap_error,
        is_stream: this.is_stream,
        returned_an_error: result?.body?.returned_an_error,
        // The arrow function keeps `this` bound to the call, by which hide_secrets knows whose
        // secrets to hide in the quoted text.
        quote: (text) => hide_secrets(text, this, SHORTEST_KEY),
      });
    }
  };
}

function type_of_result(call: ApiCallDefinition, own_type: string): string {
  const { data_type, no_types } = call;
  // Streams come first because they have a type even without stored types, where the next line
  // would give 'null'.
  if (data_type === 'stream') return no_types ? TEXT_STREAM_KTYPE : own_type;
  if (no_types) return SIMPLE.includes(data_type) ? (data_type as string) : 'null';
  // ret_ktype goes before ret_value. A simple type such as text is used directly; one that is not
  // simple gives way to the call's own type.
  const told = call.ret_ktype ?? call.ret_value;
  if (told === IGNORE_FIELD) return 'null';
  return told && is_simple(told) ? told : own_type;
}

function is_simple(ktype_id: string): boolean {
  // A stored id may name a type that cannot be looked up. That counts as not simple, so
  // type_of_result falls back to the call's own type instead of failing.
  try {
    return !!ktypes.get(ktype_id).plugin.is_simple;
  } catch {
    return false;
  }
}
