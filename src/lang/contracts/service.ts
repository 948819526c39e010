import type { CallStreamClient } from '@/external/streams/CallStreamClient';
import type { AppNode } from '@/lang/nodes';
import type { PromiseClass } from '@/u/shared/async/k_async';
import type { ActionDefinition } from './action';
import type { EvalContext } from './context';
import type { ElementDefinition } from './element_definition';
import type { EventDefinition } from './event';
import type { FieldNames } from './fields';
import type { KtypePlugin } from './ktype';
import type { CallStream } from './stream';
import type { AuthorValue, StoredJSON } from './values';

/*
 * An outside service, its calls, and what signs them. The phone and the app's server run the same
 * classes (`external/`): the phone names a call and its properties (`./api_call`), the server builds
 * the request, signs it and makes it, through its own `Lib().http_request`.
 */

type Properties = Record<string, AuthorValue>;
/** Some members may be given as they are, or by a function that is asked each time. */
type Given<T> = T | (() => T);

/** What a concrete service says of itself. `ExternalService` answers everything else from it. */
export interface ServiceDefinition {
  /** The service's id. */
  name: string;
  version?: string;
  /** The name that people read. */
  human: string;
  /** One for all calls, or one for each API and kind. */
  authenticator: Authenticator | ((api_id?: string | null, kind?: string) => Authenticator);
  /** The credentials that the app's settings hold, as "service_key". */
  keys?: Given<Record<string, ServiceKey>>;
  key_names?(): string[];
  /** The data types that it brings, by their names within the service. */
  values?: Given<Record<string, KtypePlugin>>;
  /** Finds one of them without making all. */
  single_ktype?(name: string): KtypePlugin | null | undefined;
  calls?: Given<Record<string, CallClass>>;
  /** An unknown call is nothing, instead of an error. */
  dynamic_calls?: boolean;
  actions?: Given<Record<string, ActionDefinition>>;
  events?: Given<Record<string, AuthorValue>>;
  elements?: Given<Record<string, AuthorValue>>;

  // What it offers to apps: names of its values and calls.
  public_values?: Given<string[]>;
  public_calls?: Given<string[]>;
  /** They tell something about the signed-in user. */
  user_calls?: Given<string[]>;
  action_calls?: Given<string[]>;
  server_actions?: Given<AuthorValue[]>;
  oauth_providers?: Given<Array<string | { id: string; display: string }>>;
  file_upload?: AuthorValue;
  _is_video_service?: boolean;

  // Failures.
  /** The error that stands for one of a request. */
  handle_request_failures?(error: unknown): unknown;
  /** For the app's owner; nothing when the reply is no refusal, or has no words of its own. */
  get_error_message?(reply: CallReply, call: Call): string | null | undefined;
  /** What passes by itself is told as "temporarily unavailable". */
  not_production_critical?: boolean;
  /** A refusal may come with status 200. */
  errors_on_200?: boolean;

  is_testing?(): boolean;
  notify_call_was_hashed?(hash: string, properties: Properties): void;
  [member: string]: AuthorValue;
}

export interface ServiceKey {
  /** "client_safe" keys stand in the app's public settings, others in its private ones. */
  type?: string;
  caption?: string;
  default?: AuthorValue;
  optional?: boolean;
  editor?: string;
}

/** What others ask of a service. */
export interface Service extends ServiceDefinition {
  get_call(name: string | null | undefined): Call | undefined;
  get_authenticator(api_id?: string | null, kind?: string): Authenticator;
  get_ktype(name: string): KtypePlugin | null | undefined;
  get_ktypes(): Record<string, KtypePlugin>;
  /** By whole names: "service-name". */
  get_action(type_name: string): ActionDefinition | null;
  get_event(type_name: string): EventDefinition | null;
  get_element(type_name: string, anew?: boolean): ElementDefinition | null;
  get_key(name: string, app_version?: AuthorValue, may_lack?: boolean): AuthorValue;
  get_public_ktypes(): string[];
  get_public_calls(): string[];
  get_user_calls(): string[];
  get_action_calls(): string[];
  response_to_data(
    request: CallRequest,
    reply: CallReply,
    data_type?: string | null,
    call?: Call,
    wraps_errors?: boolean,
  ): AuthorValue;
}

export type CallClass = new (service: AuthorValue) => Call;

/** One call of a service: what a concrete class says, and what others ask of it. */
export interface Call {
  service: Service;
  name: string;
  human: string;
  /** "service-call". */
  full_name: string;
  service_name: string;
  /** Of one item of the result. */
  ktype_id: string;
  is_list?: boolean;
  is_stream?: boolean;
  field_names?: FieldNames;
  skip_property_security?: boolean;

  /** The request, before the service's address and credentials are added. */
  build(prev: AuthorValue, properties: Properties): CallRequest | PromiseClass<CallRequest>;

  get_ktype_id(): string;
  is_authenticated(): boolean;
  /** Whether a phone leaves the call to the app's server. */
  must_proxy(): boolean;
  get_property(name: string, may_lack?: boolean): AuthorValue;

  /**
   * For expressions: gives the result, or waits for it as every read does. Results are kept, and
   * shared by all who ask the same.
   */
  execute(
    prev: AuthorValue,
    properties: Properties,
    authentication?: AuthorValue,
    raw?: StoredJSON,
    context?: EvalContext,
  ): AuthorValue;
  /** Makes the call now, and keeps nothing. */
  execute_async(
    prev: AuthorValue,
    properties: Properties,
    authentication?: AuthorValue,
    call_location?: ReadLocation,
    context?: EvalContext,
  ): PromiseClass<AuthorValue>;
  _execute_async(asked: AskedCall): PromiseClass<CallOutcome>;
  /**
   * For the app's server: makes a call that streams. The stream is told of the properties, of each
   * piece and of the end, beginning with the first piece; what fails before that is only thrown.
   * The outcome holds the finished value.
   */
  handle_fetch_stream(asked: AskedCall, stream: CallStream): PromiseClass<CallOutcome>;
}

