import { session_news, updateSessionUID } from '@/client/session_uid';
import client_config from '@/client_config';
import { recheck_uid } from '@/db/client_db_shared';
import type { AuthorValue } from '@/lang/contracts/values';
import type { WorkflowStartReply } from '@/lang/contracts/workflow_start';
import { Lib } from '@/lib';
import { limit_silence } from '@/lib/silence';
import { warn } from '@/logger';
import { type AjaxRequest, ajax } from '@/mobile/ajax';
import { offlineSupportEnabled } from '@/mobile/offline_support';
import { NOT_REACHED } from '@/shared/is_retryable';
import { rebuild_cookies } from '@/u/client_storage';
import { PromiseClass, WaitFor } from '@/u/shared/async/k_async';
import { LONGEST_TIMER } from '@/u/shared/async/keys';
import { AbortError, ensure_kestro_error, OwnerError, UnexpectedError } from '@/u/shared/errors';
import { UUID } from '@/u/shared/ids';
import { json_parse } from '@/u/shared/k_object';
import { on_native_app } from '@/u/shared/run_environment';
import { HttpHeaderName, HttpStatusCode } from './http_constants';
import type { LocationService } from './LocationService';
import { store_reply_cookies } from './reply_cookies';
import { body_text, request_options, type StreamClient } from './request_options';
import { type FailedRequest, media_type } from './response_error';
import { doubled, FIRST_DELAY, get_retry_after_millisecond } from './retry_delay';
import type { Ordered, Place, WaitsFor } from './send_order';
import { resolve_address, type ServerAddress } from './server_address';

export interface RequestOptions<T = AuthorValue> {
  // biome-ignore lint/suspicious/noExplicitAny: whoever asks knows which errors to expect.
  cb?: ((error: any, value?: T) => void) | null;
  /** Milliseconds before the second attempt; later waits double. */
  timeout?: number;
  /** Names the request in the server's log and in errors, the same for all attempts. */
  fiber_id?: string;
  /** Of the first attempt, in milliseconds since the epoch. */
  start_time?: number;
  stream_client?: StreamClient;
  abort_signal?: AbortSignal;
  /** Changes data: it reaches the server after those that were made before it, whatever that takes. */
  changes_data?: boolean;
  /** Of those that change data: it writes what a user has given into a field. */
  is_edit?: boolean;
  waits_for?: WaitsFor;
  /** Somebody signs in or out: whose the others are shows its reply. */
  changes_user?: boolean;
  /** Of those: somebody signs in. */
  signs_in?: boolean;
  /** Of one that waits for replies: whether it still needs them. If not, it waits for a while only. */
  needs_replies?: () => boolean;
  /** An earlier run of the app has left it. */
  comes_again?: boolean;
  /**
   * Of those that only read: milliseconds without a sign of it before it is asked for anew. A connection that has
   * died, as in a tunnel, may give neither a reply nor an error. The server may need so long, though, so it is
   * given twice as long each time.
   */
  longest_silence?: number;
  /** Of those that change data: the device keeps it until it is answered, and a failing server is no answer. */
  is_kept?: boolean;
  /** Before each attempt: the body with what has changed since it was made. */
  renew_body?: (body: string) => string;
  /** Whether somebody waits for what the reply tells: he hears soon that the server has failed. */
  is_awaited?: () => boolean;
}

/** As callers write them, not as they are sent. */
const SESSION_UID_ADDRESSES = ['server://workflow/start', 'server://user/hi'];

const {
  TooManyRequests,
  ServiceUnavailable,
  BadGateway,
  GatewayTimeout,
  UserSideNetworkError_0,
  UserSideNetworkError_12017,
} = HttpStatusCode;
const WITHOUT_NETWORK: number[] = [UserSideNetworkError_0, UserSideNetworkError_12017];
const RETRIED: number[] = [TooManyRequests, ServiceUnavailable, ...WITHOUT_NETWORK];
const RETRIED_ON_OWN_SERVER: number[] = [...RETRIED, BadGateway, GatewayTimeout];

/**
 * So often a request may fail alone before others overtake it, or it is given up if the server itself
 * fails in it: by its pauses, that takes a minute or more.
 */
