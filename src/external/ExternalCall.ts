import type { EvalContext } from '@/lang/contracts/context';
import type {
  AskedCall,
  Authenticator,
  Call,
  CallOutcome,
  CallReply,
  CallRequest,
  ReadLocation,
} from '@/lang/contracts/service';
import type { CallStream, StreamProcessorDef } from '@/lang/contracts/stream';
import type { AuthorValue, StoredJSON } from '@/lang/contracts/values';
import { get_current_eval_node } from '@/lang/evaluation/eval_node_state';
import { list_type } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import { PromiseClass } from '@/u/shared/async/k_async';
import { UnexpectedError } from '@/u/shared/errors';
import { extract_from_object } from '@/u/shared/k_object';
import { invalidate_call_results, read_call } from './call_results';
import type { ExternalService } from './ExternalService';
import { failure_of_request } from './failure_of_request';
import { fetch_stream } from './fetch_stream';
import { proxy_request } from './proxy_request';
import { build_request, execute_built_request } from './requests';
import { same_user } from './same_user';

type Properties = Record<string, AuthorValue>;

/** Of these a call may know nothing, and neither may its service. */
const OPTIONAL: ReadonlySet<string> = new Set([
  'data_type_for_ajax_call',
  'skip_property_security',
]);

/** What the class of a call may say beside what `Call` names. */
interface CallMembers extends Call {
  service: ExternalService;
  stream_processor_def: StreamProcessorDef;
  /** The call's own answer to `must_proxy`. */
  _must_proxy?: boolean;
  /** Replaces keys of the service. */
  override_key?: Record<string, AuthorValue>;
  /** Leads to the data within the result. */
  data_container?: string[];
  /** The items lack fields that a call for one of them brings; or they are no longer true. */
  partial?: boolean;
  invalidate?: boolean;
  doc_link?: string;
  get_headers?: boolean;
  wrap_error?: boolean;
  custom_retry_handler?: CallRequest['custom_retry_handler'];
  generate_server_properties?: AuthorValue;
  post_processing?(
    result: AuthorValue,
    properties: Properties,
    reply: CallReply,
    request: CallRequest,
  ): AuthorValue;
  /** Gives a request to be made in place of one that was answered so. */
  modify_and_retry?(request: CallRequest, reply: CallReply): CallRequest | undefined;
  [member: string]: AuthorValue;
}

// Fields of the class would hide the getters of those that extend it.
export interface ExternalCall extends CallMembers {}

/**
 * One call of an outside service. Each has a class of its own, which says what the request is and
 * what the reply means; how it is made, kept and followed is told here. Code that comes with an app
 * extends it.
 */
// biome-ignore lint/suspicious/noUnsafeDeclarationMerging: what a class leaves out is absent, as its type says.
export class ExternalCall {
  constructor(service: ExternalService) {
    this.service = service;
  }

  display(): string {
    return this.human;
  }
  get_ktype_id(): string {
    return this.is_list ? list_type(this.ktype_id) : this.ktype_id;
  }
  get_value_kestro_null(): AuthorValue {
    return ktypes.get(this.get_ktype_id()).get_kestro_null();
  }
  get_authenticator(): Authenticator {
    return this.service.get_authenticator();
  }
  is_authenticated(): boolean {
    return !!this.get_authenticator().is_authenticated();
  }
  must_proxy(): boolean {
    return this._must_proxy ?? this.get_authenticator().must_proxy();
  }
  get_key(name: string, app_version?: AuthorValue, may_lack?: boolean): AuthorValue {
    return this.override_key?.[name] || this.service.get_key(name, app_version, may_lack);
  }
  /** The call's own, or the service's for all its calls. */
  get_property(name: string, may_lack = false): AuthorValue {
    const owner = [this, this.service].find((one: AuthorValue) => one[name]) as AuthorValue;
    if (owner) return typeof owner[name] === 'function' ? owner[name]() : owner[name];
    if (may_lack || OPTIONAL.has(name)) return null;
    throw new UnexpectedError(`call ${this.human} missing property ${name}`);
  }
  get can_be_used_as_action(): boolean {
    return !!(this.constructor as AuthorValue).can_be_used_as_action;
  }
  get_doc_link(): string | undefined {
    return this.doc_link;
  }

  execute(
    prev: AuthorValue,
    properties: Properties,
    authentication?: AuthorValue,
    raw?: StoredJSON,
    context?: EvalContext,
  ): AuthorValue {
    const call_location = { current_eval_node: get_current_eval_node(), _raw: raw };
    const asked: AskedCall = { prev, properties, authentication, call_location, context };
    const { make_call } = or_throw();
    return make_call ? make_call(this, asked).ret : read_call(this, asked);
  }
  execute_async(
    prev: AuthorValue,
    properties: Properties,
    authentication?: AuthorValue,
    call_location?: ReadLocation,
    context?: EvalContext,
  ): PromiseClass<AuthorValue> {
    const asked = { prev, properties, authentication, call_location, context };
    return this._execute_async(asked).then((outcome) => outcome?.ret);
  }
  _execute_async(asked: AskedCall): PromiseClass<CallOutcome> {
    const { prev, properties = {}, authentication, stream_cb } = asked;
    if (!or_throw().make_call && this.must_proxy()) {
      const is_same_user = same_user();
      return new PromiseClass<CallOutcome>(() => this.proxy_request(asked)).then((outcome) => {
        if (is_same_user()) this.notify_value(outcome?.ret);
        return outcome;
      });
    }
    return this.build_request(prev, properties, authentication)
      .then((request) => execute_built_request(this, request, asked, stream_cb))
      .then(
        (ret) => ({ ret, properties }),
        (error) => failure_of_request(this, asked, error),
      );
  }
  build_request(
    prev: AuthorValue,
    properties: Properties,
    authentication?: AuthorValue,
  ): PromiseClass<CallRequest> {
    return build_request(this, { prev, properties, authentication });
  }
  proxy_request(asked: AskedCall): PromiseClass<CallOutcome> {
    return proxy_request(this, asked);
  }
  handle_fetch_stream(asked: AskedCall, stream: CallStream): PromiseClass<CallOutcome> {
    return fetch_stream(this, asked, stream);
  }

  extract_data(
    result: AuthorValue,
    properties: Properties,
    reply: CallReply,
    request: CallRequest,
  ): AuthorValue {
    let data = this.post_processing
      ? this.post_processing(result, properties, reply, request)
      : result;
    if (this.data_container) data = extract_from_object(data, this.data_container);
    const { plugin } = ktypes.get(this.ktype_id);
    const extract = (item: AuthorValue) => plugin.extract?.(item) ?? item;
    return Array.isArray(data) ? data.map(extract) : extract(data);
  }
  /** Tells the data type of each item: it may keep them. A server has many users, and keeps none. */
  notify_value(value: AuthorValue): void {
    if (!value || or_throw().make_call) return;
    const { plugin } = ktypes.get(this.ktype_id);
    for (const item of Array.isArray(value) ? value : [value]) plugin.notify?.(item, this);
  }

  /** Whoever reads these calls makes them again. */
  static invalidate_client_side_calls(hashes: readonly string[] = []): void {
    invalidate_call_results(hashes);
  }
}