/** One call with all that it is made with. */
export interface AskedCall {
  prev?: AuthorValue;
  properties?: Properties;
  authentication?: AuthorValue;
  call_location?: ReadLocation;
  context?: EvalContext;
  /** Reads a reply that comes piece by piece: for a phone, whose server makes the call. */
  stream_client?: CallStreamClient;
  /** The same for whoever makes the call himself. */
  stream_cb?: OnChunk;
}

/** The expression that reads a call, and the node of the definition that is evaluated. */
export interface ReadLocation {
  current_eval_node?: AppNode | null;
  _raw?: StoredJSON;
}

/**
 * For the app's server, as the lib's `make_call`: makes the call that an expression reads, and gives
 * its outcome at once, or throws what the server's evaluation waits by. Nothing of it is kept here.
 */
export type MakeCall = (call: Call, asked: AskedCall) => CallOutcome;

/** What else only the app's server can do for calls: the lib's `call_host`, absent on the phone. */
export interface CallHost {
  /** Keeps what a service sent as a file of the app, and gives its address. */
  store_file(file: StoredReply): string;
  /** As a tree of records: each element a list of those of its name, attributes under "$". */
  parse_xml(text: string): AuthorValue;
  /** Signs by RSA and SHA-256, as Base64 for addresses; the key is a PEM text. */
  sign(text: string, private_key: string): string;
  set_private_setting(name: string, value: string): void;
  /** Keeps a small text for the time of a login; without one, gives what is kept. */
  small(key: string, value?: string): string | undefined;
  /** Keeps the tokens of a user's account at a service; without new ones, gives what is kept. */
  login_tokens(account: string, tokens?: LoginTokens): LoginTokens | undefined;
}

export interface LoginTokens {
  access_token: string;
  /** Gets new ones of both when the first has ended. */
  refresh_token?: string;
}

export interface StoredReply {
  name: string;
  content_type?: string;
  body: Uint8Array;
  appname: string;
  app_version: string;
}

export interface CallOutcome {
  ret: AuthorValue;
  /** Those that the call was made with. */
  properties: Properties;
}

/** A request to an outside service, as `Lib().http_request` takes it. */
export interface CallRequest {
  /** "get" when absent. */
  method?: string;
  url?: string;
  /** Below the service's `base_url`, in place of `url`. */
  path?: string;
  headers?: Record<string, string>;
  /** Of "get" and "delete" it joins the address; it is the body of others. */
  data?: AuthorValue;
  /** Joins the address. */
  qs?: Record<string, unknown>;
  /** Sent as it stands. */
  body?: AuthorValue;
  formData?: Record<string, AuthorValue>;
  /** A client's certificate and its private key, as PEM texts. */
  cert?: string;
  key?: string;
  /** Null asks for the reply's bytes. */
  encoding?: string | null;
  /** Milliseconds. */
  timeout?: number;
  max_retries?: number;
  /** Repeated only when it can't have been carried out: without a connection, or on 429 or 503. */
  only_once?: boolean;
  custom_retry_handler?: (reply?: CallReply, error?: unknown) => boolean;
  dataType?: string;
  no_user_agent?: boolean;

  /** No request is made: something is missing, which `message` tells. */
  dont_do_call?: boolean;
  message?: string;
  /** Then an action doesn't fail for it, and data fails with `force_error_message`. */
  no_error?: boolean;
  force_error_message?: boolean;
  /** No request is made: `results` are there already. */
  override_output?: boolean;
  results?: AuthorValue;
  [member: string]: AuthorValue;
}

export interface CallReply {
  /** 0 when there was no reply. */
  statusCode: number;
  /** Then the network's word for why: "ECONNREFUSED". */
  code?: string;
  statusMessage?: string;
  /** By lower-case name. */
  headers?: Record<string, string>;
  /** Bytes when the request's `encoding` was null. */
  body: string | Uint8Array | null;
}

/** Told each piece of a successful reply's body as it comes; a piece may end within a letter. */
export type OnChunk = (chunk: string | Uint8Array) => void;

/** What `Lib().http_request` is. Never rejected for a refusal: callers read the status. */
export type HttpClient = (
  request: BuiltRequest | PromiseClass<BuiltRequest>,
  on_chunk?: OnChunk,
) => PromiseClass<CallReply>;

/** A request that can be sent. */
export interface BuiltRequest extends CallRequest {
  url: string;
}

/** What signs the requests of a service. */
export interface Authenticator {
  /** Set by whoever makes the authenticator. */
  _service?: Service;
  /** Under this name a user's own credentials are kept. */
  id(): string;
  /** Whether only the app's server may sign. */
  must_proxy(): boolean;
  is_authenticated(): boolean;
  is_user_credentials(): boolean;
  add_authentication(
    request: CallRequest,
    authentication?: AuthorValue,
  ): CallRequest | PromiseClass<CallRequest>;
  /**
   * The service refuses what the request was signed with. Tells whether the same request may now be
   * signed with something else.
   */
  renew?(request: CallRequest, authentication?: AuthorValue): PromiseClass<boolean>;
  /** What all requests of an API have in common. */
  add_shared_params_and_headers?(request: CallRequest): void;
  /** Texts that an error must not show. */
  get_values_to_sanitize(): string[];
  /** Adds its own keys to those of the service. */
  add_generic_authenticator_keys?(keys: Record<string, ServiceKey>): void;
  [member: string]: AuthorValue;
}