const MOST_TIMES = 8;
/** Milliseconds for which somebody waits without a word, and after which he has gone on long ago. */
const LONGEST_SILENCE = 5000;
const HAS_GONE_ON = 20_000;
/** After so many failures who only reads hears of them. By the pauses, that takes some seconds. */
const MOST_FAILURES_OF_READER = 4;
/** The same as `longest_silence`, of those that change data: the server knows them when they come again. */
const SILENCE_OF_CHANGE = 8000;
/** Of all further attempts: on a bad road an answer may take longer than that. */
const NEXT_SILENCE_OF_CHANGE = 16_000;

type Silence = ReturnType<typeof limit_silence>;

/** What an attempt has met: no server that answers anybody, or one that fails in this request alone. */
type Fault = 'road' | 'request';

/** One request with all its attempts. Its promise settles once, when no further attempt follows. */
export class ServerRequest<T> implements Ordered {
  readonly promise: PromiseClass<T>;
  private readonly transport: LocationService;
  private readonly uri: string;
  private readonly method: string;
  private readonly data: unknown;
  /** As it was at the first attempt: the caller may have changed the data since. */
  private body?: string;
  private readonly fiber_id: string;
  private readonly start_time: number;
  private readonly abort_signal?: AbortSignal;
  private stream_client?: StreamClient;
  private longest_silence: number;
  private readonly only_reads: boolean;
  private readonly first_delay: number;
  /** Milliseconds until the next attempt, by what the last one has met. */
  private readonly delays: Record<Fault, number>;
  private sent?: AjaxRequest;
  private news_when_sent = 0;
  private next_attempt?: ReturnType<typeof setTimeout>;
  private readonly changes_data: boolean;
  /** Among those that change data. */
  private place?: Place;
  readonly is_edit: boolean;
  readonly waits_for?: WaitsFor;
  readonly changes_user: boolean;
  readonly signs_in: boolean;
  readonly needs_replies: () => boolean;
  readonly comes_again: boolean;
  private readonly is_kept: boolean;
  private readonly is_awaited: () => boolean;
  private readonly renew_body?: (body: string) => string;
  /** Attempts that the server could not answer, though it had answered others since the last one. */
  private times_passed_over = 0;
  private times_failed = 0;
  private answers_seen?: number;

  constructor(
    transport: LocationService,
    uri: string,
    method: string,
    data: unknown,
    options: RequestOptions<T>,
  ) {
    this.transport = transport;
    this.uri = uri;
    this.method = method;
    this.data = data;
    this.fiber_id = options.fiber_id ?? UUID();
    this.start_time = options.start_time ?? Date.now();
    this.first_delay = options.timeout ?? FIRST_DELAY;
    this.delays = { road: this.first_delay, request: this.first_delay };
    this.changes_data = !!options.changes_data;
    this.only_reads = !!options.longest_silence && !this.changes_data;
    this.longest_silence = this.changes_data ? SILENCE_OF_CHANGE : (options.longest_silence ?? 0);
    this.stream_client = options.stream_client;
    this.abort_signal = options.abort_signal;
    this.is_edit = !!options.is_edit;
    this.waits_for = options.waits_for;
    this.changes_user = !!options.changes_user;
    this.signs_in = !!options.signs_in;
    this.needs_replies = options.needs_replies ?? (() => true);
    this.comes_again = !!options.comes_again;
    this.is_kept = !!options.is_kept;
    this.is_awaited = options.is_awaited ?? (() => false);
    this.renew_body = options.renew_body;
    this.refuse_when_late();
    this.promise = new PromiseClass<T>(undefined, `${method} ${uri}`);
    if (options.cb) this.promise.callback(options.cb);
  }

  get streams(): boolean {
    return !!this.stream_client;
  }
  get is_hopeless(): boolean {
    return this.times_passed_over >= MOST_TIMES;
  }

  start(): void {
    const { abort_signal, transport } = this;
    if (this.changes_data) this.place = transport.send_order.join(this);
    abort_signal?.addEventListener('abort', this.abort);
    WaitFor(this.promise.ready_key(), () => {
      abort_signal?.removeEventListener('abort', this.abort);
      transport.cut_off.delete(this);
      if (this.place) transport.send_order.end(this.place);
    });
    if (abort_signal?.aborted) this.abort();
    else this.guarded(this.first_attempt)();
  }

  private first_attempt(): void {
    this.body = body_text(this.method, this.data, this.transport);
    this.set_off();
  }

