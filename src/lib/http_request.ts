import type { CallReply } from '@/lang/contracts/service';
import { type AjaxOptions, type AjaxRequest, ajax } from '@/mobile/ajax';
import { add_query } from '@/shared/url_parts';
import { PromiseClass } from '@/u/shared/async/k_async';
import { json_deep_copy, json_stringify } from '@/u/shared/k_object';
import { limit_silence } from './silence';

/** A request to an address outside the app's server. */
export interface HttpRequest {
  url: string;
  method?: string;
  headers?: Record<string, string>;
  /** Added to the address, after the query that it has. */
  qs?: Record<string, unknown>;
  /** The content is the first of these: a value sent as JSON, a body as it stands, a form. */
  data?: unknown;
  body?: XMLHttpRequestBodyInit;
  formData?: Record<string, string | Blob>;
  /** "text" leaves the reply as it is; it is read as JSON otherwise. */
  dataType?: string;
  xhrFields?: AjaxOptions['xhrFields'];
  /** Milliseconds that may pass without anything being sent or received; 0 for any time. */
  timeout?: number;
  [more: string]: unknown;
}

type Sender = (options: AjaxOptions) => AjaxRequest;

const send_directly: Sender = (options) => ajax(options);
let do_request = send_directly;

export function set_do_request_client(sender: Sender): void {
  do_request = sender;
}
export function reset_do_request_client(): void {
  do_request = send_directly;
}

/**
 * Never rejected for a refusal or a failure of the network: callers read the status. The body is the
 * JSON text of what was received; of a failure, the text itself.
 */
export function http_request_client(
  request: HttpRequest | PromiseClass<HttpRequest>,
): PromiseClass<CallReply> {
  return new PromiseClass<HttpRequest>(request).then((given) => send(pre_process_request(given)));
}

/** What loses its nature in a copy through JSON. */
const CARRIED_OVER = [
  'body',
  'custom_form',
  'formData',
  'custom_retry_handler',
  '__original_request',
];

type CompleteRequest = HttpRequest & Required<Pick<HttpRequest, 'method' | 'timeout'>>;

function pre_process_request(request: HttpRequest): CompleteRequest {
  const entries = Object.entries(request).map(([name, value]) => [
    name,
    CARRIED_OVER.includes(name) ? value : json_deep_copy(value),
  ]);
  const copy: HttpRequest = Object.fromEntries(entries);
  return { ...copy, method: copy.method ?? 'get', timeout: copy.timeout ?? 30000, gzip: true };
}

function send(request: CompleteRequest): PromiseClass<CallReply> {
  const { method, qs, data, body, formData, timeout, ...others } = request;
  const reply = new PromiseClass<CallReply>(undefined, `default_lib.http_request ${request.url}`);
  const silence = limit_silence(timeout);
  const sent = do_request({
    dataType: 'jsonp',
    ...others,
    type: method.toUpperCase(),
    url: add_query(request.url, qs),
    ...content(request),
    xhrFields: { ...request.xhrFields, onprogress: silence.renew },
  });
  silence.follow(sent);
  sent
    .done((value, statusCode) =>
      reply.resolve({ statusCode, ...head_of(sent), body: json_stringify(value) }),
    )
    .fail((failed, statusCode, error_text) => {
      const text = silence.signal.aborted ? `Nothing was received for ${timeout} ms` : error_text;
      // Without a reply a phone gives its own words for the failure as the text.
      if (!statusCode) reply.resolve({ statusCode, body: text });
      else reply.resolve({ statusCode, ...head_of(failed), body: failed.responseText || text });
    });
  return reply;
}

function head_of(reply: XMLHttpRequest): Pick<CallReply, 'statusMessage' | 'headers'> {
  const lines = reply.getAllResponseHeaders()?.match(/[^\r\n]+/g) ?? [];
  return {
    statusMessage: reply.statusText,
    headers: Object.fromEntries(
      lines.map((line) => {
        const cut = line.indexOf(':');
        return [line.slice(0, cut).toLowerCase(), line.slice(cut + 1).trim()];
      }),
    ),
  };
}

function content(request: CompleteRequest): Pick<AjaxOptions, 'data' | 'headers'> {
  const { method, headers, data, body, formData } = request;
  if (data !== undefined) {
    const name = Object.keys(headers ?? {}).find((one) => one.toLowerCase() === 'content-type');
    const is_json = !name || !!headers?.[name]?.startsWith('application/json');
    if (!is_json || /^(get|head)$/i.test(method)) return { data: data as string };
    return {
      data: json_stringify(data),
      headers: name ? headers : { ...headers, 'Content-Type': 'application/json' },
    };
  }
  if (body !== undefined) return { data: body };
  if (!formData) return {};
  const form = new FormData();
  for (const [name, value] of Object.entries(formData)) form.append(name, value);
  return { data: form };
}
