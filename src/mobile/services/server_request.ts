import { session_news, updateSessionUID } from '@/client/session_uid';
import client_config from '@/client_config';
import { recheck_uid } from '@/db/client_db_shared';
import type { AuthorValue } from '@/lang/contracts/values';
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
import type { Ordered, SendOrder, WaitsFor } from './send_order';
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
  /**
   * Of those that only read, or for whose reply others wait: milliseconds without a sign of it before it is asked
   * for anew. A connection that has died, as in a tunnel, may give neither a reply nor an error. The server may
   * need so long, though, so each attempt waits twice as long as the one before.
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
/** Milliseconds with a connection that a request waits for newer ones: there may always be one. */
const LONGEST_WAIT = 10_000;
/** The same for earlier ones whose replies take long: meanwhile they have reached the server. */
const TIME_TO_ARRIVE = 3000;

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
  private silence?: AbortSignal;
  private readonly first_delay: number;
  private delay: number;
  private sent?: AjaxRequest;
  private news_when_sent = 0;
  private next_attempt?: ReturnType<typeof setTimeout>;
  private readonly order?: SendOrder;
  readonly is_edit: boolean;
  readonly waits_for?: WaitsFor;
  readonly changes_user: boolean;
  readonly signs_in: boolean;
  private readonly needs_replies?: () => boolean;
  private readonly is_kept: boolean;
  private readonly is_awaited: () => boolean;
  private readonly renew_body?: (body: string) => string;
  has_arrived = false;
  private arrival?: ReturnType<typeof setTimeout>;
  private end_of_wait?: ReturnType<typeof setTimeout>;
  /** Attempts that the server could not answer, though it had answered others since the last one. */
  private times_passed_over = 0;
  private times_failed = 0;
  private answers_seen?: number;
  /** The next attempt leaves when those before this request are answered. */
  private waits_for_turn = false;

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
    this.delay = this.first_delay;
    this.longest_silence = options.longest_silence ?? 0;
    this.only_reads = this.longest_silence > 0 && !options.changes_data;
    this.stream_client = options.stream_client;
    this.abort_signal = options.abort_signal;
    if (options.changes_data) this.order = transport.send_order;
    this.is_edit = !!options.is_edit;
    this.waits_for = options.waits_for;
    this.changes_user = !!options.changes_user;
    this.signs_in = !!options.signs_in;
    this.needs_replies = options.needs_replies;
    this.is_kept = !!options.is_kept;
    this.is_awaited = options.is_awaited ?? (() => false);
    this.renew_body = options.renew_body;
    this.refuse_when_late();
    this.promise = new PromiseClass<T>(undefined, `${method} ${uri}`);
    if (options.cb) this.promise.callback(options.cb);
  }

  get holds_nobody(): boolean {
    const streams = !!this.stream_client && !this.changes_user;
    return streams || this.times_passed_over >= MOST_TIMES;
  }

  start(): void {
    const { abort_signal, transport, order } = this;
    order?.join(this);
    if (this.changes_user) this.limit_wait(LONGEST_WAIT);
    else if (this.waits_for === 'replies') this.limit_wait(TIME_TO_ARRIVE);
    abort_signal?.addEventListener('abort', this.abort);
    WaitFor(this.promise.ready_key(), () => {
      abort_signal?.removeEventListener('abort', this.abort);
      transport.cut_off.delete(this);
      clearTimeout(this.end_of_wait);
      clearTimeout(this.arrival);
      order?.leave(this);
    });
    if (abort_signal?.aborted) this.abort();
    else this.guarded(this.first_attempt)();
  }

  private limit_wait(milliseconds: number): void {
    const { transport, order, promise } = this;
    const go_on = () => promise.ready_key().is_turned() || this.limit_wait(milliseconds);
    this.end_of_wait = setTimeout(() => {
      if (!transport.is_online()) transport.once_online(go_on);
      else if (this.needs_replies?.()) go_on();
      else order?.end_wait(this);
    }, milliseconds);
  }

  private first_attempt(): void {
    this.body = body_text(this.method, this.data, this.transport);
    this.send();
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

  private send(): void {
    const { transport, method, fiber_id, stream_client } = this;
    this.next_attempt = undefined;
    this.refuse_when_late();
    this.waits_for_turn = !(this.order?.may_leave(this) ?? true);
    if (this.waits_for_turn) return;
    if (this.renew_body && this.body) this.body = this.renew_body(this.body);
    const address = resolve_address(this.uri, transport);
    const silence = this.longest_silence ? limit_silence(this.longest_silence) : undefined;
    this.silence = silence?.signal;
    this.longest_silence *= 2;
    const request_data = request_options(
      { address, method, body: this.body, fiber_id, stream_client, on_progress: silence?.renew },
      transport,
    );
    const context = { uri: address.url, request_data, method, fiber_id };
    this.news_when_sent = session_news();
    this.answers_seen ??= transport.answers;
    if (this.order && !this.is_edit && !this.changes_user) this.await_arrival(this.order);
    this.sent = ajax(address.url, request_data)
      .done(this.guarded((value, _status, reply) => this.succeed(address, value, reply)))
      .fail(
        this.guarded((reply, status, error_text) =>
          this.fail(address, reply, status, error_text, context),
        ),
      );
    silence?.follow(this.sent);
  }

  private await_arrival(order: SendOrder): void {
    this.arrival = setTimeout(() => {
      this.has_arrived = this.transport.is_online();
      if (this.has_arrived) order.call_next();
      else this.await_arrival(order);
    }, TIME_TO_ARRIVE);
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
      const { kestro_session_uid } = told as { kestro_session_uid?: string };
      // Somebody may have signed in since this was sent.
      const is_outdated = this.news_when_sent !== session_news();
      if (this.changes_user || !is_outdated) {
        updateSessionUID(kestro_session_uid, this.changes_user);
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
    if (this.abort_signal?.aborted) return;
    clearTimeout(this.arrival);
    this.has_arrived = false;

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
    // One that is at work on a long search is there.
    if (on_own_server && !this.silence?.aborted) this.transport.set_server_reachable(is_answer);

    const { answers, cut_off } = this.transport;
    const has_answered_others = answers > (this.answers_seen ?? 0);
    this.answers_seen = answers;
    if (is_answer && has_answered_others) this.times_passed_over++;
    if (is_answer) this.times_failed++;
    const has_failed = on_own_server && this.may_outlast(reply, context);
    // Those behind this one wait, so perhaps nobody else would find out whether the server is well.
    if (has_failed && this.order) Lib()?.user?.beat();
    // What changes data is not lost to the login page of a hotel, which answers in the server's place.
    const is_cut_off = WITHOUT_NETWORK.includes(status) || (!!this.order && !is_answer);
    const may_hurry = !reply.getResponseHeader(HttpHeaderName.RetryAfter);
    if ((is_cut_off || (has_failed && !has_answered_others)) && may_hurry) cut_off.add(this);
    else cut_off.delete(this);
    const is_retried = (on_own_server ? RETRIED_ON_OWN_SERVER : RETRIED).includes(status);
    if (is_cut_off || is_retried || has_failed) {
      // One that was silent may still be at work there.
      if (!this.silence?.aborted) this.order?.repeat(this, is_answer);
      if (status === 0 && error_text) {
        warn(new UnexpectedError('Bad request not sent', { status: error_text }));
      }
      this.retry_after(get_retry_after_millisecond(reply, this.delay));
      return;
    }
    this.stream_client?.onEnd();
    if (failed_in_proxy(reply) && this.delay < 2000) {
      this.stream_client = undefined;
      this.retry_after(this.delay);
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
    if (reply.status < 500 || !this.has_time()) return false;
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

  /**
   * The device has a network again, or soon will: so if this attempt fails, the next comes early. Not so
   * where the server fails in this request alone: by its pauses it has time to get well.
   */
  try_again(): void {
    if (!this.times_passed_over) this.delay = this.first_delay;
    if (this.next_attempt === undefined) return;
    clearTimeout(this.next_attempt);
    this.guarded(this.send)();
  }

  take_turn(): void {
    if (this.waits_for_turn) this.guarded(this.send)();
  }

  recall(): void {
    this.sent?.abort();
  }

  private retry_after(delay: number): void {
    this.delay = doubled(delay);
    this.next_attempt = setTimeout(this.guarded(this.send), Math.min(delay, LONGEST_TIMER));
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