  private readonly abort = (): void => {
    clearTimeout(this.next_attempt);
    this.promise.reject(new AbortError('Aborted'));
    this.sent?.abort();
  };

  private refuse_when_late(): void {
    const limit = (client_config.REQUEST_TTL * 2) / 3;
    if (!offlineSupportEnabled() && Date.now() - this.start_time > limit) {
      throw new OwnerError(NOT_REACHED);
    }
  }

  /** Whatever goes wrong on the way settles the promise: nobody waits for ever. */
  private guarded<A extends unknown[]>(step: (...args: A) => void): (...args: A) => void {
    return (...args) => {
      try {
        step.apply(this, args);
      } catch (error) {
        this.promise.reject(ensure_kestro_error(error));
      }
    };
  }

  /** At once, or when those for which it waits are answered. */
  private set_off(): void {
    this.next_attempt = undefined;
    if (this.place) this.transport.send_order.ask(this.place);
    else this.attempt();
  }

  send(): void {
    this.guarded(this.attempt)();
  }

  private attempt(): void {
    const { transport, method, fiber_id, stream_client, sent: last } = this;
    this.refuse_when_late();
    if (this.renew_body && this.body) this.body = this.renew_body(this.body);
    const address = resolve_address(this.uri, transport);
    const silence = this.longest_silence ? limit_silence(this.longest_silence) : undefined;
    const on_progress = silence && (() => this.hear(silence));
    const request_data = request_options(
      { address, method, body: this.body, fiber_id, stream_client, on_progress },
      transport,
    );
    const context = { uri: address.url, request_data, method, fiber_id };
    this.news_when_sent = session_news();
    this.answers_seen ??= transport.answers;
    const sent = ajax(address.url, request_data);
    this.sent = sent;
    // What becomes of an attempt in whose place another has gone is no news.
    sent.done(
      this.guarded((value, _status, reply) => {
        if (this.sent === sent) this.succeed(address, value, reply);
      }),
    );
    sent.fail(
      this.guarded((reply, status, error_text) => {
        if (this.sent === sent) this.fail(address, reply, status, error_text, context);
      }),
    );
    silence?.signal.addEventListener('abort', this.guarded(this.repeat));
    silence?.follow(sent);
    last?.abort();
  }

  private hear(silence: Silence): void {
    silence.renew();
    if (this.place) this.place.is_heard = true;
  }

  /** Nothing has been heard of the attempt for long. */
  private repeat(): void {
    if (this.place) {
      this.longest_silence = NEXT_SILENCE_OF_CHANGE;
      this.transport.send_order.send(this.place);
    } else {
      this.longest_silence *= 2;
      this.attempt();
    }
  }

  private succeed(address: ServerAddress, value: unknown, reply: AjaxRequest): void {
    if (address.on_own_server) {
      this.transport.set_server_reachable(true);
      this.transport.answers++;
      if (this.only_reads) this.transport.fails_readers = false;
      this.transport.hurry_cut_off();
      Lib()?.workflow?.debugger?.getRequestSize(address.url);
    }
    const stream_result = this.stream_client?.onEnd();
    const is_stream = this.stream_client && media_type(reply) === 'text/event-stream';
    const result = (is_stream ? stream_result : value) as T;

    store_reply_cookies(reply);
    if (SESSION_UID_ADDRESSES.includes(this.uri) && result) {
      // Of a server that was asked to stream, and didn't, the whole reply is a text.
      const told = typeof result === 'string' ? json_parse(result, true) : result;
      const { kestro_session_uid, has_signed = true } = told as WorkflowStartReply;
      // Somebody may have signed in since this was sent.
      const is_outdated = this.news_when_sent !== session_news();
      if (this.changes_user || !is_outdated) {
        updateSessionUID(kestro_session_uid, this.changes_user && has_signed);
      }
    }
    rebuild_cookies();
    // Whoever reads the reply finds the user that it speaks of.
    recheck_uid(() => this.promise.resolve(result), this.uri);
  }

