import type { AuthorValue } from '@/lang/contracts/values';
import { Location } from '@/locations';
import { log } from '@/logger';
import type { QueryFields } from '@/shared/url_parts';
import { Box } from '@/u/shared/async/autorun';
import { MakeKeyList, type PromiseClass } from '@/u/shared/async/k_async';
import { ReactiveGlobalState } from '@/u/shared/async/reactive_state';
import type { KestroError } from '@/u/shared/errors';
import { read_reply, wipe_reply } from './request_cache';
import { error_of_reply, type FailedRequest } from './response_error';
import { SendOrder } from './send_order';
import { type RequestOptions, ServerRequest } from './server_request';

type Callback<T> = RequestOptions<T>['cb'];

/** The app's address, and the one road to its server. */
export class LocationService extends Location {
  /** Turned while every request sent so far has settled. */
  readonly open_requests = MakeKeyList();
  /** Whether the device has a connection. */
  readonly online_box = Box(true);
  /** Whether the last reply showed that the server can be reached. */
  readonly can_reach_server = Box(true);
  /** Requests whose last attempt found no network, or a server that failed everybody. */
  readonly cut_off = new Set<ServerRequest<unknown>>();
  readonly send_order = new SendOrder(() => this.is_online());
  /** Requests that the server has granted. */
  answers = 0;
  /** The last request that only read was given up since the server failed in it. */
  fails_readers = false;
  private online_callbacks: Array<() => void> = [];

  constructor(base_url: string, options?: ConstructorParameters<typeof Location>[1]) {
    super(base_url, options);
    const set_online = (is_online: boolean) => () => {
      this.online_box.set(is_online);
      this.tell_waiting();
    };
    addEventListener('online', set_online(true));
    addEventListener('online', () => this.hurry_cut_off());
    addEventListener('offline', set_online(false));
  }

  /** Throws, instead of giving a promise, when the request was first sent too long ago. */
  request<T = AuthorValue>(
    uri: string,
    method: string,
    data?: unknown,
    options: RequestOptions<T> = {},
  ): PromiseClass<T> {
    const request = new ServerRequest<T>(this, uri, method, data, options);
    this.open_requests.add_promise(request.promise);
    request.start();
    return request.promise;
  }

  get<T = AuthorValue>(uri: string, cb?: Callback<T>, options?: RequestOptions<T>) {
    return this.request<T>(uri, 'get', undefined, { cb, ...options });
  }

  post<T = AuthorValue>(
    uri: string,
    data?: unknown,
    cb?: Callback<T>,
    options?: RequestOptions<T>,
  ) {
    return this.request<T>(uri, 'post', data, { cb, ...options });
  }

  put<T = AuthorValue>(uri: string, data?: unknown, cb?: Callback<T>, options?: RequestOptions<T>) {
    return this.request<T>(uri, 'put', data, { cb, ...options });
  }

  delete<T = AuthorValue>(uri: string, cb?: Callback<T>, options?: RequestOptions<T>) {
    return this.request<T>(uri, 'delete', undefined, { cb, ...options });
  }

  /** For reactive computations: the reply, its error, or the signal that it is not there yet. */
  request_synchronous(uri: string, method: string, data?: unknown): unknown {
    return read_reply(uri, method, data, (cb) => void this.request(uri, method, data, { cb }));
  }

  wipe_request_cache(uri: string, method: string, data?: unknown): void {
    wipe_reply(uri, method, data);
  }

  response_to_error(reply: XMLHttpRequest, request: FailedRequest): KestroError {
    return error_of_reply(reply, request, this.is_online());
  }

  /** Reactive: a computation that reads it runs again when it changes. */
  is_online(): boolean {
    // Both are read, so that both are watched.
    const has_connection = this.online_box.get();
    return this.can_reach_server.get() && has_connection;
  }

  /** Runs the function as soon as `is_online` holds: at once when it does. */
  once_online(callback: () => void): void {
    this.online_callbacks.push(callback);
    this.tell_waiting();
  }

  /** Their pauses were meant for an outage that is over. */
  hurry_cut_off(): void {
    for (const request of [...this.cut_off]) request.try_again();
  }

  set_server_reachable(is_reachable: boolean): void {
    ReactiveGlobalState.server_connection_problems = !is_reachable;
    this.can_reach_server.set(is_reachable);
    this.tell_waiting();
  }

  /** The list is taken first: a callback may wait for the next time. */
  private tell_waiting(): void {
    if (!this.online_box.dangerously_peek() || !this.can_reach_server.dangerously_peek()) return;
    const callbacks = this.online_callbacks;
    this.online_callbacks = [];
    for (const callback of callbacks) {
      try {
        callback();
      } catch (error) {
        log(error);
      }
    }
  }

  // Web pages only, from here on.

  change_page(page: string, query?: QueryFields | null, hash?: string | null): void {
    window.location.href = this.get_page_url(page, query, hash);
  }

  /** Goes where a reply sends the page, which may then lead back. */
  leave_for(page: string): void {
    const referrer = encodeURIComponent(window.location.href);
    this.change_page(page, { ...this.get_query(), referrer });
  }

  reload_page(): void {
    window.location.reload();
  }

  set_url_without_refresh({ url, push_state }: { url: string; push_state?: boolean }): void {
    if (push_state) window.history.pushState(null, document.title, url);
    else window.history.replaceState(window.history.state, document.title, url);
    this.base_url = url;
  }
}