  private fail(
    address: ServerAddress,
    reply: AjaxRequest,
    status: number,
    error_text: string,
    context: FailedRequest,
  ): void {
    // It was given up meanwhile.
    if (this.promise.inspect().state !== 'pending') return;
    const page = reply.getResponseHeader('x-kestro-change-page');
    // A phone has no page to leave: there the reply is a failure like others.
    if (page && !on_native_app()) {
      this.transport.leave_for(page);
      return;
    }
    store_reply_cookies(reply);
    rebuild_cookies();
    recheck_uid();

    const { on_own_server } = address;
    const is_answer = status >= 400 && status <= 599;
    const has_reply = !WITHOUT_NETWORK.includes(status);

    const { answers, cut_off, send_order } = this.transport;
    const is_passed_over = has_reply && answers > (this.answers_seen ?? 0);
    this.answers_seen = answers;
    if (is_passed_over) this.times_passed_over++;
    if (on_own_server) this.transport.set_server_reachable(is_answer || is_passed_over);
    if (is_answer) this.times_failed++;
    const has_failed = on_own_server && this.may_outlast(reply, context);
    // What changes data is not lost to the login page of a hotel, which answers in the server's place. A firewall
    // that lets the others through won't let this one through either.
    const is_cut_off = !has_reply || (this.changes_data && !is_answer && !this.is_hopeless);
    const may_hurry = !is_passed_over && !reply.getResponseHeader(HttpHeaderName.RetryAfter);
    if ((is_cut_off || has_failed) && may_hurry) cut_off.add(this);
    else cut_off.delete(this);
    const is_retried = (on_own_server ? RETRIED_ON_OWN_SERVER : RETRIED).includes(status);
    if (is_cut_off || is_retried || has_failed) {
      if (status === 0 && error_text) {
        warn(new UnexpectedError('Bad request not sent', { status: error_text }));
      }
      this.retry_after(is_passed_over ? 'request' : 'road', reply);
      if (this.place) send_order.rest(this.place);
      // Those behind this one wait, so perhaps nobody else would find out whether the server is well.
      if (this.place && has_reply) Lib()?.user?.beat();
      return;
    }
    this.stream_client?.onEnd();
    if (failed_in_proxy(reply) && this.delays.road < 2000) {
      this.stream_client = undefined;
      this.retry_after('road', reply);
      return;
    }
    const error = on_own_server
      ? this.transport.response_to_error(reply, context)
      : new UnexpectedError(message_of(reply.responseText));
    const has_server_failed = status >= 500 && error instanceof UnexpectedError;
    if (this.only_reads && has_server_failed) this.transport.fails_readers = true;
    this.promise.reject(error);
  }

  /**
   * A server that fails may soon be well again: it restarts, or its disk is full. What was done here is
   * not lost to that, unless it answers others all the while. Nor does a list stay away for one failure.
   */
  private may_outlast(reply: AjaxRequest, context: FailedRequest): boolean {
    // While it restarts, a proxy may say in its place that there is no such address, or nobody to ask.
    if ((reply.status < 500 && !this.is_kept) || !this.has_time()) return false;
    // Of what it refuses it tells why.
    return this.transport.response_to_error(reply, context) instanceof UnexpectedError;
  }

  private has_time(): boolean {
    // A server that has too much to do would get several times as much from all who look at lists.
    if (this.only_reads) {
      return !this.transport.fails_readers && this.times_failed < MOST_FAILURES_OF_READER;
    }
    if (!this.is_kept || this.times_passed_over >= MOST_TIMES) return false;
    const age = Date.now() - this.start_time;
    return !this.is_awaited() || age <= LONGEST_SILENCE || age >= HAS_GONE_ON;
  }

  /** The device has a network again, or soon will: so if this attempt fails, the next comes early. */
  try_again(): void {
    this.delays.road = this.first_delay;
    if (this.next_attempt === undefined) return;
    clearTimeout(this.next_attempt);
    this.guarded(this.set_off)();
  }

  private retry_after(fault: Fault, reply: AjaxRequest): void {
    const delay = get_retry_after_millisecond(reply, this.delays[fault]);
    this.delays[fault] = doubled(delay);
    this.next_attempt = setTimeout(this.guarded(this.set_off), Math.min(delay, LONGEST_TIMER));
  }
}

const failed_in_proxy = ({ status, responseText }: XMLHttpRequest): boolean =>
  status === 524 || status === 12019 || responseText.includes('Chrome Data Compression Proxy');

function message_of(text: string): string {
  try {
    const value: unknown = JSON.parse(text);
    return typeof value === 'string' ? value : text;
  } catch {
    return text;
  }
}
